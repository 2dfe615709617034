/*
 * Tests how a phone without a server makes backups, restores them, brings them to another phone,
 * refuses bad ones and replaces old ones. Each test starts simulated phones in this process:
 * `alone` opens one and loads the app's modules for it, and `lived` also fills it with records.
 * The tests act through those modules, but look at the phone's folders directly to see what was
 * really written. Failures of storage are provoked by replacing single methods of the simulated
 * phone.
 */
import { randomBytes } from 'node:crypto';
import { readdirSync, readFileSync, writeFileSync } from 'node:fs';
import { expect, test, vi } from 'vitest';
import { noChange } from '@/domain/merge-day';
import type { DiaryItem, Food } from '@/domain/records';
import { startPhone, type TestPhone } from '../../../../dev/phone/in-process';
import { openWindowOn } from '../../../../dev/phone/window';

const date = '2026-03-05';
/**
 * Random bytes can't be compressed, so the picture stays about 2.5 MB in the archive, and a piece
 * lost or misplaced on the way shows when the bytes are compared.
 */
const photo = Buffer.concat([Buffer.from([0xff, 0xd8, 0xff]), randomBytes(2_500_000)]);
const folder = 'zelvora-backups';

/**
 * Static imports would run before there is a window, so the app's modules are imported here, after
 * the phone is opened and its mode is stored.
 */
async function alone(device: TestPhone = startPhone()) {
  vi.spyOn(console, 'log').mockReturnValue();
  openWindowOn(device.phone);
  localStorage.setItem('zv:nativeMode', 'local');
  const [{ ZvApi }, db, backups, { getSetting, settings }, { readLists }] = await Promise.all([
    import('@/data/api'),
    import('@/db'),
    import('./index'),
    import('@/app/settings'),
    import('./lists'),
  ]);
  return { device, ZvApi, db, backups, getSetting, settings, readLists };
}
type Alone = Awaited<ReturnType<typeof alone>>;

/**
 * Appends one entry to the day and keeps those already there. The uuid is a readable phrase by
 * which the tests recognize the entry later.
 */
async function log({ ZvApi, db }: Alone, food: Food, uuid: string) {
  const { foodLink } = await import('@/domain/entry');
  const day = await ZvApi.getDiaryDate(date);
  const entry = {
    uuid,
    meal: 0,
    id: food.id,
    name: food.name,
    imgUrl: food.imgUrl,
    nutrition: {},
    ...foodLink(food, await db.dbInstallId()),
  } as DiaryItem;
  const items = [...day.items, entry];
  return ZvApi.saveDiaryDate(date, { ...noChange(), ...day, notes: day.notes ?? '', items });
}

/** Makes a phone with three foods, a day with a run, 400 ended fasts and a running one. */
async function lived() {
  const phone = await alone();
  const { ZvApi, db, settings } = phone;
  const file = new File([photo], 'milk.jpg', { type: 'image/jpeg' });
  const imgUrl = await ZvApi.uploadImage(file);
  const alt_units = [{ abbr: 'glass', grams: 200 }];
  const milk = await ZvApi.createFood({ name: 'Milk', nutrition: {}, alt_units, imgUrl });
  const bread = await ZvApi.createFood({ name: 'Bread', nutrition: {} });
  const eggs = await ZvApi.createFood({ name: 'Eggs', nutrition: {} });
  await ZvApi.createMeal({ name: 'Breakfast', nutrition: {}, items: [{ ...bread }, { ...eggs }] });
  await log(phone, milk, 'glass of milk');
  await ZvApi.setDiaryMealCompletion(date, 0, true);
  await ZvApi.createActivity({ date, name: 'Run', kcal: 300 });
  // `Date.UTC` carries hours above 23 into the next days, so hour 399 is 15:00 on January 17 and
  // all 400 starts differ.
  const hours = Array.from({ length: 400 }, (_, hour) => new Date(Date.UTC(2025, 0, 1, hour)));
  const ended = hours.map((hour) => hour.toISOString());
  await db.dbRestoreRows(
    'fasts',
    ended.map((start_at) => ({ start_at, end_at: start_at, goal_hours: 16 })),
  );
  // This fast has no end yet. With the 400 above it makes the 401 that the new phone must show.
  await db.dbStartFast(16);
  await db.dbUpsertWellness(date, 'scale', 'weight', 72.5);
  // The backup should carry the first of these two settings but not the second, which the new
  // phone reports as null.
  settings.energyUnit.set('kJ');
  settings.appearance.set('light');
  return phone;
}

const pathsOf = ({ phone }: TestPhone) => phone.file(`/documents/${folder}`);

