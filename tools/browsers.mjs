import { delimiter, join } from 'node:path';
import { runSync, stop, tryRun } from './run.mjs';

const CHROMIUM = ['chromium', 'chromium-browser', 'google-chrome', 'google-chrome-stable'];
const SHELL = 'chromium-headless-shell';
const FIREFOX = ['firefox-esr', 'firefox'];
const isRoot = process.getuid?.() === 0;
const works = (command, ...args) =>
  runSync(command, args, { stdio: 'ignore', timeout: 300_000 }).status === 0;

/**
 * Finds a program on the PATH. One of this name may only print how to install the browser, so each
 * is asked for something that only the browser can tell.
 */
const onPath = (names, question = '--version') =>
  (process.env.PATH ?? '')
    .split(delimiter)
    .flatMap((folder) => names.map((name) => join(folder, name)))
    .find((file) => works(file, question));

/**
 * Looks for a browser. If there is none, the administrator of a machine gets it from the system's
 * packages.
 */
function find(look, ...packages) {
  const found = look();
  if (found || !isRoot || !works('apt-get', 'update')) return found;
  console.log(`Installing ${packages.join(' and ')}, if this system has it…`);
  works('apt-get', 'install', '-y', '--no-install-recommends', ...packages);
  return look();
}

/** Installs the browser that Playwright keeps itself. An empty path stands for it. */
const fromPlaywright = (name) =>
  tryRun('playwright', ['install', ...(isRoot ? ['--with-deps'] : []), name]) === 0
    ? ''
    : undefined;

/**
 * Finds Chromium: the one that `CHROMIUM` names, or one on the PATH. If there is none, the
 * administrator of a machine gets the system's, and everybody else Playwright's.
 */
export const findChromium = () =>
  process.env.CHROMIUM ||
  find(() => onPath(CHROMIUM), 'chromium', SHELL) ||
  (fromPlaywright('chromium') ??
    stop('The journeys need Chromium: install it, or name it with CHROMIUM=/path/to/chromium.'));

/** Finds Firefox in the same way, and returns nothing if there is none. */
export const findFirefox = () =>
  process.env.FIREFOX || find(() => onPath(FIREFOX), 'firefox-esr') || fromPlaywright('firefox');

/** Finds WebKit's driver, which needs a screen. Only Linux has it, because it isn't Safari's. */
export const findWebKit = () =>
  find(
    () => onPath(['Xvfb'], '-help') && onPath(['WebKitWebDriver'], '--help'),
    'webkit2gtk-driver',
    'xvfb',
  );

/**
 * Returns the variables that name the browsers for the journeys. Most journeys need only half the
 * work in a Chromium without windows. If there is none, the usual one runs them all.
 */
export function findBrowsers() {
  const chosen = process.env.CHROMIUM;
  const CHROMIUM = findChromium();
  const shell = !chosen && CHROMIUM && find(() => onPath([SHELL]), SHELL);
  return { CHROMIUM, CHROMIUM_SHELL: shell || CHROMIUM };
}
