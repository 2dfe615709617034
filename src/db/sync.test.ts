/*
 * Tests how the phone's database keeps its own changes apart from what a server sends. No server
 * takes part: the tests play its role by passing made-up pulls and answers to the database
 * functions, in the order that a bad moment would produce. Most of them start a phone, change
 * something, take the pending rows as a push would, and then check what remains to be sent. The
 * later ones cover a change of account, traces left in the files, a copied database and settings.
 */
import { existsSync, readFileSync } from 'node:fs';
import { expect, test } from 'vitest';
import { localId, serverId } from '@/domain/ids';
import { noChange } from '@/domain/merge-day';
import { dayToPush, foodToPush } from '@/domain/wire';
import { startPhone } from '../../dev/phone/in-process';

const DATE = '2026-03-05';
/**
 * The phone must be there before the database module is loaded, so the module is imported here and
 * not at the top of the file.
 */
const start = () => {
  startPhone();
  return import('.');
};
type Db = Awaited<ReturnType<typeof start>>;
/**
 * Takes a snapshot, as a push does. A result that a test holds on to keeps the old state, which is
 * how the tests answer a push after a newer change.
 */
const pendingRows = async (db: Db) => db.dbGetPendingChanges(await db.dbGetPendingIds());
/**
 * The cast lets a test give only the fields that matter to it.
 */
const pull = <Table extends Parameters<Db['dbUpsertFromServer']>[0]>(
  db: Db,
  table: Table,
  row: object,
) => db.dbUpsertFromServer(table, [row as never]);

test('a change that is made during a push is sent with the next one', async () => {
  const db = await start();
  const food = await db.dbCreateFood({ name: 'Oats', nutrition: {} });
  const { foods } = await pendingRows(db);
  expect(foodToPush(foods[0]!, 'phone')).toMatchObject({
    client_id: food.id,
    server_id: null,
    client_key: `phone:foods:${food.id}:${food.created_at}`,
  });
  // This change falls between the snapshot and its answer. The answer must store the server's id 7
  // but leave the row pending, because the server has only heard of Oats.
  await db.dbUpdateFood(localId(food.id), { ...food, name: 'Rye' });
  const answered = foods.map((row) => ({ ...row, server_id: serverId(7) }));
  await db.dbMarkSynced('foods', answered);
  const again = await pendingRows(db);
  expect(again.foods).toMatchObject([{ name: 'Rye', server_id: 7 }]);
  // The key is needed only while the server's id is unknown, as in the first push above.
  expect(foodToPush(again.foods[0]!, 'phone')).not.toHaveProperty('client_key');

  await db.dbDeleteFood(localId(food.id));
  await db.dbMarkSynced('foods', (await pendingRows(db)).foods);
  expect(await db.dbGetFood(localId(food.id))).toBeNull();
});

test('a record that a pull brings before its push is answered is there once', async () => {
  const db = await start();
  await db.dbStartFast(12, '2026-03-05T18:00:00Z');
  const { fasts } = await pendingRows(db);
  await pull(db, 'fasts', { id: 5, start_at: '2026-03-05T18:00:00Z', goal_hours: 12 });
  await db.dbMarkSynced(
    'fasts',
    fasts.map((row) => ({ ...row, server_id: serverId(5) })),
  );
  // A match on a list also compares its length, so a second copy of the fast would fail here. The
  // one that stays has the id from the phone.
  expect(await db.dbGetFasts()).toMatchObject([{ id: fasts[0]!.id, server_id: 5 }]);
});

