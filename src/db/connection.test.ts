/*
 * Checks what the queue and the transactions in `connection.ts` promise, against a simulated
 * phone. Each test starts a phone before it loads the database modules. Some then restart it and
 * import the modules again, to see what was really stored.
 */
import { rmSync, writeFileSync } from 'node:fs';
import { expect, test, vi } from 'vitest';
import { startPhone } from '../../dev/phone/in-process';

const start = async () => {
  const phone = startPhone();
  return { ...phone, ...(await import('./connection')), ...(await import('./meta')) };
};

test('what a transaction has read is still true when it writes', async () => {
  const { transaction, getMeta } = await start();
  const { getMetaIn, setMetaIn } = await import('./meta');
  // If two of these overlapped, both could read 4 and write 5, and the total would end below 20.
  const countUp = () =>
    transaction(async (sql) => {
      const count = Number(await getMetaIn(sql, 'count'));
      await setMetaIn(sql, 'count', String(count + 1));
    });
  await Promise.all(Array.from({ length: 20 }, countUp));
  expect(await getMeta('count')).toBe('20');
});

test('a transaction that waits for another one fails, instead of blocking everything', async () => {
  const { transaction, getMeta, setMeta } = await start();
  const nested = transaction(async (sql) => {
    await sql.run("INSERT INTO sync_meta (key, value) VALUES ('half', 'done')");
    // `setMeta` takes a turn of its own instead of using `sql`. That turn can't begin before the
    // outer transaction ends, which in turn awaits it, so `hold` rejects the outer one.
    await setMeta('inner', 'x');
  });
  await expect(nested).rejects.toThrow('waits for something else');
  expect(await getMeta('half')).toBeNull();
  // The rejection removes only the outer write. The inner one was already queued and still gets
  // its turn.
  expect(await getMeta('inner')).toBe('x');
});

test('if the app is killed in the middle of a transaction, nothing of it is stored', async () => {
  const { transaction, restart } = await start();
  const { setMetaIn } = await import('./meta');
  await new Promise<void>((written) => {
    void transaction(async (sql) => {
      await setMetaIn(sql, 'half', 'done');
      written();
      // Never resolves, so the transaction is still open when the phone restarts.
      await new Promise(() => {});
    });
  });
  restart();
  const { getMeta, setMeta } = await import('./meta');
  expect(await getMeta('half')).toBeNull();
  await setMeta('half', 'whole');
  expect(await getMeta('half')).toBe('whole');
});

test('the key of an encrypted database is kept until the decrypted one has opened', async () => {
  for (const method of ['error', 'warn'] as const)
    vi.spyOn(console, method).mockImplementation(() => {});
  const { phone, restart } = startPhone();
  const file = phone.sqlite.file('zelvora_local');
  writeFileSync(file, 'encrypted by an earlier version'.repeat(99));
  localStorage.setItem('zv:db_secret', 'x');
  const open = async () => (await import('./meta')).setMeta('kept', 'yes');
  // Both attempts to open the file fail, before the code that removes the secret is reached.
  await expect(open()).rejects.toThrow();
  expect(localStorage.getItem('zv:db_secret')).toBe('x');

  // `opening` keeps its failed promise, so the next attempt needs a restart as well as a new file.
  rmSync(file);
  restart();
  await open();
  expect(localStorage.getItem('zv:db_secret')).toBeNull();
  expect(await (await import('./meta')).getMeta('kept')).toBe('yes');
});
