import { prepare, run } from './prepare.mjs';

// `npm start`, `npm run dev` and `npm run phone`: from a fresh clone to an open app.
const [what = 'start'] = process.argv.slice(2);
prepare();
if (what !== 'dev') run('vite', ['build', '--logLevel', 'warn']);
run('tsx', [what === 'phone' ? 'dev/phone/main.ts' : 'dev/server/main.ts', what]);
