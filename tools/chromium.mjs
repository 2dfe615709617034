import { execFileSync } from 'node:child_process';
import { accessSync, constants, existsSync } from 'node:fs';
import { delimiter, join } from 'node:path';
import { stop } from './prepare.mjs';

const NAMES = ['chromium', 'chromium-browser', 'google-chrome', 'google-chrome-stable'];

function onPath() {
  for (const folder of (process.env.PATH ?? '').split(delimiter))
    for (const name of NAMES) {
      try {
        accessSync(join(folder, name), constants.X_OK);
        return join(folder, name);
      } catch {}
    }
}

const quietly = (command, args) => execFileSync(command, args, { stdio: 'ignore' });

/** The browser for the journeys: `CHROMIUM`, one on the PATH, Debian's where root, else Playwright's own. */
export function findChromium() {
  if (process.env.CHROMIUM) return process.env.CHROMIUM;
  const found = onPath();
  if (found) return found;
  if (process.getuid?.() === 0 && existsSync('/usr/bin/apt-get')) {
    console.log('Installing Chromium…');
    try {
      quietly('apt-get', ['update']);
      quietly('apt-get', ['install', '-y', '--no-install-recommends', 'chromium']);
    } catch {}
    const installed = onPath();
    if (installed) return installed;
  }
  try {
    execFileSync('npx', ['playwright', 'install', 'chromium'], {
      stdio: 'inherit',
      shell: process.platform === 'win32',
    });
    return '';
  } catch {
    stop('The journeys need Chromium: install it, or name it with CHROMIUM=/path/to/chromium.');
  }
}
