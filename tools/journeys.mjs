import { buildApart } from './build.mjs';
import { prepare } from './prepare.mjs';
import { run } from './run.mjs';

await prepare();
const { findBrowsers } = await import('./chromium.mjs');
run('playwright', ['test', ...process.argv.slice(2)], {
  ...findBrowsers(),
  DIST_DIR: process.env.DIST_DIR ?? buildApart(),
});
