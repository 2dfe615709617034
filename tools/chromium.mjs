import { delimiter, join } from 'node:path';
import { runSync, stop, tryRun } from './run.mjs';

const NAMES = ['chromium', 'chromium-browser', 'google-chrome', 'google-chrome-stable'];
const SHELL = 'chromium-headless-shell';
const isRoot = process.getuid?.() === 0;
const works = (command, ...args) =>
  runSync(command, args, { stdio: 'ignore', timeout: 300_000 }).status === 0;

/**
 * Finds a browser on the PATH. A program of this name may only print how to install the browser, so
 * each is asked for its version.
 */
const onPath = (names) =>
  (process.env.PATH ?? '')
    .split(delimiter)
    .flatMap((folder) => names.map((name) => join(folder, name)))
    .find((file) => works(file, '--version'));

/** Returns which of the system's packages could be installed and run. */
function fromSystem(...packages) {
  if (!isRoot || !works('apt-get', 'update')) return [];
  works('apt-get', 'install', '-y', '--no-install-recommends', ...packages);
  return packages.map((name) => onPath([name]));
}

/**
 * Finds Chromium: the one that `CHROMIUM` names, or one on the PATH. If there is none, the
 * administrator of a machine gets the system's, and everybody else Playwright's.
 */
export function findChromium() {
  const found = process.env.CHROMIUM || onPath(NAMES);
  if (found) return found;

  console.log('Installing Chromium: once…');
  const [installed] = fromSystem('chromium', SHELL);
  if (installed) return installed;
  // The empty text lets Playwright use the one that it keeps itself.
  if (tryRun('playwright', ['install', ...(isRoot ? ['--with-deps'] : []), 'chromium']) === 0)
    return '';
  stop('The journeys need Chromium: install it, or name it with CHROMIUM=/path/to/chromium.');
}

/**
 * Returns the variables that name the browsers for the journeys. Most journeys need only half the
 * work in a Chromium without windows. If there is none, the usual one runs them all.
 */
export function findBrowsers() {
  const chosen = process.env.CHROMIUM;
  const CHROMIUM = findChromium();
  const shell = !chosen && CHROMIUM && (onPath([SHELL]) ?? fromSystem(SHELL)[0]);
  return { CHROMIUM, CHROMIUM_SHELL: shell || CHROMIUM };
}
