import {
  chmodSync,
  mkdirSync,
  mkdtempSync,
  readdirSync,
  renameSync,
  rmSync,
  statSync,
} from 'node:fs';
import { join } from 'node:path';
import { root, run } from './run.mjs';

/** Makes a new folder, and returns it with the command that builds the page there. */
export function planBuild() {
  mkdirSync(join(root, '.tmp'), { recursive: true });
  const folder = mkdtempSync(join(root, '.tmp', 'build-'));
  process.on('exit', () => rmSync(folder, { recursive: true, force: true }));
  const options = ['--logLevel', 'warn', '--outDir', folder, '--emptyOutDir'];
  // Vite refuses a second build beside the first; here each has its own folder.
  return { folder, command: ['vite', 'build', ...options, '--bypass-lock'] };
}

/**
 * Lets everybody read what is in `path`. The server may be another user than the one who built it, as
 * it is in a container.
 */
export function openToAll(path) {
  const stat = statSync(path);
  const isFolder = stat.isDirectory();
  chmodSync(path, stat.mode | (isFolder ? 0o555 : 0o444));
  if (isFolder) for (const name of readdirSync(path)) openToAll(join(path, name));
}

/** Builds the page into a new folder and returns its path. */
export function buildApart() {
  const { folder, command } = planBuild();
  const [program, ...args] = command;
  run(program, args);
  openToAll(folder);
  return folder;
}

/** Everything that the page is built from. */
const SOURCES = [
  'src',
  'public',
  'tools',
  'index.html',
  'package.json',
  'package-lock.json',
  'svelte.config.js',
  'tsconfig.json',
  'vite.config.ts',
];

/**
 * Returns when the newest file below `path` was written. Folders count, too, because a file may
 * have been deleted.
 */
function newest(path) {
  const stat = statSync(path);
  const inside = stat.isDirectory()
    ? readdirSync(path).map((name) => newest(join(path, name)))
    : [];
  return Math.max(stat.mtimeMs, ...inside);
}

/** Returns whether the page that `npm start` serves is newer than all its sources. */
export function isBuilt() {
  const page = statSync(join(root, 'dist', 'index.html'), { throwIfNoEntry: false });
  return !!page && SOURCES.every((name) => newest(join(root, name)) < page.mtimeMs);
}

/**
 * Builds what `npm start` serves. The folder is replaced as a whole, because another server may be
 * reading it.
 */
export function build() {
  console.log('Building the page…');
  const fresh = buildApart();
  const dist = join(root, 'dist');
  const old = `${fresh}-old`;
  try {
    renameSync(dist, old);
  } catch {}
  try {
    renameSync(fresh, dist);
  } catch {
    // Another start has just put the same build there.
  }
  rmSync(old, { recursive: true, force: true });
}
