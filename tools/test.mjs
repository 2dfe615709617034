import { planBuild } from './build.mjs';
import { prepare } from './prepare.mjs';
import { run, runTogether } from './run.mjs';

await prepare();
const { findBrowsers } = await import('./chromium.mjs');
const browsers = findBrowsers();
const page = planBuild();
await runTogether({
  page: page.command,
  types: ['svelte-check', '--tsconfig', './tsconfig.json', '--fail-on-warnings'],
  lint: ['eslint', '--max-warnings', '0', '.'],
  formatting: ['prettier', '--check', '--log-level', 'warn', '.'],
  modules: ['vitest', 'run'],
});
run('playwright', ['test'], { ...browsers, DIST_DIR: page.folder });