test('restoring a backup twice changes nothing more, and a new phone gets everything', async () => {
  const old = await lived();
  const { backups, readLists, device } = old;
  const name = await backups.makeLocalBackup();
  expect(await backups.listLocalBackups()).toMatchObject([{ filename: name }]);
  const [milk] = (await old.ZvApi.getFoods()).filter((food) => food.name === 'Milk');
  // Logged after the backup, so restoring must merge: if it replaced the day, this entry would be
  // lost and the lists would differ from `before`.
  await log(old, milk!, 'milk for lunch');
  const before = await readLists();
  const pictures = readdirSync(device.phone.file('/files/uploads'));
  await backups.restoreLocalBackup(name, () => {});
  await backups.restoreLocalBackup(name, () => {});
  expect(await readLists()).toEqual(before);
  // Compares the names of the files, so a second copy of the picture under a new name would fail
  // here.
  expect(readdirSync(device.phone.file('/files/uploads'))).toEqual(pictures);

  const archive = readFileSync(`${pathsOf(device)}/${name}`);
  const fresh = await alone();
  const { ZvApi } = fresh;
  // The new phone has given the same ids to other foods.
  await ZvApi.createFood({ name: 'Tea', nutrition: {} });
  // The counts tell what the archive holds, not what is new, so both rounds expect the same. The
  // lists below show that the second round added no copies.
  for (let round = 0; round < 2; round++) {
    const { counts } = await fresh.backups.importLocalBackup(new Blob([archive]));
    expect(counts).toMatchObject({ foods: 3, meals: 1, diary: 1, activity: 1, wellness: 1 });
  }
  const lists = await fresh.readLists();
  expect(lists.foods.map((food) => food.name).sort()).toEqual(['Bread', 'Eggs', 'Milk', 'Tea']);
  expect(lists.fasts).toHaveLength(401);
  expect([lists.wellness, lists.activity]).toMatchObject([[{ value: 72.5 }], [{ kcal: 300 }]]);
  const day = await ZvApi.getDiaryDate(date);
  // `toMatchObject` wants arrays of equal length, so this also shows that the milk logged after
  // the backup isn't in the archive.
  expect(day).toMatchObject({ completed_meals: [0], items: [{ uuid: 'glass of milk' }] });
  const { imgUrl = '' } = lists.foods.find((food) => food.name === 'Milk')!;
  const brought = readFileSync(fresh.device.phone.file(imgUrl.replace('file://', '')));
  expect(brought.equals(photo)).toBe(true);
  expect(day.items[0]).toMatchObject({ alt_units: [{ abbr: 'glass', grams: 200 }], imgUrl });
  const [{ items } = { items: [] }] = lists.meals;
  // Foods may have other ids here than on the old phone, so the meal's items are followed to their
  // names. Ids copied unchanged could lead to the tea.
  const foodOf = new Map(lists.foods.map((food) => [food.id, food.name]));
  expect(items.map(({ id }) => foodOf.get(id!))).toEqual(['Bread', 'Eggs']);
  expect([fresh.getSetting('energyUnit'), fresh.getSetting('appearance')]).toEqual(['kJ', null]);
});

test('a backup’s server ids are ignored on the phone of another account', async () => {
  const { db, backups, readLists, device } = await alone();
  const account = (u: number) =>
    db.setMeta('account', JSON.stringify({ s: 'home', u, local: true }));
  await account(1);
  // Both times are the same noon, so a row's day alone decides which one is newer.
  const named = (server_id: number, name: string, day = '2026-03-05') => {
    const at = `${day} 12:00:00`;
    return { server_id, name, created_at: at, updated_at: at };
  };
  await db.dbRestoreRows('foods', [named(2, 'Milk'), named(1, 'Bread')]);
  const before = await readLists();
  const name = await backups.makeLocalBackup();
  await backups.restoreLocalBackup(name, () => {});
  expect(await readLists()).toEqual(before);

  const archive = new Blob([readFileSync(`${pathsOf(device)}/${name}`)]);
  const other = await alone();
  await other.db.setMeta('account', JSON.stringify({ s: 'home', u: 2, local: true }));
  // The tea has the server id that the milk has in the archive. If that id counted across
  // accounts, the two would be taken for one food.
  await other.db.dbRestoreRows('foods', [named(2, 'Tea', '2026-03-06')]);
  await other.backups.importLocalBackup(archive);
  const numbers = (await other.ZvApi.getFoods()).map((food) => [food.name, food.server_id]);
  // Milk and bread arrive as foods that no server knows yet, and the tea keeps its number.
  expect(Object.fromEntries(numbers)).toEqual({ Tea: 2, Milk: null, Bread: null });
});

