/*
 * Checks that keys for other services reach the disk and backups only in encrypted form, yet stay
 * usable and come back after a move to another machine. The tests search raw bytes of database
 * files and compare them with what the settings API returns, so they cover both storage and
 * reading. Some run a whole server through its HTTP routes, others open a database directly in a
 * temporary folder. Servers and folders are registered for removal when a test ends, and databases
 * opened directly are closed by the test itself.
 */
import { createReadStream } from 'node:fs';
import { mkdtemp, readdir, readFile, rm } from 'node:fs/promises';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { Readable } from 'node:stream';
import { expect, onTestFinished, test } from 'vitest';
import { readArchive, writeArchive } from '@/domain/archive';
import { startSignedIn } from '../dev/phone/signed-in';
import { Client, serve } from '../tests/support/serve';
import { createApp } from './app';
import { openDatabase, Sql } from './database';
import { Secrets } from './secrets';
import { Settings } from './settings';

/**
 * Stored under names that count as secret, so it must vanish from the files. `OTHER` goes under
 * `ntfyTopic`, which stays plain. Finding it shows that a search has looked at real data, so that
 * a missing `KEY` means something.
 */
const KEY = 'sk-porridge-with-raisins';
const OTHER = 'an-ordinary-topic';

async function start() {
  const server = await serve();
  onTestFinished(server.stop);
  return server;
}
async function temporary(): Promise<string> {
  const folder = await mkdtemp(join(tmpdir(), 'zelvora-'));
  onTestFinished(() => rm(folder, { recursive: true }));
  return folder;
}

/** Returns the content of all files in a folder as one text. */
async function contentOf(folder: string): Promise<string> {
  // Subfolders are left out. As latin1 turns each byte into one character, binary files can be
  // searched for plain text, too.
  const files = (await readdir(folder, { withFileTypes: true })).filter((file) => file.isFile());
  const texts = files.map(({ name }) => readFile(join(folder, name), 'latin1'));
  return (await Promise.all(texts)).join();
}

/** Makes the folder of an earlier version. It has a key as plain text, also in unused pages of the database. */
async function earlier(): Promise<string> {
  const folder = await temporary();
  const database = openDatabase(folder);
  database.exec("INSERT INTO accounts (username, role, created_at) VALUES ('Ben', 'user', 'May')");
  const keep = database.prepare(
    `INSERT OR REPLACE INTO settings (owner, key, value, updated_at, changed_at)
     SELECT id, ?, ?, 1, 1 FROM accounts`,
  );
  // Writes 24,000 characters of key text, then replaces them with a short row. The space this
  // frees is where old plain text can linger, so encrypting the row alone wouldn't be enough.
  keep.run('aiApiKey', JSON.stringify(KEY.repeat(1000)));
  keep.run('aiApiKey', JSON.stringify(KEY));
  keep.run('ntfyTopic', JSON.stringify(OTHER));
  // Moves everything from the write-ahead log into the main file, because one test packs
  // `server.db` alone.
  database.exec('PRAGMA wal_checkpoint(TRUNCATE)');
  database.close();
  return folder;
}

async function upload({ url, headers }: Client, backup: Blob): Promise<void> {
  const body = new FormData();
  body.append('backup', backup, 'backup.zip');
  const path = `${url}/api/full-backup/upload-restore`;
  expect((await fetch(path, { method: 'POST', headers, body })).status).toBe(200);
}

test('other services’ keys can be read neither in the database nor in a backup', async () => {
  const server = await start();
  const [ada, ben] = [await server.signUp('Ada'), await server.signUp('Ben')];
  const settings = { aiApiKey: KEY, ntfyTopic: OTHER };
  await ben.put('/settings/bulk', { settings });
  expect(await ben.get('/settings')).toEqual(settings);
  const { filename } = await ada.post('/full-backup');
  const archive = await ada.send('GET', `/full-backup/${filename}/download`);
  const backup = await (await readArchive(await archive.blob())).bytes('server.db');
  for (const text of [Buffer.from(backup).toString('latin1'), await contentOf(server.folder)]) {
    expect(text).toContain(OTHER);
    expect(text).not.toContain(KEY);
  }
});

test('a large setting doesn’t slow down the others', async () => {
  const folder = await temporary();
  const database = openDatabase(folder);
  const settings = new Settings(new Sql(database), new Secrets(folder));
  const keep = (key: string, value: unknown) =>
    settings.put(1, { key, value, updated_at: new Date().toISOString() }, { now: 1, behind: 0 });
  // With its two quotes, this is 4,000,002 characters of JSON, still below the limit of 5,000,000
  // at which `put` refuses a value.
  keep('mealNames', 'x'.repeat(4_000_000));
  keep('timezone', 'Europe/Berlin');
  // CPU time of this process, unlike time on the clock, doesn't grow while other programs keep the
  // machine busy. The limit below allows 600 microseconds for each of the 500 look-ups.
  const begun = process.cpuUsage();
  for (let count = 0; count < 500; count += 1)
    expect(settings.get(1, 'timezone')).toBe('Europe/Berlin');
  // In microseconds. If each look-up reads the large one, too, they take a whole second.
  expect(process.cpuUsage(begun).user).toBeLessThan(300_000);
  database.close();
});