test('only measurements and notes that have changed here are sent', async () => {
  const db = await start();
  const pulled = {
    id: serverId(3),
    date: DATE,
    body_stats: { weight: 80, waist: 90 },
    notes: 'hi',
  };
  await db.dbUpsertDiaryFromServer([pulled]);
  expect((await pendingRows(db)).diary).toEqual([]);

  const save = async (body_stats: Record<string, number>) =>
    (await db.dbSaveDiaryDate(DATE, { notes: 'hi', body_stats })).unsent.at;
  // Returns the last part of what would be sent for the day. It needs a pending day, because it
  // takes the first pending row without checking that there is one.
  const push = async (keepsNotes = true) => {
    const { diary, tombstones } = await pendingRows(db);
    const deleted = tombstones[DATE] ?? noChange().deleted_uuids;
    return dayToPush(diary[0]!, deleted, keepsNotes).at(-1)!;
  };
  await save({ weight: 79 });
  // Compared with the pulled values 80 and 90, the weight has changed and the waist is gone. A
  // removed value is sent as null, since leaving it out would mean that it is unchanged.
  expect(await push()).toMatchObject({ server_id: 3, body_stats: { weight: 79, waist: null } });
  expect((await push()).notes).toBeUndefined();
  expect(await push(false)).toMatchObject({ notes: 'hi' });

  const { diary } = await pendingRows(db);
  const at = await save({ weight: 79, fat: 20 });
  await db.dbMarkSynced('diary', diary);
  // The answer belongs to the snapshot with weight 79 and no waist, so only the fat that was saved
  // after it remains.
  expect((await push()).body_stats).toEqual({ fat: 20 });
  await db.dbBodyStatsHeard(DATE, { fat: 20 }, at);
  expect((await push()).body_stats).toEqual({});

  // This answer arrives after newer ones.
  await db.dbMarkSynced('diary', (await pendingRows(db)).diary);
  await db.dbUpsertDiaryFromServer([{ date: DATE, body_stats: { fat: 19 } }]);
  await db.dbBodyStatsHeard(DATE, { fat: 20 }, at);
  // The mark gives the day something to send again, so that `push` finds a row.
  await db.dbSetDiaryCompletion(DATE, true);
  expect(await push(false)).toMatchObject({ body_stats: {} });
  expect((await push(false)).notes).toBeUndefined();
});

test('a weight keeps its own time, whatever else changes on its day', async () => {
  const db = await start();
  const { unsent } = await db.dbSaveDiaryDate(DATE, { body_stats: { weight: 80 } });
  await db.dbSaveDiaryDate(DATE, { body_stats: { weight: 80, waist: 90 } });
  const last = await db.dbSaveDiaryDate(DATE, {
    body_stats: { weight: 80, waist: 90 },
    notes: 'x',
  });
  // The weight is left out although it wasn't sent yet, because it comes from an earlier save with
  // a time of its own.
  expect(last.unsent.body_stats).toEqual({ waist: 90 });
  const { diary } = await pendingRows(db);
  const sent = dayToPush(diary[0]!, noChange().deleted_uuids, true);
  // One day becomes two parts, because a part has only one time. The weight goes first, with the
  // time of the first save.
  expect(sent.map(({ body_stats }) => body_stats)).toEqual([{ weight: 80 }, { waist: 90 }]);
  expect(sent[0]).toMatchObject({ updated_at: unsent.at });
});

test('a deletion is sent even if a pull reports an earlier one, because the record may exist again', async () => {
  const db = await start();
  const there = { id: serverId(7), name: 'Oats' };
  await pull(db, 'foods', there);
  const [food] = await db.dbGetFoods();
  await db.dbDeleteFood(localId(food!.id));
  await pull(db, 'foods', { ...there, deleted_at: '2026-01-01T00:00:00+00:00' });
  expect((await pendingRows(db)).foods).toMatchObject([{ server_id: 7 }]);
});

test('a weight from a backup is as old as the backup, so a later one on a server wins', async () => {
  const db = await start();
  const updated_at = '2026-03-05T12:00:00.000+00:00';
  const day = { date: DATE, body_stats: { weight: 80 }, updated_at };
  // This phone has no account, so `dbAddToDays` counts it as alone and dates the day 12:00, as in
  // the backup. With an account in use it would take the current time.
  await db.dbAddToDays(await db.dbMissingOfDays([day]));
  const { diary } = await pendingRows(db);
  const pushed = dayToPush(diary[0]!, noChange().deleted_uuids, true);
  expect(pushed).toMatchObject([{ body_stats: { weight: 80 }, updated_at }]);
});

