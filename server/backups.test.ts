/*
 * Takes backups through the whole server: most tests make one over HTTP, change something, restore
 * it and compare what is left. A backup goes back either by its name on the server that made it,
 * or as an uploaded file, which is how it reaches a second server. The first test also syncs a
 * phone's database, since a restore must win over what devices remember. The last one drives
 * `Backups` directly on a running server's database, with dates that it sets itself.
 */
import { randomBytes } from 'node:crypto';
import { mkdir, readdir, writeFile } from 'node:fs/promises';
import { join } from 'node:path';
import { expect, onTestFinished, test, vi } from 'vitest';
import { startSignedIn } from '../dev/phone/signed-in';
import { Backups } from './backups';
import { AppConfig } from './app-config';
import { openDatabase, Sql } from './database';
import { Secrets } from './secrets';
import { serve, type Client } from '../tests/support/serve';

const DATE = '2026-03-05';
/**
 * The uuid doubles as the name, so a list of names still tells which entries are there after a
 * restore has given some of them new uuids.
 */
const entry = (uuid: string, name = uuid) => ({ uuid, meal: 0, name, nutrition: {} });

/**
 * Each call starts a server of its own, which stops when the calling test is over, so two calls in
 * one test stand for two machines. Ada signs up first and acts as the administrator.
 */
async function start() {
  const server = await serve();
  onTestFinished(server.stop);
  const admin = await server.signUp('Ada');
  return { ...server, admin };
}

/**
 * Merges the status into the JSON answer, so that one expectation can check both.
 */
async function send(client: Client, backup: Blob) {
  const body = new FormData();
  body.append('backup', backup, 'backup.zip');
  const { headers } = client;
  const url = `${client.url}/api/full-backup/upload-restore`;
  const answer = await fetch(url, { method: 'POST', body, headers });
  return { status: answer.status, ...(await answer.json()) };
}
const download = async (client: Client, name: string) =>
  (await client.send('GET', `/full-backup/${name}/download`)).blob();

test('a server that is put back to a backup changes its phones, too', async () => {
  const { laptop, fullSync, db } = await startSignedIn();
  const oats = await laptop.post('/foods', { name: 'Oats' });
  const rye = await laptop.post('/foods', { name: 'Rye' });
  // Each of the three entries meets another fate after the backup: tea is merely left out of the
  // next list, bun is deleted, and egg is renamed.
  await laptop.put(`/diary/${DATE}`, {
    items: [entry('tea'), entry('bun'), entry('egg')],
    body_stats: { weight: 80 },
    notes: 'slept well',
  });
  await laptop.put(`/diary/${DATE}/completion`, { completed: true });
  await laptop.put('/settings', { key: 'energyUnit', value: 'kcal' });
  const before = await laptop.get(`/diary/${DATE}`);
  const { filename } = await laptop.post('/full-backup');

  // Soup exists only after the backup. The restore removes it, but its id must not be given out
  // again, which the last line of this test checks.
  const soup = await laptop.post('/foods', { name: 'Soup' });
  await laptop.del(`/foods/${rye.id}`);
  await laptop.put(`/foods/${oats.id}`, { name: 'Old oats' });
  await laptop.put(`/diary/${DATE}`, {
    items: [entry('soup'), { ...entry('egg', 'Two eggs'), updatedAt: new Date().toISOString() }],
    deleted_uuids: { items: ['bun'] },
    body_stats: { weight: 90, waist: 70 },
    notes: 'slept badly',
  });
  await laptop.put(`/diary/${DATE}/completion`, { completed: false });
  // The backup has no row at all for this day, so the restore must empty it rather than copy
  // anything.
  await laptop.put('/diary/2026-03-06', { items: [entry('later')] });
  await laptop.put('/settings', { key: 'energyUnit', value: 'kJ' });
  const celebrate = () => laptop.post('/settings/claim-celebration', { key: 'steps_hit' });
  expect(await celebrate()).toEqual({ fired: true });
  // The phone has to take over the later state first. Otherwise it would hold nothing that could
  // compete with the restored versions. The food made next stays on the phone alone until the sync
  // after the restore, and must survive it.
  await fullSync();
  await db.dbCreateFood({ name: 'From a cellar', nutrition: {} });

  await laptop.post(`/full-backup/${filename}/restore`);
  expect(await fullSync()).toEqual({ ok: true });
  const names = ['From a cellar', 'Oats', 'Rye'];
  const sorted = (foods: { name: string }[]) => foods.map(({ name }) => name).sort();
  expect(sorted(await laptop.get('/foods'))).toEqual(names);
  expect(sorted(await db.dbGetFoods())).toEqual(names);
  // The server and the phone must agree. Only names are compared, because bun and egg come back
  // under new uuids.
  for (const day of [await laptop.get(`/diary/${DATE}`), await db.dbGetDiaryDate(DATE)]) {
    const { items, body_stats, notes, completed_at } = day!;
    expect(sorted(items)).toEqual(['bun', 'egg', 'tea']);
    expect({ body_stats, notes, completed_at }).toEqual({
      body_stats: before.body_stats,
      notes: before.notes,
      completed_at: before.completed_at,
    });
  }
  expect((await db.dbGetDiaryDate('2026-03-06'))?.items ?? []).toEqual([]);
  expect(await laptop.get('/settings')).toMatchObject({ energyUnit: 'kcal' });
  // The claim was made after the backup and still counts after the restore, so the same
  // celebration doesn't fire twice.
  expect(await celebrate()).toEqual({ fired: false });
  expect((await laptop.post('/foods', { name: 'New' })).id).toBeGreaterThan(soup.id);
});