test('keys of an earlier version are encrypted at the first start, and can still be used', async () => {
  const folder = await earlier();
  // Without this check, the test would also pass if the folder had never held the key.
  expect(await contentOf(folder)).toContain(KEY);
  const database = openDatabase(folder);
  createApp({ database, folder, dist: folder });
  expect(await contentOf(folder)).toContain(OTHER);
  expect(await contentOf(folder)).not.toContain(KEY);
  // Reads the folder's secret anew, so this also shows that values sealed by the app can be opened
  // by another instance.
  const settings = new Settings(new Sql(database), new Secrets(folder));
  expect(settings.all(1)).toEqual({ aiApiKey: KEY, ntfyTopic: OTHER });
  database.close();
});

test('a backup of an earlier version brings its keys, but never as plain text', async () => {
  const server = await start();
  const { readable, writable } = new TransformStream<Uint8Array, Uint8Array>();
  // Reading has to begin before anything is written. Otherwise the stream fills up, and awaiting
  // `archive.add` would never end.
  const zipped = new Response(readable).blob();
  const archive = writeArchive(writable);
  const file = createReadStream(join(await earlier(), 'server.db'));
  await archive.add('server.db', Readable.toWeb(file) as ReadableStream<Uint8Array>);
  await archive.finish();
  await upload(await server.signUp('Ada'), await zipped);
  // Ben's account came with the backup, and this sign-up has to lead to its settings.
  const ben = await server.signUp('Ben');
  expect(await ben.get('/settings')).toEqual({ aiApiKey: KEY, ntfyTopic: OTHER });
  expect(await contentOf(server.folder)).not.toContain(KEY);
});

test('on a new machine a key is missing until the first device sends it again', async () => {
  const old = await start();
  const [ada, before] = [await old.signUp('Ada'), await old.signUp('Ben')];
  // One minute before the values are stored below, so `put` finds a later `ntfyTopic` and keeps
  // it.
  const changed = new Date(Date.now() - 60_000).toISOString().replace('Z', '+00:00');
  await before.put('/settings/bulk', { settings: { aiApiKey: KEY, ntfyTopic: OTHER } });
  const { filename } = await ada.post('/full-backup');
  const backup = await (await ada.send('GET', `/full-backup/${filename}/download`)).blob();

  // This server has a folder and a secret of its own, so it can't open the `aiApiKey` in the
  // backup.
  const server = await start();
  await upload(await server.signUp('Cleo'), backup);
  const ben = await server.signUp('Ben');
  expect(await ben.get('/settings')).toEqual({ ntfyTopic: OTHER });
  // The key has to be left out here, not sent as null, since a device could take that for a
  // deletion.
  const pulled = (await ben.get('/sync/pull')).settings;
  expect(pulled.map(({ key }: { key: string }) => key)).toEqual(['ntfyTopic']);

  // The phone says when it changed each value. The server has a later one of the second.
  const row = (key: string, value: string) => ({ key, value, updated_at: changed });
  const settings = [row('aiApiKey', KEY), row('ntfyTopic', 'an older one')];
  // Both rows are equally old, but only the topic is turned down. An unreadable row counts as
  // none, so there is no later time to compare the key with.
  await ben.post('/sync/push', { settings });
  expect(await ben.get('/settings')).toEqual({ aiApiKey: KEY, ntfyTopic: OTHER });
});

test('after a move to a new machine, the next sync brings the phone’s key back', async () => {
  const { laptop, fullSync, db, folder, comeBack, signUp } = await startSignedIn();
  const { getSetting, setSetting } = await import('@/app/settings');
  setSetting('gotifyToken', KEY);
  await db.dbUpsertSetting('gotifyToken', null);
  expect(await fullSync()).toEqual({ ok: true });
  const { filename } = await laptop.post('/full-backup');
  const backup = await (await laptop.send('GET', `/full-backup/${filename}/download`)).blob();

  await comeBack();
  // Stands for the new machine: without the old secret, the sealed token in the backup can't be
  // opened.
  await rm(join(folder, 'secrets.key'));
  await upload(await signUp('bob'), backup);
  const again = await signUp('ann');
  // Shows that the server has lost the token, so at the end it can only have come from the phone.
  expect(await again.get('/settings')).toEqual({});
  const { setAuthToken } = await import('@/app/runtime');
  await setAuthToken(again.headers.Authorization!.replace('Bearer ', ''));
  expect(await fullSync()).toEqual({ ok: true });
  // The sync must not clear the phone's own copy just because the server has none.
  expect(getSetting('gotifyToken')).toBe(KEY);
  expect(await again.get('/settings')).toEqual({ gotifyToken: KEY });
});