test('a pull doesn’t overwrite unsent changes, and reports them', async () => {
  const db = await start();
  const current = { updated_at: '2030-01-01T00:00:00+00:00' };
  const food = {
    id: serverId(7),
    name: 'Oats',
    usage_count: 5,
    last_used_at: '2026-01-01',
    ...current,
  };
  await pull(db, 'foods', food);
  await pull(db, 'foods', {
    ...food,
    name: 'Oat flakes',
    usage_count: 2,
    last_used_at: '2026-02-01',
  });
  const [taken] = await db.dbGetFoods();
  // The second pull has the same `updated_at` and is still taken. The name is the new one, but the
  // count stays at the higher 5 instead of 2, and the later date of use wins.
  expect(taken).toMatchObject({ name: 'Oat flakes', usage_count: 5, last_used_at: '2026-02-01' });

  await db.dbUpdateFood(localId(taken!.id), { ...taken!, name: 'Mine' });
  // The column `name` is NOT NULL, so this record can't be stored. It is reported without stopping
  // the rest of the pull.
  const nameless = { id: 8, name: null };
  expect(await db.dbUpsertFromServer('foods', [food, nameless as never])).toEqual({
    unsent: [food],
    unfit: [nameless],
  });
  expect(await db.dbGetFoods()).toMatchObject([{ name: 'Mine' }]);
  // Unlike a changed record, a deletion from the server wins over the unsent name.
  await pull(db, 'foods', { ...food, deleted_at: '2030-01-02' });
  expect(await db.dbGetFoods()).toEqual([]);

  const day = { id: serverId(1), date: DATE, notes: 'theirs', ...current };
  await db.dbUpsertDiaryFromServer([day]);
  await db.dbSaveDiaryDate(DATE, { notes: 'mine' });
  expect((await db.dbUpsertDiaryFromServer([day])).unsent).toEqual([day]);
  await db.dbMarkSynced('diary', (await pendingRows(db)).diary);
  // The queued mark is a row of its own in `diary_completion_ops`. It holds back the pull even
  // after the day itself counts as synced, until the mark is deleted below.
  await db.dbSetDiaryCompletion(DATE, true, { queued: true });
  await db.dbMarkSynced('diary', (await pendingRows(db)).diary);
  expect((await db.dbUpsertDiaryFromServer([day])).unsent).toEqual([day]);
  const [mark] = await db.dbGetCompletionOps();
  await db.dbDeleteCompletionOp(mark!.id);
  await db.dbUpsertDiaryFromServer([day]);
  expect(await db.dbGetDiaryDate(DATE)).toMatchObject({ notes: 'theirs', completed_at: null });

  // The last argument says whether the pull still applies. If it returns false, nothing is written
  // or reported.
  expect(await db.dbUpsertFromServer('foods', [food], () => false)).toEqual({
    unsent: [],
    unfit: [],
  });
  expect(await db.dbGetFoods()).toEqual([]);
});

test('a pull without categories doesn’t empty those of a meal', async () => {
  const db = await start();
  const meal = { id: 7, name: 'Stew', items: [{ id: 55, name: 'Beef' }] };
  await pull(db, 'meals', { ...meal, categories: ['Dinner'] });
  await pull(db, 'meals', meal);
  expect(await db.dbGetMeals()).toMatchObject([
    { categories: ['Dinner'], items: [{ food_server_id: 55 }] },
  ]);
});

test('if only a food’s first category is known, changes send only that one', async () => {
  const db = await start();
  await pull(db, 'foods', { id: 7, name: 'Oats', category: 'Grain' });
  const pushed = async (change: object) => {
    const [food] = await db.dbGetFoods();
    await db.dbUpdateFood(localId(food!.id), { ...food!, ...change });
    return foodToPush((await pendingRows(db)).foods[0]!, 'phone');
  };
  // The phone knows just one category here. Sending a list made of it could remove others that the
  // server has.
  expect(await pushed({ name: 'Rye' })).not.toHaveProperty('categories');
  const both = { categories: ['Grain', 'Breakfast'] };
  expect(await pushed(both)).toMatchObject({ category: 'Grain', ...both });
});

test('entries that another device has deleted disappear, and nothing is sent for it', async () => {
  const db = await start();
  const items = ['a', 'b'].map((uuid) => ({ uuid, meal: 0, name: uuid, nutrition: {} }));
  await db.dbUpsertDiaryFromServer([{ id: serverId(1), date: DATE, items }]);
  await db.dbApplyServerTombstones([{ date: DATE, kind: 'item', uuid: 'a' }]);
  expect((await db.dbGetDiaryDate(DATE))!.items).toMatchObject([{ uuid: 'b' }]);
  expect(await db.dbCountUnsynced()).toBe(0);
});

