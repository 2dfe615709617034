/*
 * Moves the data of a phone without an account to a running server and checks what both sides hold
 * afterwards. Each test begins with `start`, which sets up a server, a phone in the same process
 * and the app's modules on that phone. `laptop` is a second client of the same account, so the
 * tests use it to see and change what the server has. A test fills the phone, gets a destination
 * from `connect` and hands it to the upload or the move; a later `fullSync` shows whether the two
 * sides agree. `faults` makes the server refuse things and records the requests it gets.
 */
import { expect, onTestFinished, test, vi } from 'vitest';
import { startPhone } from '../../../dev/phone/in-process';
import { openWindowOn } from '../../../dev/phone/window';
import { serve } from '../../../tests/support/serve';

const DATE = '2026-03-05';
const PASSWORD = 'Correct horse 1';

/** Starts a server with an account, and its person's laptop. */
async function startServer() {
  const server = await serve();
  await server.anybody.post('/auth/register', { username: 'Ada', password: PASSWORD });
  return { ...server, laptop: await server.signUp('Ada') };
}

/** Starts a phone that somebody with an account has used without it. */
async function start() {
  for (const level of ['log', 'warn', 'error'] as const) vi.spyOn(console, level).mockReturnValue();
  const { laptop, ...server } = await startServer();
  const { url } = server.anybody;
  const device = startPhone();
  openWindowOn(device.phone);
  for (const [key, value] of [
    ['zv:nativeMode', 'local'],
    ['hv:userId', '1'],
  ] as const)
    localStorage.setItem(key, value);

  // These are imported only now, when the phone, its window and the stored values exist, so that
  // anything they read while loading comes from this phone.
  const { settings } = await import('@/app/settings');
  const { signInAt } = await import('@/data/account/connect');
  const handOver = await import('./hand-over');
  const db = await import('@/db');
  const sync = await import('@/data/sync');
  onTestFinished(async () => {
    // The order matters: the faults go first, then the sync stops, and only then the server, so
    // that no sync is left talking to a server that is gone.
    server.faults.clear();
    await sync.stopSync();
    await server.stop();
  });
  const { setLocalOwner } = await import('@/data/account');
  await setLocalOwner();
  // Opens a new session at each call but moves no data. Calling it again is how a test makes a
  // second attempt.
  const connect = async (to = url) => ({
    url: to,
    session: await signInAt(to, 'Ada', PASSWORD),
  });
  return { ...handOver, ...sync, db, settings, laptop, faults: server.faults, connect };
}

test('a phone’s data goes to its new server, and refused records stay and are sent later', async () => {
  const { db, laptop, settings, faults, connect, ...phone } = await start();
  await laptop.put('/settings', { key: 'gotifyToken', value: 'of the laptop' });
  settings.gotifyToken.set('secret');
  settings.appearance.set('dark');
  settings.energyUnit.set('kJ');
  await db.dbCreateFood({ name: 'Oats', nutrition: {} });
  await db.dbSaveDiaryDate(DATE, {
    notes: 'slept well',
    completed_at: `${DATE}T20:00:00.000Z`,
    completed_meals: [2],
  });
  for (let run = 0; run < 450; run++)
    await db.dbCreateActivity({ date: DATE, name: 'Run', kcal: 300 });
  // Three settings were changed but two count, since `appearance` is left out. The total is 1 + 1
  // + 2 + 450 = 454.
  expect(await phone.countLocalData()).toMatchObject({
    foods: 1,
    diary: 1,
    settings: 2,
    activity: 450,
    total: 454,
  });

  const heal = faults.refuseTable('activity', 'The gym is closed.');
  const told: unknown[] = [];
  const report = await phone.uploadLocalToServer(await connect(), (...how) => told.push(how));
  // The success of a kind is what waited before the push less what still waits after it. For
  // activities that is 450 - 450 = 0, and the 450 left over become one error with the server's own
  // message.
  expect(report).toMatchObject({
    success: { foods: 1, diary: 1, settings: 2, activity: 0 },
    errors: [{ stage: 'activity', name: '450 rows', message: 'The gym is closed.' }],
  });
  expect(report.total - report.totalSuccess).toBe(450);
  // Progress counts the rows that were handled, not those accepted, so it reaches the end although
  // the server refused them all.
  expect(told).toContainEqual(['activity_log', 450, 450]);
  expect(await laptop.get(`/diary/${DATE}`)).toMatchObject({
    notes: 'slept well',
    completed_at: expect.any(String),
    completed_meals: [2],
  });
  // The laptop had stored another token, but the phone's was chosen by its person and replaces it.
  const { gotifyToken, energyUnit } = await laptop.get('/settings');
  expect([gotifyToken, energyUnit]).toEqual(['secret', 'kJ']);

  heal();
  expect(await phone.fullSync(false, true)).toEqual({ ok: true });
  // The refused rows were still waiting on the phone, so an ordinary sync sends them. Exactly 450
  // on both sides means that none was lost or doubled.
  expect(await laptop.get(`/activity/${DATE}`)).toHaveLength(450);
  expect(await db.dbGetActivity(DATE)).toHaveLength(450);
  const { getSetting } = await import('@/app/settings');
  expect([getSetting('appearance'), getSetting('gotifyToken')]).toEqual(['dark', 'secret']);
});

