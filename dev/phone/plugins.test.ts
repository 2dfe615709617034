/*
 * Drives the phone's plugins through the packages and modules that the app uses, and checks their
 * results, events and errors. Each test starts its own phone and imports only then, since an
 * import at the top would load the packages before the shell is there. Some tests also act on the
 * phone directly, to open a link, cut the network or plant a symbolic link in its folder.
 */
import { mkdtempSync, rmSync, symlinkSync } from 'node:fs';
import { createServer } from 'node:http';
import type { AddressInfo } from 'node:net';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { expect, onTestFinished, test, vi } from 'vitest';
import { startPhone } from './in-process';

async function openDatabase() {
  startPhone();
  const { CapacitorSQLite, SQLiteConnection } = await import('@capacitor-community/sqlite');
  const service = new SQLiteConnection(CapacitorSQLite);
  const database = await service.createConnection('test', false, 'no-encryption', 1, false);
  await database.open();
  // The column has no type, so SQLite converts nothing, and typeof() tells how each value was
  // really stored.
  await database.execute('CREATE TABLE entries (value)');
  const add = (value: unknown) => ({
    statement: 'INSERT INTO entries VALUES (?)',
    values: [value],
  });
  const entries = async () =>
    (await database.query('SELECT value, typeof(value) AS type FROM entries')).values;
  return { database, add, entries };
}

test('SQLite refuses what it refuses on Android', async () => {
  const { database, add, entries } = await openDatabase();
  await database.beginTransaction();
  await expect(database.beginTransaction()).rejects.toThrow('Already in transaction');
  // run() opens a transaction of its own by default, and that can't be nested in the one begun
  // above.
  await expect(database.run('SELECT 1')).rejects.toThrow('Already in transaction');
  // The refused run() has also ended the outer transaction, so nothing is left to commit.
  await expect(database.commitTransaction()).rejects.toThrow('No transaction active');

  await database.executeSet([add('x'.repeat(5_000_000))]);
  expect(await entries()).toHaveLength(1);
  // One row of 5,000,000 characters fits into an answer of 8,388,608, but two don't. Storing the
  // second still works, because only the query's answer contains the texts.
  await database.executeSet([add('x'.repeat(5_000_000))]);
  await expect(entries()).rejects.toThrow('too much for one answer');
});

test('a script is split into statements as the Android plugin does it', async () => {
  const { database, entries } = await openDatabase();
  // The second INSERT on the first line is dropped, while the trigger stays whole despite the
  // semicolon in its body. Inserting 2 fires the trigger, which adds 3. The comment inside the
  // last statement must not swallow the line after it.
  await database.execute(`
    INSERT INTO entries VALUES (1); INSERT INTO entries VALUES ('never run');
    CREATE TRIGGER more AFTER INSERT ON entries WHEN new.value = 2 BEGIN
      INSERT INTO entries VALUES (3);
    END;
    INSERT INTO entries -- two
      VALUES (2);
  `);
  expect(await entries()).toEqual([1, 2, 3].map((value) => ({ value, type: 'integer' })));
});

test('a call with its own transaction is done completely or not at all', async () => {
  const { database, add, entries } = await openDatabase();
  const broken = [add(1), { statement: 'INSERT INTO nowhere VALUES (?)', values: [2] }];
  await expect(database.executeSet(broken)).rejects.toThrow('no such table');
  expect(await entries()).toEqual([]);
  // With false the call opens no transaction, so the row added before the failure stays.
  await expect(database.executeSet(broken, false)).rejects.toThrow('no such table');
  expect(await entries()).toEqual([{ value: 1, type: 'integer' }]);
  const { changes } = await database.executeSet([add(2), add(3.5)]);
  // The row with 1 has row id 1, so the two new rows get 2 and 3.
  expect(changes).toMatchObject({ changes: 2, lastId: 3 });
});

test('files have the content that was written, and none is outside the phone’s folder', async () => {
  const { phone } = startPhone();
  const files = await import('@/platform/files');
  // The byte 255 can't occur in UTF-8, so this content survives only if no step treats it as text.
  const picture = Buffer.from([0, 255, 10]).toString('base64');
  await expect(files.writeText('a/b.txt', 'é')).resolves.toBeDefined();
  await files.appendText('a/b.txt', '!');
  await files.writeBase64('a/c#1.png', picture);
  expect(await files.readText('a/b.txt')).toBe('é!');
  expect(await files.readPart('a/c#1.png', 0, 3)).toBe(picture);
  // The sizes are in bytes: "é" takes two in UTF-8 and "!" one. The picture has three as well.
  expect(await files.listFolder('a')).toMatchObject([{ name: 'b.txt', size: 3 }, { size: 3 }]);
  expect(await files.fileUri('a/c#1.png')).toBe('file:///files/a/c%231.png');
  await expect(files.readText('missing')).rejects.toMatchObject({ code: 'OS-PLUG-FILE-0008' });

  const outside = mkdtempSync(join(tmpdir(), 'zelvora-outside-'));
  onTestFinished(() => rmSync(outside, { recursive: true }));
  symlinkSync(outside, join(phone.folder, 'files/link'));
  // The target of this link doesn't exist yet, so writing through the link would create a file
  // outside.
  symlinkSync(join(outside, 'new'), join(phone.folder, 'files/dangling'));
  await expect(files.writeText('link/x', '')).rejects.toThrow('not in the phone');
  await expect(files.writeText('dangling', '')).rejects.toThrow();
  // Steps above the root stay at the root, so this path ends at /top on the phone.
  await files.writeText('../../../../top', '');
  expect(await files.listFolder('../../../..')).toContainEqual(
    expect.objectContaining({ name: 'top', uri: 'file:///top' }),
  );
});

test('events that happen before anybody listens reach the first listener', async () => {
  const { phone } = startPhone();
  // Nobody listens yet, so the plugin keeps this event and hands it over when onLink adds its
  // listener.
  phone.app.openLink('zelvora://first');
  const { onLink } = await import('@/platform/lifecycle');
  const heard = vi.fn();
  const listening = await onLink(heard);
  phone.app.openLink('zelvora://second');
  await listening.remove();
  phone.app.openLink('zelvora://third');
  expect(heard.mock.calls).toEqual([['zelvora://first'], ['zelvora://second']]);
});

test('the phone’s own requests send its own cookies, also after a restart', async () => {
  const server = createServer((request, response) => {
    // Every answer sets the cookie again, so a deletion shows only in the very next request.
    response.setHeader('Set-Cookie', 'zv_token=abc; HttpOnly; Max-Age=60');
    response.setHeader('Content-Type', 'application/json');
    response.end(JSON.stringify({ cookie: request.headers.cookie ?? null }));
  }).listen(0);
  onTestFinished(() => void server.close());
  const url = `http://127.0.0.1:${(server.address() as AddressInfo).port}/`;
  const ask = async () => {
    const { CapacitorHttp } = await import('@capacitor/core');
    return (await CapacitorHttp.get({ url })).data;
  };

  const device = startPhone();
  expect(await ask()).toEqual({ cookie: null });
  device.restart();
  expect(await ask()).toEqual({ cookie: 'zv_token=abc' });
  const { deleteCookie } = await import('@/platform/cookies');
  await deleteCookie(url, 'zv_token');
  expect(await ask()).toEqual({ cookie: null });
  // The phone is read from device only here, because restart() has replaced the one that was on at
  // first.
  device.phone.network.turn(false);
  await expect(ask()).rejects.toThrow('Unable to resolve host');
});
