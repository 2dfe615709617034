import { spawnSync } from 'node:child_process';
import { delimiter, join } from 'node:path';
import { stop, tryRun } from './run.mjs';

const NAMES = ['chromium', 'chromium-browser', 'google-chrome', 'google-chrome-stable'];
const works = (command, ...args) =>
  spawnSync(command, args, { stdio: 'ignore', timeout: 300_000 }).status === 0;

/** What has the name may only be a note on how to install it, so it is asked for its version. */
const onPath = () =>
  (process.env.PATH ?? '')
    .split(delimiter)
    .flatMap((folder) => NAMES.map((name) => join(folder, name)))
    .find((file) => works(file, '--version'));

/** Chromium for the journeys: `CHROMIUM`, one on the PATH, the system's where root, else Playwright's own. */
export function findChromium() {
  const found = process.env.CHROMIUM || onPath();
  if (found) return found;

  console.log('Installing Chromium: once…');
  const isRoot = process.getuid?.() === 0;
  if (isRoot && works('apt-get', 'update')) {
    works('apt-get', 'install', '-y', '--no-install-recommends', 'chromium');
    const installed = onPath();
    if (installed) return installed;
  }
  // The empty text lets Playwright use the one that it keeps itself.
  if (tryRun('playwright', ['install', ...(isRoot ? ['--with-deps'] : []), 'chromium']) === 0)
    return '';
  stop('The journeys need Chromium: install it, or name it with CHROMIUM=/path/to/chromium.');
}
