import { existsSync } from 'node:fs';
import { join } from 'node:path';
import { build, isBuilt } from './build.mjs';
import { prepare } from './prepare.mjs';
import { root } from './run.mjs';

// `npm start`, `npm run dev` and `npm run phone`: from a fresh clone to an open app.
const programs = {
  start: '../server/main.ts',
  phone: '../dev/phone/main.ts',
  dev: './dev.ts',
};
const [what = 'start'] = process.argv.slice(2);

// A container reads the same file. What stands in the environment already comes first.
if (what === 'start' && existsSync(join(root, '.env'))) process.loadEnvFile(join(root, '.env'));

prepare({ forServing: what === 'start' });
if (what !== 'dev' && !process.env.DIST_DIR && !isBuilt()) build();

const { register } = await import('tsx/esm/api');
register();
await import(programs[what]);
