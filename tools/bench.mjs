/*
 * Runs the benchmarks, passing on the command's arguments; a page is built only if `DIST_DIR`
 * names none.
 */
import { buildApart } from './build.mjs';
import { prepare } from './prepare.mjs';
import { run } from './run.mjs';

await prepare();
const { findChromium } = await import('./browsers.mjs');
run('tsx', ['--tsconfig', 'bench/tsconfig.json', 'bench/main.ts', ...process.argv.slice(2)], {
  CHROMIUM: findChromium(),
  DIST_DIR: process.env.DIST_DIR ?? buildApart(),
});
