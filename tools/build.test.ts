/*
 * Checks that `openToAll` adds read rights for everybody, down through nested folders, starting
 * from modes that only the owner can use.
 */
import { mkdirSync, mkdtempSync, rmSync, statSync, writeFileSync } from 'node:fs';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { expect, onTestFinished, test } from 'vitest';
import { openToAll } from './build.mjs';

test('another user than the one who built it can read the page', () => {
  const folder = mkdtempSync(join(tmpdir(), 'page-'));
  onTestFinished(() => rmSync(folder, { recursive: true }));
  mkdirSync(join(folder, 'help'), { mode: 0o700 });
  writeFileSync(join(folder, 'help/page.html'), '', { mode: 0o600 });
  openToAll(folder);
  const rights = (path: string) => (statSync(join(folder, path)).mode & 0o777).toString(8);
  // The rights are added to the old ones: 700 with 555 gives 755, and 600 with 444 gives 644.
  expect(['', 'help', 'help/page.html'].map(rights)).toEqual(['755', '755', '644']);
});
