/*
 * Runs the Playwright tests with the arguments of the command line, once packages are installed,
 * against the build in DIST_DIR or one made here.
 */
import { buildApart } from './build.mjs';
import { prepare } from './prepare.mjs';
import { run, stop } from './run.mjs';

const args = process.argv.slice(2);
/**
 * Matches `--project firefox`, which arrives as two arguments, as well as `--project=firefox`.
 */
const asksFor = (project) => args.includes(project) || args.includes(`--project=${project}`);

await prepare();
const { findBrowsers, findFirefox, findWebKit } = await import('./browsers.mjs');
run('playwright', ['test', ...args], {
  ...findBrowsers(),
  FIREFOX: asksFor('firefox')
    ? (findFirefox() ?? stop('Install Firefox, or name it with FIREFOX=/path/to/firefox.'))
    : undefined,
  WEBKIT: asksFor('webkit')
    ? (findWebKit() ?? stop('WebKit needs the packages webkit2gtk-driver and xvfb.'))
    : undefined,
  DIST_DIR: process.env.DIST_DIR ?? buildApart(),
});
