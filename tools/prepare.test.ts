/*
 * Tests `prepare` in throwaway clones, each with copies of the two scripts, one installed package
 * and a fake npm. `start` runs the command in a child process and can send it a signal once that
 * npm prints "begun". The tests then compare the last two lines of output and the exit status.
 */
import { spawn } from 'node:child_process';
import { cpSync, mkdirSync, mkdtempSync, rmSync, writeFileSync } from 'node:fs';
import { tmpdir } from 'node:os';
import { delimiter, join } from 'node:path';
import { expect, onTestFinished, test } from 'vitest';

/**
 * Serves as the lock file and as npm's own list, so that their versions agree and a new clone
 * counts as installed. The entry with the empty path is the project itself, which `prepare` skips.
 */
const LOCK = JSON.stringify({ packages: { '': {}, 'node_modules/soup': { version: '1.0.0' } } });

/** Makes a clone with one package. Its npm is a script. */
function clone(npm: string) {
  const folder = mkdtempSync(join(tmpdir(), 'clone-'));
  onTestFinished(() => rmSync(folder, { recursive: true }));
  for (const name of ['tools', 'bin', 'node_modules/soup'])
    mkdirSync(join(folder, name), { recursive: true });
  for (const name of ['prepare.mjs', 'run.mjs'])
    cpSync(new URL(name, import.meta.url), join(folder, 'tools', name));
  writeFileSync(join(folder, 'package-lock.json'), LOCK);
  writeFileSync(join(folder, 'node_modules/.package-lock.json'), LOCK);
  writeFileSync(join(folder, 'node_modules/soup/package.json'), '{}');
  // `start` puts `bin` first in PATH, so this script runs in place of the real npm.
  writeFileSync(join(folder, 'bin/npm'), `#!${process.execPath}\n${npm}`, { mode: 0o755 });
  return folder;
}

/**
 * Runs a command there, and ends it as soon as npm has begun. Returns what it has said last, and its
 * status.
 */
function start(folder: string, end = (_pid: number) => {}) {
  const code = `await (await import('./tools/prepare.mjs')).prepare(); console.log('ready')`;
  const child = spawn(process.execPath, ['--input-type=module', '-e', code], {
    cwd: folder,
    // Ctrl+C reaches all programs of a terminal.
    detached: true,
    env: { PATH: join(folder, 'bin') + delimiter + process.env.PATH },
  });
  let said = '';
  for (const output of [child.stdout, child.stderr])
    output.on('data', (part) => {
      said += part;
      if (said.endsWith('begun\n')) end(child.pid!);
    });
  // The fake npm inherits these pipes, so `close` comes only after it has ended as well. If it
  // outlived the signal, "installed" would be the last line and the test would fail.
  return new Promise<[string[], number | null]>((resolve) =>
    child.on('close', (status) => resolve([said.trim().split('\n').slice(-2), status])),
  );
}

test('a clone whose packages were deleted is repaired', async () => {
  const folder = clone(`console.log('installed')`);
  expect(await start(folder)).toEqual([['ready'], 0]);
  rmSync(join(folder, 'node_modules/soup'), { recursive: true });
  expect(await start(folder)).toEqual([['installed', 'ready'], 0]);
});

// A negative pid signals the whole process group, as a terminal does, and a positive one just the
// command. The statuses are 128 plus the signal's number: 2 for SIGINT, 15 for SIGTERM.
test.each<[string, (pid: number) => void, number]>([
  ['Ctrl+C', (pid) => process.kill(-pid, 'SIGINT'), 130],
  ['another signal', (pid) => process.kill(pid, 'SIGTERM'), 143],
])('%s ends npm at once, and the next command installs everything anew', async (_, end, status) => {
  // npm heeds a signal only after it has fetched everything.
  const folder = clone(`
    require('node:fs').writeFileSync('node_modules/soup/package.json', '{}');
    process.on('SIGINT', () => {});
    setTimeout(() => console.log('installed'), 3000);
    console.log('begun');`);
  rmSync(join(folder, 'node_modules/soup/package.json'));
  const ended = [[expect.stringContaining('Installing'), 'begun'], status];
  expect(await start(folder, end)).toEqual(ended);
  // The fake npm has put the package's file back by now, but `prepare` deleted npm's list before
  // it began. So the clone still counts as incomplete and is installed again.
  expect(await start(folder, end)).toEqual(ended);
});