test('incomplete, damaged and unknown backups are refused', async () => {
  const phone = await lived();
  const { backups, device } = phone;
  const name = await backups.makeLocalBackup();
  const home = pathsOf(device);
  const whole = readFileSync(`${home}/${name}`);

  const { sqlite, filesystem } = device.phone;
  const fail = (message: string) => () => {
    throw new Error(message);
  };
  vi.spyOn(filesystem.methods, 'appendFile').mockImplementationOnce(fail('No space left'));
  await expect(backups.makeLocalBackup()).rejects.toThrow('No space left');
  // Taken before the spy replaces it, because the replacement passes all other statements on to
  // the real method.
  const { query } = sqlite.methods;
  vi.spyOn(sqlite.methods, 'query').mockImplementation((asked) =>
    /FROM workouts/.test(asked.statement) ? fail('disk I/O error')() : query(asked),
  );
  await expect(backups.makeLocalBackup()).rejects.toThrow('disk I/O error');
  // Reads the folder itself, so even an unfinished file left by either failure would show.
  expect(readdirSync(home)).toEqual([name]);

  // An unfinished backup stays in the folder, but the list must still contain only the whole one.
  writeFileSync(`${home}/zelvora-backup-auto-2026-01-01T00-00-00.zip.part`, whole.subarray(0, 99));
  expect(await backups.listLocalBackups()).toHaveLength(1);
  await expect(
    backups.importLocalBackup(new Blob([whole.subarray(0, whole.length / 2)])),
  ).rejects.toThrow('part of it is missing');
  const damaged = Buffer.from(whole);
  // Flips one bit 50 bytes after the start of the file's name, which is 40 past its end. The
  // archive keeps its length and its names, so the damage must be noticed in another way.
  damaged[damaged.indexOf('foods.json') + 50]! ^= 1;
  await expect(backups.importLocalBackup(new Blob([damaged]))).rejects.toThrow('damaged');
  const { writeArchive } = await import('@/domain/archive');
  const { readable, writable } = new TransformStream<Uint8Array, Uint8Array>();
  // Reading starts before anything is written, because a writer may wait for a reader. The promise
  // is awaited only after `finish`, since the blob needs the whole stream.
  const later = new Response(readable).blob();
  const archive = writeArchive(writable);
  await archive.add('manifest.json', '{"version":2}');
  await archive.finish();
  await expect(backups.importLocalBackup(await later)).rejects.toThrow(
    'Unsupported backup version 2',
  );
});

test('an automatic backup replaces the oldest one, and a failed one replaces none', async () => {
  const { backups, device, getSetting, settings } = await alone();
  const { checkLocalBackupDue } = await import('./schedule');
  const auto = (day: number) => `zelvora-backup-auto-2026-01-0${day}T03-00-00.zip`;
  // Older than the automatic ones but made by hand, so it must neither count towards the three
  // that are kept nor be removed.
  const byHand = 'zelvora-backup-2025-01-01T03-00-00.zip';
  // `writeFileSync` creates no folders, so the one for backups must exist before the loop.
  await backups.listLocalBackups();
  for (const name of [byHand, ...[1, 2, 3].map(auto)])
    writeFileSync(`${pathsOf(device)}/${name}`, 'kept');
  settings.localBackupSchedule.set('daily');
  settings.localBackupRetention.set(3);

  vi.spyOn(console, 'warn').mockReturnValue();
  // Only the first renaming fails. Later calls reach the real method, so the next check can
  // succeed.
  const full = vi.spyOn(device.phone.filesystem.methods, 'rename').mockImplementationOnce(() => {
    throw new Error('No space left');
  });
  await checkLocalBackupDue();
  // The person gets advice in place of the raw error. The last run stays null, so the backup is
  // still due at the next check.
  expect([getSetting('localBackupLastError'), getSetting('localBackupLastRun')]).toEqual([
    'This device is full. Free some space, then try again.',
    null,
  ]);
  expect(await backups.listLocalBackups()).toHaveLength(4);

  await checkLocalBackupDue();
  // A backup has just been made, so this check must make none. The two renamings counted below are
  // the failed one and the successful one.
  await checkLocalBackupDue();
  expect(full).toHaveBeenCalledTimes(2);
  const names = (await backups.listLocalBackups()).map(({ filename }) => filename);
  expect(names).toHaveLength(4);
  // The fourth name is that of the new backup. With it there are three automatic ones again, and
  // the one of January 1 is gone.
  expect(names).toEqual(expect.arrayContaining([byHand, auto(3), auto(2)]));
  expect(getSetting('localBackupLastError')).toBe('');
});
