import { mkdirSync, mkdtempSync, renameSync, rmSync } from 'node:fs';
import { join } from 'node:path';
import { root, run } from './run.mjs';

/** Builds the page into a folder of its own and answers where. */
export function buildApart() {
  mkdirSync(join(root, '.tmp'), { recursive: true });
  const folder = mkdtempSync(join(root, '.tmp', 'build-'));
  process.on('exit', () => rmSync(folder, { recursive: true, force: true }));
  process.on('SIGINT', () => process.exit(130));
  const options = ['--logLevel', 'warn', '--outDir', folder, '--emptyOutDir'];
  // Vite refuses a second build beside the first; here each has its own folder.
  run('vite', ['build', ...options, '--bypass-lock']);
  return folder;
}

/** Builds what `npm start` serves. It is replaced as a whole: another server may be reading it. */
export function build() {
  const fresh = buildApart();
  const dist = join(root, 'dist');
  const old = `${fresh}-old`;
  try {
    renameSync(dist, old);
  } catch {}
  try {
    renameSync(fresh, dist);
  } catch {
    // Another start was quicker and put the same there.
  }
  rmSync(old, { recursive: true, force: true });
}