test('a backup of any size restores a server on a new machine, and its people are still signed in', async () => {
  const old = await start();
  const { instance_id } = await old.anybody.get('/auth/status');
  await old.admin.post('/foods', { name: 'Oats' });
  await old.admin.post('/ai/history', { role: 'user', content: 'Hello Kivo' });
  const scale = { client_id: 'scale', client_secret: 'hidden' };
  await old.admin.put('/wellness/withings/config', scale);
  // Thirteen digits, a dash and sixteen hex digits make a name that `isUpload` accepts.
  // `packBackup` leaves out files with other names.
  const photo = `${'1'.repeat(13)}-${'a'.repeat(16)}.jpg`;
  await mkdir(join(old.folder, 'uploads'));
  // Random bytes don't compress, so 101 parts of one MiB keep the file above 100 MiB, the largest
  // limit that `server/app.ts` sets for a request's body.
  const part = randomBytes(1024 * 1024);
  await writeFile(join(old.folder, 'uploads', photo), Array<Buffer>(101).fill(part));
  const { filename } = await old.admin.post('/full-backup');
  const backup = await download(old.admin, filename);
  expect(backup.size).toBeGreaterThan(100 * 1024 * 1024);

  const { admin, anybody, folder, signUp } = await start();
  await admin.post('/foods', { name: 'Soup' });
  expect(await send(admin, backup)).toEqual({ status: 200, ok: true });
  expect(await readdir(join(folder, 'uploads'))).toEqual([photo]);
  // Pictures and the database are unpacked in a work folder first, and nothing of it may stay
  // behind.
  expect(await readdir(join(folder, 'backups', 'unfinished'))).toEqual([]);
  // The administrator who restored the backup has no account any more.
  expect((await admin.send('GET', '/foods')).status).toBe(401);
  expect((await anybody.get('/auth/status')).instance_id).toBe(instance_id);
  // The old machine went on after its backup, and phones remember the ids that it gave then.
  const ada = await signUp('Ada');
  const { id } = await ada.post('/foods', { name: 'New' });
  const stored = await ada.get('/foods');
  expect(stored).toMatchObject([{ name: 'Oats' }, { name: 'New' }]);
  // Being higher than the last stored id isn't enough here: if Oats has id 1, the new food must
  // get at least 1002.
  expect(id - stored[0].id).toBeGreaterThan(1000);
  expect(await ada.get('/ai/history')).toMatchObject([{ content: 'Hello Kivo' }]);
  expect(await ada.get('/app-config')).toMatchObject({ withings_client_id: 'scale' });
});

test('people can sign in on a new machine, though it can’t read the old one’s secrets', async () => {
  const old = await start();
  const password = 'Correct horse 1';
  await old.admin.put('/auth/password', { new_password: password });
  const { id } = await old.admin.post('/admin/oidc/providers', {
    issuer_url: 'https://id.example.org',
    client_id: 'food',
    redirect_uris: [],
    client_secret: 'hidden',
  });
  // Writes the link straight into the database, because a real sign-in would need a provider that
  // answers. The SELECT links every account there is, which here is Ada's.
  const database = openDatabase(old.folder);
  database.exec(
    `INSERT INTO sign_in_links (provider, subject, account) SELECT ${id}, 'ada', id FROM accounts`,
  );
  database.close();
  await old.admin.put('/admin/oidc/password-login', { enabled: false });
  const { filename } = await old.admin.post('/full-backup');
  const enter = (who: Client) =>
    who.send('POST', '/auth/login', { username: 'Ada', password }).then(({ status }) => status);
  await old.admin.post(`/full-backup/${filename}/restore`);
  // On its own machine the server can still read the provider's secret, so the password login
  // stays switched off, as it was in the backup.
  expect(await enter(old.anybody)).toBe(403);

  const { admin, anybody } = await start();
  // This invitation belongs to the new server's state before the restore, so its token must mean
  // nothing afterwards.
  const { inviteUrl } = await admin.post('/auth/invite', { role: 'admin' });
  await send(admin, await download(old.admin, filename));
  expect(await enter(anybody)).toBe(200);
  // The earlier administrator has invited somebody to another household.
  const link = `/auth/validate-token?type=invite&token=${inviteUrl.split('=')[1]}`;
  expect((await anybody.send('GET', link)).status).toBe(404);
});