test('if the app is killed during the move to a server, it starts again', async () => {
  const { db, laptop, settings, connect, ...phone } = await start();
  const { claimForServer, followSettings } = await import('@/data/account');
  await (await import('@/app/settings')).startSettings();
  followSettings();
  settings.energyUnit.set('kJ');
  await db.dbCreateFood({ name: 'Oats', nutrition: {} });
  const { url, session } = await connect();
  // This is only the middle step of `moveToServer`. The database now belongs to the account, but
  // `useServer` hasn't run, as if the app had been killed in between.
  await claimForServer(url, session.user!.id, { created: session.user!.created_at });

  settings.waterUnit.set('oz');
  await db.dbCreateFood({ name: 'Soup', nutrition: {} });
  const report = await phone.uploadLocalToServer(await connect());
  // One food is from before the interruption and one from after it. The second attempt has to send
  // both, not just what is new since the claim.
  expect(report).toMatchObject({ success: { foods: 2 }, errors: [] });
  expect(await laptop.get('/foods')).toHaveLength(2);
  expect(await laptop.get('/settings')).toMatchObject({ energyUnit: 'kJ', waterUnit: 'oz' });
});

test('taking the server’s data replaces the phone’s, except for how the app looks', async () => {
  const { db, laptop, settings, connect, ...phone } = await start();
  await laptop.post('/foods', { name: 'Bread' });
  await laptop.put('/settings', { key: 'energyUnit', value: 'kcal' });
  settings.appearance.set('dark');
  settings.energyUnit.set('kJ');
  await db.dbCreateFood({ name: 'Oats', nutrition: {} });
  const destination = await connect();
  await phone.moveToServer(destination, { clear: true });
  const { ensureLocalAccount } = await import('@/data/account');
  // `moveToServer` leaves this step to its caller. `uploadLocalToServer` does it by itself, so the
  // other tests don't need it.
  await ensureLocalAccount(destination.session.user!);
  expect(await phone.fullSync()).toEqual({ ok: true });
  expect((await db.dbGetFoods()).map(({ name }) => name)).toEqual(['Bread']);
  // The phone's own food was deleted and must not have reached the server on the way.
  expect(await laptop.get('/foods')).toHaveLength(1);
  const { getSetting } = await import('@/app/settings');
  expect([getSetting('appearance'), getSetting('energyUnit')]).toEqual(['dark', 'kcal']);
});