test('a phone’s copy is given to another account as a whole', async () => {
  const db = await start();
  const install = await db.dbInstallId();
  await db.setMeta('last_sync_at', 'yesterday');
  await pull(db, 'foods', { id: 7, name: 'Oats' });
  const rye = await db.dbCreateFood({ name: 'Rye', nutrition: {} });
  await db.dbSaveDiaryDate(DATE, {
    notes: 'slept well',
    completed_at: '2026-03-05T20:00:00.000Z',
    completed_meals: [2],
  });
  await db.dbMarkSynced('diary', (await pendingRows(db)).diary);

  await db.dbKeepForNewServer('"new"');
  expect(await db.getMeta('last_sync_at')).toBeNull();
  const { foods, diary } = await pendingRows(db);
  expect(foods).toMatchObject([{ name: 'Oats', server_id: null }, { name: 'Rye' }]);
  const [day] = dayToPush(diary[0]!, noChange().deleted_uuids, true);
  expect(day).toMatchObject({ server_id: null, notes: 'slept well' });
  expect(await db.dbGetCompletionOps()).toMatchObject([{ slot: 2 }, { slot: null }]);
  // Two foods, one day and two marks make five.
  expect(await db.dbCountUnsynced()).toBe(5);

  await db.dbClearUserData('"other"');
  expect(await db.dbCountUnsynced()).toBe(0);
  expect(await db.dbGetAllDiary()).toEqual([]);
  expect(await db.getMeta('account')).toBe('"other"');
  expect(await db.getMeta('install_id')).toBe(install);
  // Clearing the data doesn't restart the numbering, so an id of the last account is not given out
  // again.
  expect((await db.dbCreateFood({ name: 'New', nutrition: {} })).id).toBeGreaterThan(rye.id);
});

test('the files of a phone that changes hands contain nothing of its last person', async () => {
  const { phone } = startPhone();
  const db = await import('.');
  const write = (notes: string) => db.dbSaveDiaryDate(DATE, { notes });
  // This makes 24,000 characters, far more than one usual page of SQLite. Emptying the note then
  // frees pages whose old text could remain in the file.
  await write('a word that was deleted '.repeat(1000));
  await write('');
  await write('a word that stood there '.repeat(1000));
  await db.dbCreateFood({ name: 'Ada’s soup', nutrition: {} });
  await db.dbClearUserData();
  const file = phone.sqlite.file('zelvora_local');
  // The write-ahead log can hold older copies of pages, so it is searched as well.
  const left = [file, `${file}-wal`].filter(existsSync).map((name) => readFileSync(name, 'utf8'));
  expect(new Set(left.join().match(/a word that \w+|Ada’s soup/g))).toEqual(new Set());
});

test('a phone that left its server keeps marks of complete days for that account', async () => {
  const db = await start();
  await db.setMeta('account', '{"local":true}');
  await db.dbSetDiaryCompletion(DATE, true);
  expect(await db.dbGetCompletionOps()).toEqual([]);
  // With `u` the phone has an account to which it may return, so marks are queued from here on.
  await db.setMeta('account', '{"local":true,"u":7}');
  await db.dbSetDiaryCompletion(DATE, false);
  await db.dbSetMealCompletion(DATE, 2, true);
  expect(await db.dbGetCompletionOps()).toMatchObject([
    { slot: null, completed: 0 },
    { slot: 2, completed: 1 },
  ]);

  await db.dbWipeLocalData();
  expect(await db.dbGetCompletionOps()).toEqual([]);
  expect(await db.getMeta('account')).toBe('{"local":true,"u":7}');
});

test('a database that was copied to another phone gets a new id and keeps its records', async () => {
  const { restart } = startPhone();
  const first = await (await import('.')).dbInstallId();
  restart();
  const db = await import('.');
  expect(await db.dbInstallId()).toBe(first);
  // Imitates a copied database, whose stored id belongs to a different phone.
  await db.setMeta('install_id', 'moved here');
  restart();
  const { dbInstallId } = await import('.');
  const { ownInstallIds } = await import('./install');
  const { read } = await import('./connection');
  const second = await dbInstallId();
  expect(await read(ownInstallIds)).toEqual(new Set([second, 'moved here']));
});

test('settings that were changed here count until the server has them', async () => {
  const db = await start();
  const stamp = await db.dbUpsertSetting('theme', 'dark');
  await db.dbUpsertSetting('theme', 'light');
  // The time is that of 'dark', which 'light' has replaced since, so no row matches and the
  // setting stays pending.
  await db.dbMarkSettingsSynced([{ key: 'theme', updated_at: stamp }]);
  await db.dbMirrorSettings({ theme: 'server', energyUnit: 'kJ' });
  const theirs = (key: string, more = {}) => ({
    key,
    value: 'plain text',
    updated_at: 'now',
    ...more,
  });
  await db.dbUpsertSettingFromServer([theirs('theme'), theirs('energyUnit')]);
  expect(await db.dbGetPendingSettings()).toMatchObject([{ key: 'theme', value: '"light"' }]);
  expect(await db.dbGetSettingUpdatedAt('energyUnit')).toBe('now');
  // A deletion from the server applies even to a setting that still waits to be sent.
  await db.dbUpsertSettingFromServer([theirs('theme', { deleted_at: 'now' })]);
  expect(await db.dbGetPendingSettings()).toEqual([]);
});