test('a damaged or incomplete backup changes nothing, and only administrators may restore', async () => {
  const { admin, signUp } = await start();
  await admin.post('/foods', { name: 'Oats' });
  const { filename } = await admin.post('/full-backup');
  const backup = await download(admin, filename);
  await admin.post('/foods', { name: 'Soup' });
  const damaged = Buffer.from(await backup.arrayBuffer());
  // Flips a single bit and keeps the length, so the archive's directory at the end can still be
  // read and only the check of the contents notices. Cutting off the last 100 bytes, as below,
  // hits that directory instead.
  damaged[500]! ^= 1;
  for (const [file, error] of [
    [new Blob(['a photo']), "isn't a backup"],
    [backup.slice(0, backup.size - 100), 'part of it is missing'],
    [new Blob([damaged]), 'damaged'],
  ] as const)
    expect(await send(admin, file)).toMatchObject({
      status: 400,
      error: expect.stringContaining(error),
    });
  // Oats and Soup are both there. A restore that had gone through would have left Oats alone.
  expect(await admin.get('/foods')).toHaveLength(2);

  const ben = await signUp('Ben');
  expect((await ben.send('GET', `/full-backup/${filename}/download`)).status).toBe(403);
  expect((await send(ben, backup)).status).toBe(403);
  // Decoded, this name leads out of the folder of backups to the server's live database.
  expect((await admin.send('GET', '/full-backup/..%2Fserver.db/download')).status).toBe(404);
  await admin.del(`/full-backup/${filename}`);
  expect(await admin.get('/full-backup')).toEqual([]);
});

test('a server makes scheduled backups, and its environment can set the schedule', async () => {
  // The schedule's 03:00 and the dates built below are local times, so the zone has to be fixed.
  vi.stubEnv('TZ', 'UTC');
  const { admin, folder } = await start();
  const plan = { schedule: 'daily', time: '03:00', retention: 2 };
  // Sends one field at a time, which shows that a change keeps the other fields.
  for (const [field, value] of Object.entries(plan))
    await admin.put('/full-backup/schedule', { [field]: value });
  // One bad field refuses the whole change: the schedule is still daily when it is read at the
  // end.
  const wrong = { schedule: 'off', retention: null };
  expect((await admin.send('PUT', '/full-backup/schedule', wrong)).status).toBe(400);

  const sql = new Sql(openDatabase(folder));
  onTestFinished(() => sql.database.close());
  const context = { sql, config: new AppConfig(sql, new Secrets(folder)), folder };
  const backups = new Backups(context);
  vi.setSystemTime(new Date(2026, 2, 1, 3, 1));
  const byHand = await backups.create();
  // The second 5 stands for another look on the same day, which must not use up a place. With a
  // retention of 2, the backup of the 4th goes, while the one made by hand stays although it is
  // older.
  for (const day of [4, 5, 5, 6]) {
    // The names and ages of backups have a resolution of one second.
    vi.setSystemTime(new Date(2026, 2, day, 3, 1));
    await backups.createIfDue();
  }
  vi.useRealTimers();
  const left = await backups.list();
  // Thirty characters reach exactly to the end of the date in an automatic backup's name. The
  // newest comes first.
  expect(left.map(({ filename }) => filename.slice(0, 30))).toEqual([
    'zelvora-backup-auto-2026-03-06',
    'zelvora-backup-auto-2026-03-05',
    byHand.slice(0, 30),
  ]);
  expect(await admin.get('/full-backup/schedule')).toMatchObject({
    ...plan,
    envLocked: false,
    lastAutoRun: new Date(2026, 2, 6, 3, 1).toISOString(),
  });

  // The environment is read when a `Backups` is made, hence the new instances. It sets only the
  // schedule here, so the time still comes from the database, yet changing the time is refused as
  // well.
  vi.stubEnv('BACKUP_SCHEDULE', 'weekly');
  const { schedule } = new Backups(context);
  expect(schedule.read()).toMatchObject({ schedule: 'weekly', time: '03:00', envLocked: true });
  expect(() => schedule.change({ time: '04:00' })).toThrow('environment');
  vi.stubEnv('BACKUP_SCHEDULE', 'sometimes');
  expect(() => new Backups(context)).toThrow('BACKUP_SCHEDULE');
  vi.unstubAllEnvs();
});