test('if the phone’s copy can’t be given to the account, the phone stays as it was', async () => {
  const { db, connect, ...phone } = await start();
  await db.dbCreateFood({ name: 'Oats', nutrition: {} });
  const destination = await connect();
  const { transaction } = await import('@/db/connection');
  // Without this table the claim fails, after the new token has already been stored.
  await transaction((sql) => sql.execute('ALTER TABLE workouts RENAME TO lost'));
  await expect(phone.uploadLocalToServer(destination)).rejects.toThrow('workouts');
  const { getAuthToken, getWay } = await import('@/app/runtime');
  const { readOwner } = await import('@/app/session');
  // The token is null again because `moveToServer` puts back the earlier one when the claim
  // throws. It never gets to `useServer`, so the phone doesn't take itself for connected.
  expect([getWay(), getAuthToken(), await readOwner()]).toEqual([
    'phone alone',
    null,
    { local: true },
  ]);
  expect(await db.dbGetFoods()).toHaveLength(1);

  const { url, session } = destination;
  const headers = { Authorization: `Bearer ${session.token}` };
  const whoAmI = async () => (await fetch(`${url}/api/auth/me`, { headers })).status;
  // A failed move leaves the new session open, so that the person can try again with it.
  expect(await whoAmI()).toBe(200);
  phone.giveUpMove(destination);
  // `giveUpMove` doesn't wait for the session to close, so the check is repeated until the server
  // rejects the token. It closes the session only because the phone isn't using that token.
  await vi.waitFor(async () => expect(await whoAmI()).toBe(401));
});

test('after leaving a server and coming back, everything is there once', async () => {
  const { db, laptop, settings, connect, faults, ...phone } = await start();
  const { getSetting, setSetting } = await import('@/app/settings');
  await laptop.put('/auth/profile', { gender: 'female' });
  const told = { localUserName: 'Ada L', dob: '1997-03-05', gender: 'male' };
  for (const [key, value] of Object.entries(told)) setSetting(key, value);
  await phone.uploadLocalToServer(await connect());
  // Only fields that are empty in the account are filled from the phone. The name and birthday
  // come from there, but the gender that the account already had stays.
  const ada = { full_name: 'Ada L', birthday: '1997-03-05', gender: 'female' };
  expect((await laptop.get('/auth/me')).user).toMatchObject(ada);
  await db.dbCreateFood({ name: 'Oats', nutrition: {} });
  expect(await phone.fullSync(false, true)).toEqual({ ok: true });
  // This goal and the diary entry below are changed after the last sync, so they exist only on the
  // phone when it leaves.
  settings.waterGoalMl.set(2200);
  const coffee = { uuid: 'coffee', meal: 0, name: 'Coffee', nutrition: {} };
  await db.dbSaveDiaryDate(DATE, { items: [coffee] });

  const { leaveServer } = await import('@/data/account/leave');
  const heard = faults.requests.length;
  await leaveServer();
  // Leaving sends nothing, not even the waiting changes. They have to survive on the phone until
  // the next upload.
  expect(faults.requests.slice(heard)).toEqual([]);
  expect((await db.dbGetDiaryDate(DATE))?.items).toMatchObject([{ name: 'Coffee' }]);
  localStorage.setItem('hv:userId', '1');
  expect(getSetting('waterGoalMl')).toBe(2200);
  expect(['localUserName', 'gender'].map((key) => getSetting(key))).toEqual(['Ada L', 'female']);

  expect(await phone.uploadLocalToServer(await connect())).toMatchObject({ errors: [] });
  expect((await laptop.get(`/diary/${DATE}`)).items).toMatchObject([{ name: 'Coffee' }]);
  // The food was sent before the phone left and is uploaded again on return. The server must
  // recognise it instead of adding a second one.
  expect(await laptop.get('/foods')).toHaveLength(1);
});

