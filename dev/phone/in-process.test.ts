/*
 * Checks that saved data outlives a restart and that a failed transaction leaves no row. Each test
 * starts a phone before it imports the app's modules, because their packages look for the shell
 * only while they load.
 */
import { expect, test } from 'vitest';
import { startPhone } from './in-process';

test('saved data is there when the phone is opened again', async () => {
  const { restart } = startPhone();
  const first = await import('@/db/meta');
  await first.setMeta('server_url', 'https://home.example');
  localStorage.setItem('zv:nativeMode', 'local');

  restart();

  const second = await import('@/db/meta');
  // A different function proves that the module was loaded anew, so the value below can't come
  // from the old one's memory.
  expect(second.getMeta).not.toBe(first.getMeta);
  expect(await second.getMeta('server_url')).toBe('https://home.example');
  expect(localStorage.getItem('zv:nativeMode')).toBe('local');
});

test('nothing of a failed transaction is stored', async () => {
  startPhone();
  const { transaction } = await import('@/db/connection');
  const { getMeta } = await import('@/db/meta');
  const failing = transaction(async (sql) => {
    await sql.run('INSERT INTO sync_meta (key, value) VALUES (?, ?)', ['a', 'b']);
    await sql.run('INSERT INTO nowhere VALUES (1)');
  });
  await expect(failing).rejects.toThrow('no such table');
  expect(await getMeta('a')).toBeNull();
});
