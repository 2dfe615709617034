import { spawn, spawnSync } from 'node:child_process';
import { once } from 'node:events';
import { existsSync, mkdirSync, readFileSync, rmSync, writeFileSync } from 'node:fs';
import { join } from 'node:path';
import { setTimeout } from 'node:timers/promises';
import { end, root, stop, windows } from './run.mjs';

const listOfInstalled = join(root, 'node_modules', '.package-lock.json');
const packagesOf = (file) => JSON.parse(readFileSync(file, 'utf8')).packages;

/**
 * Returns whether every package is there in the version that the lock file names. With `forServing`
 * only those that a server needs are checked. npm's list alone may name packages that somebody has
 * deleted since.
 */
function installed(forServing) {
  try {
    const there = packagesOf(listOfInstalled);
    return Object.entries(packagesOf(join(root, 'package-lock.json'))).every(
      ([path, { optional, dev, devOptional, version }]) =>
        !path ||
        optional ||
        (forServing && (dev || devOptional)) ||
        (there[path]?.version === version && existsSync(join(root, path, 'package.json'))),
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
async function alone(work) {
  mkdirSync(join(root, '.tmp'), { recursive: true });
  let isAnnounced = false;
  while (!takeLock()) {
    if (!isAnnounced) console.log('Another command is installing the packages…');
    isAnnounced = true;
    await setTimeout(300);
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
  await work();
  release();
}

/**
 * Runs npm, and ends it at once if this program is ended. After Ctrl+C npm itself would go on until it
 * has fetched everything.
 */
async function runNpm(args) {
  const npm = spawn('npm', args, { cwd: root, stdio: 'inherit', shell: windows });
  const endNpm = () =>
    windows ? spawnSync('taskkill', ['/pid', npm.pid, '/t', '/f']) : npm.kill('SIGKILL');
  process.on('exit', endNpm);
  process.on('SIGTERM', end);
  const [status] = await once(npm, 'close').catch((error) =>
    stop(`npm could not be started: ${error.message}`),
  );
  process.off('exit', endNpm);
  process.off('SIGTERM', end);
  return status;
}

async function install(forServing) {
  if (installed(forServing)) return;
  console.log('Installing packages: once, for a minute or so…');
  // npm writes its list last. An old one would make what is half removed look whole.
  rmSync(listOfInstalled, { force: true });
  const which = forServing ? '--omit=dev' : '--include=dev';
  const status = await runNpm(['ci', which, '--no-audit', '--no-fund', '--loglevel=error']);
  if (status === 0) return;
  // If npm was ended by Ctrl+C, so is this program.
  await setTimeout(100);
  stop('The packages could not be installed: see what npm says above.');
}

/**
 * Installs the packages of the lock file if they are missing. People who only want to run the app
 * don't wait for test tools.
 */
export async function prepare({ forServing = false } = {}) {
  if (!installed(forServing)) await alone(() => install(forServing));
}