test('an old backup on a new phone replaces nothing newer on the server to which it returns', async () => {
  const { db, laptop, settings, connect, ...phone } = await start();
  await phone.uploadLocalToServer(await connect());
  await db.dbSaveDiaryDate(DATE, { notes: 'old', body_stats: { weight: 80 } });
  settings.waterGoalMl.set(1800);
  expect(await phone.fullSync(false, true)).toEqual({ ok: true });
  const { exportLocalBackup } = await import('./backup/write');
  const { readable, writable } = new TransformStream<Uint8Array, Uint8Array>();
  // Reading has to begin before the export writes. A `TransformStream` holds its writer back while
  // nobody reads, so awaiting the export first would never end.
  const backup = new Response(readable).blob();
  await exportLocalBackup(writable);
  const newer = { notes: 'new', body_stats: { weight: 79 } };
  await laptop.put(`/diary/${DATE}`, newer);
  await laptop.put('/settings', { key: 'waterGoalMl', value: 2000 });

  const { leaveServer } = await import('@/data/account/leave');
  await leaveServer();
  localStorage.setItem('hv:userId', '1');
  // Emptying the database makes this phone a new one, which then knows only what the backup holds.
  await db.dbClearUserData(JSON.stringify({ local: true }));
  const { importLocalBackup } = await import('./backup');
  await importLocalBackup(await backup);
  expect(await db.dbGetDiaryDate(DATE)).toMatchObject({ notes: 'old' });
  expect(await phone.uploadLocalToServer(await connect())).toMatchObject({ errors: [] });
  // The laptop's changes were made after the backup, so they win although the backup arrives at
  // the server later.
  expect(await laptop.get(`/diary/${DATE}`)).toMatchObject(newer);
  expect(await laptop.get('/settings')).toMatchObject({ waterGoalMl: 2000 });
});

test('joining a phone with a used account loses data on neither side', async () => {
  const { db, laptop, settings, connect, ...phone } = await start();
  const fast = (hour: number) => `2026-03-05T0${hour}:00:00.000Z`;
  const theirs = {
    mealNames: ['Breakfast', 'Lunch', 'Dinner', 'Snacks', 'Tea', 'Night shift'],
    foodCategories: ['Soups'],
    customUnits: [{ abbr: 'cup', full: 'Cup' }],
    goals: { proteins: { min: 100 }, fat: { max: 60 }, calories: { max: 1900 } },
    energyUnit: 'kJ',
    waterGoalMl: 2500,
    weightUnit: 'st',
  };
  await laptop.put('/settings/bulk', { settings: theirs });
  await laptop.put(`/diary/${DATE}`, { notes: 'ran far' });
  await laptop.post('/sync/push', { fasts: [{ client_id: 1, start_at: fast(8), goal_hours: 14 }] });
  settings.mealNames.set(['Frühstück', 'Mittag', 'Abend']);
  settings.foodCategories.set(['Fish']);
  settings.customUnits.set([{ abbr: 'bowl', full: 'Bowl' }]);
  settings.goals.set({ fat: { max: 70 } });
  settings.energyUnit.set('kcal');
  settings.waterGoalMl.set(1800);
  const guesses = { weightUnit: 'kg', 'goals.calories': { max: 2243 } };
  // Guessed values are stored apart from chosen ones. They may fill a gap but must not beat what
  // the account has.
  (await import('@/app/settings')).guessSettings(guesses);
  await db.dbSaveDiaryDate(DATE, { notes: 'slept well' });
  await db.dbStartFast(16, fast(6));

  expect(await phone.uploadLocalToServer(await connect())).toMatchObject({ errors: [] });
  const joined = {
    mealNames: ['Frühstück', 'Mittag', 'Abend', 'Snacks', 'Tea', 'Night shift'],
    foodCategories: ['Fish', 'Soups'],
    customUnits: [{ abbr: 'bowl' }, { abbr: 'cup' }],
    goals: { proteins: { min: 100 }, fat: { max: 70 }, calories: { max: 1900 } },
    // This is the default, so the person hasn't chosen it.
    energyUnit: 'kJ',
    waterGoalMl: 1800,
    // The phone has only guessed another one.
    weightUnit: 'st',
  };
  expect(await laptop.get('/settings')).toMatchObject(joined);
  // Both sides had a fast running, with goals of 14 and 16 hours. One is left, the phone's, which
  // began two hours earlier and is still open.
  expect(await laptop.get('/fasts')).toMatchObject([{ start_at: fast(6), end_at: null }]);
  expect(await phone.fullSync(false, true)).toEqual({ ok: true });
  const { getAllSettings } = await import('@/app/settings');
  expect(getAllSettings()).toMatchObject(joined);
  // Two different notes for one day are joined line by line, so neither text is lost.
  expect(await db.dbGetDiaryDate(DATE)).toMatchObject({ notes: 'ran far\nslept well' });
  expect(await db.dbGetFasts()).toMatchObject([{ start_at: fast(6), goal_hours: 16 }]);
});

