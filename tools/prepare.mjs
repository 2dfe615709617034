import { execFileSync } from 'node:child_process';
import { createHash } from 'node:crypto';
import { existsSync, readFileSync, writeFileSync } from 'node:fs';
import { dirname, join } from 'node:path';
import { fileURLToPath } from 'node:url';

export const root = dirname(dirname(fileURLToPath(import.meta.url)));
const bin = (name) => join(root, 'node_modules/.bin', name);

export function stop(sentence) {
  console.error(sentence);
  process.exit(1);
}

/** Runs one of the project's own programs in the foreground; its failure ends this one. */
export function run(name, args = [], env = {}) {
  try {
    execFileSync(bin(name), args, {
      cwd: root,
      stdio: 'inherit',
      env: { ...process.env, ...env },
      shell: process.platform === 'win32',
    });
  } catch (error) {
    process.exit(error.status ?? 1);
  }
}

/** What must be there before anything else: a Node that can run it, and the packages of the lock file. */
export function prepare() {
  const [major, minor] = process.versions.node.split('.').map(Number);
  if (major < 20 || (major === 20 && minor < 19))
    stop(`Zelvora needs Node 20.19 or later; this is ${process.versions.node}.`);

  const lock = createHash('sha256')
    .update(readFileSync(join(root, 'package-lock.json')))
    .digest('hex');
  const mark = join(root, 'node_modules/.installed');
  if (existsSync(mark) && readFileSync(mark, 'utf8') === lock) return;
  console.log('Installing packages…');
  try {
    execFileSync('npm', ['ci', '--no-audit', '--no-fund', '--loglevel=error'], {
      cwd: root,
      stdio: 'inherit',
      shell: process.platform === 'win32',
    });
  } catch {
    stop('The packages could not be installed: see what npm says above.');
  }
  writeFileSync(mark, lock);
}
