import { buildApart } from './build.mjs';
import { prepare } from './prepare.mjs';
import { run, runTogether } from './run.mjs';

prepare();
const { findChromium } = await import('./chromium.mjs');
const CHROMIUM = findChromium();
await runTogether({
  types: ['svelte-check', '--tsconfig', './tsconfig.json', '--fail-on-warnings'],
  lint: ['eslint', '--max-warnings', '0', '.'],
  formatting: ['prettier', '--check', '--log-level', 'warn', '.'],
  modules: ['vitest', 'run'],
});
run('playwright', ['test'], { CHROMIUM, DIST_DIR: buildApart() });