test('a meal without a name in the account gets one, so that its entries still show', async () => {
  const { laptop, settings, connect, ...phone } = await start();
  // Meals are counted from 0, so this entry belongs to a fourth meal, while the phone names just
  // three.
  const snack = { uuid: 'nuts', meal: 3, name: 'Nuts', nutrition: {} };
  await laptop.put(`/diary/${DATE}`, { items: [snack] });
  settings.mealNames.set(['Morning', 'Noon', 'Evening']);
  await phone.uploadLocalToServer(await connect());
  // The second round shows that the added name is stable: it must neither disappear nor be added
  // again.
  for (let round = 0; round < 2; round++)
    expect(await phone.fullSync(false, true)).toEqual({ ok: true });
  expect(settings.mealNames.get()).toEqual(['Morning', 'Noon', 'Evening', 'Snacks']);
});

test('on a move between servers every picture is copied, and lost ones are named', async () => {
  const { laptop, connect, ...phone } = await start();
  const { ZvApi } = await import('@/data/api');
  // The name is part of the file's content, so the end of the test can tell which picture it got.
  const picture = (name: string) => new File([`GIF89a ${name}`], 'photo.gif');
  await phone.uploadLocalToServer(await connect());
  const mine = await ZvApi.uploadImage(picture('Soup'));
  await ZvApi.createFood({ name: 'Soup', imgUrl: mine, nutrition: {} });
  const form = new FormData();
  form.set('file', picture('Bread'));
  const { headers } = laptop;
  const sent = await fetch(`${laptop.url}/api/upload`, { method: 'POST', headers, body: form });
  const { url } = await sent.json();
  const entry = { uuid: 'bread', meal: 0, name: 'Bread', nutrition: {}, imgUrl: url };
  // Nothing was ever uploaded under this address, so no copy can be found anywhere.
  const lost = { ...entry, uuid: 'lost', imgUrl: '/uploads/1700000000000-0123456789abcdef.gif' };
  await laptop.put(`/diary/${DATE}`, { items: [entry, lost] });
  expect(await phone.fullSync(false, true)).toEqual({ ok: true });

  const { leaveServer } = await import('@/data/account/leave');
  await leaveServer();
  localStorage.setItem('hv:userId', '1');
  // The first server keeps running, because the phone may still have to load pictures from it
  // before the move.
  const other = await startServer();
  onTestFinished(other.stop);
  const report = await phone.uploadLocalToServer(await connect(other.anybody.url));
  expect(report.errors).toEqual([
    { stage: 'pictures', name: '1 picture', message: "There's no copy on this phone." },
  ]);
  const [food] = await other.laptop.get('/foods');
  const { items } = await other.laptop.get(`/diary/${DATE}`);
  const shown = [food.img_url, items[0].imgUrl];
  // The paths are read from the new server's records and fetched from that server, so an address
  // that still led to the old one would fail here.
  const there = shown.map(async (path) => (await fetch(other.anybody.url + path)).text());
  expect(await Promise.all(there)).toEqual(['GIF89a Soup', 'GIF89a Bread']);
});
