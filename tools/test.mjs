/*
 * Checks the whole app: the build, types, lint, formatting and module tests run together, then the
 * Playwright journeys use the page built there.
 */
import { planBuild } from './build.mjs';
import { prepare } from './prepare.mjs';
import { runTogether, tryRun } from './run.mjs';

await prepare();
/**
 * Loaded only now, because a static import would be evaluated before `prepare` has run.
 */
const { findBrowsers, findFirefox, findWebKit } = await import('./browsers.mjs');
const browsers = { ...findBrowsers(), FIREFOX: findFirefox(), WEBKIT: findWebKit() };
const page = planBuild();
console.log(
  'Building the page and checking the code, for a minute or two. Then come the journeys…',
);
await runTogether({
  page: page.command,
  types: ['svelte-check', '--tsconfig', './tsconfig.json', '--fail-on-warnings'],
  lint: ['eslint', '--max-warnings', '0', '.'],
  formatting: ['prettier', '--check', '--log-level', 'warn', '.'],
  modules: ['vitest', 'run'],
});
/**
 * Must follow the build, since `DIST_DIR` names the folder it was planned for.
 */
const status = tryRun('playwright', ['test'], {
  ...browsers,
  FIREFOX_JOURNEYS: 'short-day.spec.ts',
  DIST_DIR: page.folder,
});
if (browsers.FIREFOX === undefined)
  console.log('Left out: a day in Firefox. Install it, or name it with FIREFOX=/path/to/firefox.');
if (browsers.WEBKIT === undefined)
  console.log('Left out: a day in WebKit. It needs the packages webkit2gtk-driver and xvfb.');
// A browser that wasn't found only prints a note above; the exit status is Playwright's.
process.exit(status);
