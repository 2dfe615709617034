import { build } from './build.mjs';
import { prepare } from './prepare.mjs';

// `npm start`, `npm run dev` and `npm run phone`: from a fresh clone to an open app.
const programs = {
  start: '../server/main.ts',
  phone: '../dev/phone/main.ts',
  dev: './dev.ts',
};
const [what = 'start'] = process.argv.slice(2);

prepare();
if (what !== 'dev' && !process.env.DIST_DIR) build();

const { register } = await import('tsx/esm/api');
register();
await import(programs[what]);
