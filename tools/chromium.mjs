import { spawnSync } from 'node:child_process';
import { delimiter, join } from 'node:path';
import { stop, tryRun } from './run.mjs';

const NAMES = ['chromium', 'chromium-browser', 'google-chrome', 'google-chrome-stable'];
const SHELL = 'chromium-headless-shell';
const isRoot = process.getuid?.() === 0;
const works = (command, ...args) =>
  spawnSync(command, args, { stdio: 'ignore', timeout: 300_000 }).status === 0;

/** A program of this name may only print how to install the browser, so it is asked for its version. */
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

/** Chromium: `CHROMIUM`, one on the PATH, the system's where root, else Playwright's own. */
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
 * The browsers for the journeys, as their environment. Chromium without its windows does most of them with
 * half the work; where the system has none, the whole one does all.
 */
export function findBrowsers() {
  const chosen = process.env.CHROMIUM;
  const CHROMIUM = findChromium();
  const shell = !chosen && CHROMIUM && (onPath([SHELL]) ?? fromSystem(SHELL)[0]);
  return { CHROMIUM, CHROMIUM_SHELL: shell || CHROMIUM };
}
