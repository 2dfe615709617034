import { build, isBuilt } from './build.mjs';
import { prepare } from './prepare.mjs';
import { leaveSignals, readEnvFile } from './run.mjs';

// `npm start`, `npm run dev` and `npm run phone` lead from a fresh clone to an open app.
const programs = {
  start: '../server/main.ts',
  phone: '../dev/phone/main.ts',
  dev: './dev.ts',
};
const [what = 'start'] = process.argv.slice(2);

if (what === 'start') readEnvFile();

await prepare({ forServing: what === 'start' });
if (what !== 'dev' && !process.env.DIST_DIR && !isBuilt()) build();

const { register } = await import('tsx/esm/api');
register();
leaveSignals();
await import(programs[what]);
