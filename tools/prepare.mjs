import { spawnSync } from 'node:child_process';
import { mkdirSync, readFileSync, rmSync, writeFileSync } from 'node:fs';
import { join } from 'node:path';
import { root, stop } from './run.mjs';

const packagesOf = (file) => JSON.parse(readFileSync(join(root, file), 'utf8')).packages;

/**
 * Returns whether every package is there in the version that the lock file names. With `forServing`
 * only those that a server needs are checked.
 */
function installed(forServing) {
  try {
    const there = packagesOf('node_modules/.package-lock.json');
    return Object.entries(packagesOf('package-lock.json')).every(
      ([path, { optional, dev, devOptional, version }]) =>
        !path ||
        optional ||
        (forServing && (dev || devOptional)) ||
        there[path]?.version === version,
    );
  } catch {
    return false;
  }
}

function isRunning(pid) {
  try {
    process.kill(pid, 0);
    return true;
  } catch (error) {
    return error.code === 'EPERM';
  }
}

const lock = join(root, '.tmp', 'installing');

function takeLock() {
  try {
    writeFileSync(lock, String(process.pid), { flag: 'wx' });
    return true;
  } catch (error) {
    if (error.code !== 'EEXIST') throw error;
    return false;
  }
}

/**
 * Runs some work while no other command does. If two are started at once on a fresh clone, the
 * second waits for the packages of the first.
 */
function alone(work) {
  mkdirSync(join(root, '.tmp'), { recursive: true });
  let isAnnounced = false;
  while (!takeLock()) {
    if (!isAnnounced) console.log('Another command is installing the packages…');
    isAnnounced = true;
    Atomics.wait(new Int32Array(new SharedArrayBuffer(4)), 0, 0, 300);
    try {
      if (!isRunning(Number(readFileSync(lock, 'utf8')))) rmSync(lock);
    } catch {}
  }
  let held = true;
  const release = () => {
    if (held) rmSync(lock, { force: true });
    held = false;
  };
  process.on('exit', release);
  work();
  release();
}

function install(forServing) {
  if (installed(forServing)) return;
  console.log('Installing packages: once, for a minute or so…');
  const which = forServing ? '--omit=dev' : '--include=dev';
  const args = ['ci', which, '--no-audit', '--no-fund', '--loglevel=error'];
  const { status } = spawnSync('npm', args, {
    cwd: root,
    stdio: 'inherit',
    shell: process.platform === 'win32',
  });
  if (status !== 0) stop('The packages could not be installed: see what npm says above.');
}

/**
 * Installs the packages of the lock file if they are missing. People who only want to run the app
 * don't wait for test tools.
 */
export function prepare({ forServing = false } = {}) {
  if (!installed(forServing)) alone(() => install(forServing));
}
