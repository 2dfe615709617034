/*
 * Plays through whole syncs of a phone, a server and a second client, `laptop`, and then compares
 * what the phone and the server hold. `startSignedIn` sets up each test. `faults` makes requests
 * fail, wait or get a prepared answer, `soon` waits until a request has gone out, and `asked`
 * lists the requests so far. To change something in the middle of a sync, a test starts `fullSync`
 * without awaiting it, waits with `soon`, makes its change, releases the request and only then
 * awaits the run.
 */
import { get } from 'svelte/store';
import { expect, test, vi } from 'vitest';
import { localId } from '@/domain/ids';
import type { DiaryItem } from '@/domain/records';
import { startSignedIn } from '../../../dev/phone/signed-in';

const DATE = '2026-03-05';
/**
 * `more` is spread last, so it can replace the defaults as well as add fields. The name repeats
 * the uuid, so that a failed comparison shows which entry it is about.
 */
const entry = (uuid: string, more = {}): DiaryItem => ({
  uuid,
  meal: 0,
  name: uuid,
  nutrition: {},
  ...more,
});

test('lunch is logged on a phone without a connection and breakfast deleted on a laptop: both show the same day', async () => {
  const { db, laptop, fullSync, asked } = await startSignedIn();
  await laptop.put(`/diary/${DATE}`, { items: [entry('breakfast')] });
  expect(await fullSync()).toEqual({ ok: true });

  const { id } = await db.dbCreateFood({ name: 'Soup', nutrition: {} });
  // The entry knows its food only by the id on this phone, together with the phone's install id.
  // The server's id has to be filled in by the sync.
  const lunch = entry('lunch', { id, food_server_id: null, food_device: await db.dbInstallId() });
  const { items } = (await db.dbGetDiaryDate(DATE))!;
  await db.dbSaveDiaryDate(DATE, { items: [...items, lunch] });
  await laptop.put(`/diary/${DATE}`, { deleted_uuids: { items: ['breakfast'] } });

  expect(await fullSync()).toEqual({ ok: true });
  const [soup] = await laptop.get('/foods');
  const there = await laptop.get(`/diary/${DATE}`);
  // This takes two rounds in one push. The first sends soup and lunch together and learns the
  // soup's server id; `dbLinkDiaryItems` then changes the entry, so a second round sends the day
  // again.
  expect(there.items).toMatchObject([{ uuid: 'lunch', food_server_id: soup.id }]);
  expect((await db.dbGetDiaryDate(DATE))!.items).toMatchObject(there.items);
  const before = asked('/api/sync/push').length;
  await fullSync();
  // With nothing pending, `send` finds each list of the body empty and returns before it makes a
  // request. If linking or merging left the day marked as changed, each sync would push it again.
  expect(asked('/api/sync/push')).toHaveLength(before);
});

test('a phone and a laptop correct different things of an entry, and both stay', async () => {
  const { db, laptop, faults, fullSync } = await startSignedIn();
  const { updateDiaryItem } = await import('@/day');
  await laptop.put(`/diary/${DATE}`, { items: [entry('tea', { portion: 100, notes: 'hot' })] });
  await fullSync();
  // While each request gets a 503, the new portion can't reach the server, so the laptop changes
  // the entry without knowing of it.
  const heal = faults.answer('* /api/*', 503, '');
  await updateDiaryItem('tea', { portion: 250 }, DATE);
  heal();
  const at = new Date().toISOString().replace('Z', '+00:00');
  const black = entry('tea', { portion: 100, notes: 'black', updatedAt: at });
  // The laptop still sends the old portion, 100, but `edited_at` names only the notes. The merge
  // therefore has to go by field: 250 from the phone and "black" from the laptop.
  await laptop.put(`/diary/${DATE}`, { items: [black], edited_at: { tea: { notes: at } } });
  // `fullSync` returns "busy" at once if another sync is running, so it is repeated until one has
  // gone through completely.
  await vi.waitFor(async () => expect(await fullSync()).toEqual({ ok: true }));
  const both = [{ portion: 250, notes: 'black' }];
  expect((await laptop.get(`/diary/${DATE}`)).items).toMatchObject(both);
  expect((await db.dbGetDiaryDate(DATE))!.items).toMatchObject(both);
});

test('a split recipe leads to its new food, also if the server hears of the food last', async () => {
  const { db, laptop, faults, fullSync } = await startSignedIn();
  const { addDiaryItem, splitRecipeItem } = await import('@/day');
  const heal = faults.refuseTable('foods');
  const oats = { ...(await db.dbCreateFood({ name: 'Oats', nutrition: {} })), quantity: 1 };
  const porridge = { name: 'Porridge', nutrition: {}, items: [oats], is_recipe: 1 };
  const recipe = await db.dbCreateMeal(porridge);
  const [eaten] = await addDiaryItem({ ...recipe, quantity: 1 }, 0, DATE);
  await splitRecipeItem(eaten!, DATE);
  const ingredients = async () => (await laptop.get(`/diary/${DATE}`)).items[0]?._splitItems;
  // No sync is started by hand here. The test waits until the day has reached the server while its
  // food is still refused, so the ingredient has no server id yet.
  await vi.waitFor(async () =>
    expect(await ingredients()).toMatchObject([{ food_server_id: null }]),
  );
  heal();
  await vi.waitFor(async () => expect(await fullSync()).toEqual({ ok: true }));
  const [{ id }] = await laptop.get('/foods');
  // Once the food is accepted, its id has to reach the ingredients inside the entry, too, and the
  // day has to be sent again although nobody has edited it.
  expect(await ingredients()).toMatchObject([{ food_server_id: id }]);
});

test('a food that is renamed while it is sent has its new name everywhere', async () => {
  const { db, laptop, fullSync, faults, soon } = await startSignedIn();
  const food = await db.dbCreateFood({ name: 'Otas', nutrition: {} });
  const release = faults.hold('POST /api/sync/push');
  const run = fullSync();
  await soon('/api/sync/push');
  // The request on its way already contains "Otas". Its answer must neither mark the row as sent
  // nor bring back the old name, or the correction would be lost.
  await db.dbUpdateFood(localId(food.id), { ...food, name: 'Oats' });
  release();
  await run;
  await fullSync();
  expect(await laptop.get('/foods')).toMatchObject([{ name: 'Oats' }]);
  // The food has kept the id that it had on this phone, so entries that refer to it still find it.
  expect(await db.dbGetFoods()).toMatchObject([{ id: food.id, name: 'Oats' }]);
});

test('a recipe that is changed elsewhere while it is sent keeps that change', async () => {
  const { db, laptop, fullSync, faults, soon } = await startSignedIn();
  const beans = await db.dbCreateFood({ name: 'Beans', nutrition: {} });
  await db.dbCreateMeal({ name: 'Chili', nutrition: {}, items: [{ ...beans, quantity: 1 }] });
  const release = faults.hold('POST /api/sync/push', 1);
  const run = fullSync();
  await soon('/api/sync/push');
  // `waitUntil` goes on while it gets something falsy, here the length 0, and then returns the
  // list itself. The meal is on the server by then, but the phone still waits for the answer.
  const [chili] = await vi.waitUntil(async () => {
    const meals = await laptop.get('/meals');
    return meals.length && meals;
  });
  await laptop.put(`/meals/${chili.id}`, { ...chili, name: 'Chili sin carne' });
  release();
  await run;
  await fullSync();
  // After the answer the phone sends its recipes again, because the new food has got a server id.
  // That second version must not replace the laptop's newer name.
  expect(await laptop.get('/meals')).toMatchObject([{ name: 'Chili sin carne' }]);
  expect(await db.dbGetMeals()).toMatchObject([{ name: 'Chili sin carne' }]);
});

test('a new recipe leads to its new food everywhere, however badly a phone has read the server’s clock', async () => {
  const { db, laptop, fullSync, faults } = await startSignedIn();
  const beans = await db.dbCreateFood({ name: 'Beans', nutrition: {} });
  await db.dbCreateMeal({ name: 'Chili', nutrition: {}, items: [{ ...beans, quantity: 1 }] });
  faults.delay('GET /api/sync/pull', 1000, 1);
  expect(await fullSync()).toEqual({ ok: true });
  const [{ id }] = await laptop.get('/foods');
  // Beans and recipe are new in the same push, so the recipe can get the food's server id only
  // after the first answer. Both sides are checked, because a wrong order of times could keep the
  // unlinked version on either.
  for (const meals of [await laptop.get('/meals'), await db.dbGetMeals()])
    expect(meals).toMatchObject([{ items: [{ food_server_id: id }] }]);
});

test('after a lost answer no food is there twice', async () => {
  const { db, laptop, fullSync, faults } = await startSignedIn();
  await db.dbCreateFood({ name: 'Oats', nutrition: {} });
  faults.loseAnswer('POST /api/sync/push', 1);
  expect(await fullSync()).toMatchObject({ ok: false, reason: 'offline' });
  // Without an answer the phone can't know that the food has arrived, so it stays pending and is
  // sent a second time. The server has to recognise it.
  expect(await db.dbCountUnsynced()).toBe(1);
  // The second argument forces a new check. Without it, `checkOnline` would report the server as
  // away for 15 s after the failure, and this sync would end as offline.
  expect(await fullSync(false, true)).toEqual({ ok: true });
  expect(await laptop.get('/foods')).toHaveLength(1);
  expect(await db.dbGetFoods()).toHaveLength(1);
});

test('a refused table waits, all others are synced, and the person sees why', async () => {
  const { db, laptop, fullSync, faults, syncState } = await startSignedIn();
  await laptop.post('/meals', { name: 'Stew', items: [] });
  await db.dbCreateFood({ name: 'Oats', nutrition: {} });
  await db.dbCreateActivity({ date: DATE, name: 'Run', kcal: 300 });
  const heal = faults.refuseTable('foods', 'The pantry is closed.');
  const run = await fullSync(false, false, true);
  expect(run).toMatchObject({
    reason: 'error',
    error: expect.stringContaining('pantry is closed'),
  });
  // `run` throws because of refusals only after the pull. So the activity has been sent and the
  // stew has arrived, but `lastSync` isn't set.
  expect(get(syncState)).toMatchObject({ syncing: false, showErrorBanner: true, lastSync: null });
  expect(await laptop.get(`/activity/${DATE}`)).toHaveLength(1);
  expect(await db.dbGetMeals()).toHaveLength(1);

  heal();
  expect(await fullSync()).toEqual({ ok: true });
  expect(await laptop.get('/foods')).toHaveLength(1);
  expect(get(syncState)).toMatchObject({ error: null, lastSync: expect.any(String) });
});

test('a new record that the answer doesn’t mention still waits to be sent', async () => {
  const { db, laptop, fullSync, faults } = await startSignedIn();
  await db.dbCreateFood({ name: 'Oats', nutrition: {} });
  // A status of 200 alone proves nothing about a row. Only rows that the answer confirms may stop
  // being pending.
  faults.answer('POST /api/sync/push', 200, { foods: [] }, 1);
  await fullSync();
  expect(await db.dbCountUnsynced()).toBe(1);
  await fullSync();
  expect(await laptop.get('/foods')).toHaveLength(1);
});

test('a day that changes during a pull is fetched again after the server has merged it', async () => {
  const { db, laptop, fullSync, faults, soon } = await startSignedIn();
  const day = `/diary/${DATE}`;
  await laptop.put(day, { items: [entry('tea')], body_stats: { weight: 80 } });
  const release = faults.hold('GET /api/sync/pull');
  const run = fullSync();
  await soon('/api/sync/pull');
  // The server gets the same entry directly, so the push has nothing new for it.
  await laptop.put(day, { items: [entry('bun', { addedAt: `${DATE}T08:00:00Z` })] });
  await db.dbSaveDiaryDate(DATE, { items: [entry('bun', { addedAt: `${DATE}T08:00:00Z` })] });
  release();
  await run;
  // The pull brings a day that has an unsent change here, so the phone keeps its own version and
  // notes the place under `kept_rows`.
  expect((await db.dbGetDiaryDate(DATE))!.items).toMatchObject([{ uuid: 'bun' }]);
  await fullSync();
  // A later pull wouldn't bring the tea again, because its starting point has moved on. The
  // separate fetch of the noted day does, after the push and before the pull.
  expect(await db.dbGetDiaryDate(DATE)).toMatchObject({
    items: [{ uuid: 'tea' }, { uuid: 'bun' }],
    body_stats: { weight: 80 },
  });
});

test('if very many days have to be fetched again, everything is pulled once more', async () => {
  const { db, fullSync, asked } = await startSignedIn();
  // This first sync sets the point from which later pulls start. Without it, the next one would
  // start in 1970 anyway and the test would show nothing.
  await fullSync();
  // 101 places are one more than `MANY` allows. `fetchSkipped` then clears the starting point and
  // the list instead of asking for each day.
  const days = Array.from({ length: 101 }, (_, place) => `diary/${2000 + place}-01-01`);
  await db.setMeta('kept_rows', JSON.stringify(days));
  await fullSync();
  expect(asked('/api/sync/pull?since=1970')).toHaveLength(2);
  expect(asked('/api/diary')).toEqual([]);
});

test('a pull that the database interrupts is repeated from the same point', async () => {
  const { db, laptop, fullSync, phone, asked } = await startSignedIn();
  await laptop.post('/foods', { name: 'Oats' });
  const broken = vi.spyOn(phone.sqlite.methods, 'executeSet').mockImplementation(() => {
    throw new Error('disk full');
  });
  expect(await fullSync()).toEqual({ ok: false, reason: 'error', error: 'disk full' });
  broken.mockRestore();
  expect(await fullSync()).toEqual({ ok: true });
  const [first, second] = asked('/api/sync/pull').map(({ path }) => path.split('&')[0]);
  // The part before the first "&" holds the starting point. It may move on only once the rows are
  // stored, or the oats would be skipped for good.
  expect(second).toBe(first);
  expect(await db.dbGetFoods()).toHaveLength(1);
});

test('many new foods are sent in parts, and before the days that refer to them', async () => {
  const { db, laptop, fullSync, asked, faults } = await startSignedIn();
  const food_device = await db.dbInstallId();
  const rows = Array.from({ length: 150 }, (_, place) => {
    // The ids count on an empty table, in which the inserted foods get 1 to 150. Entry 0 thus
    // refers to food 1, "Food 0".
    const item = entry(`entry ${place}`, { id: place + 1, food_server_id: null, food_device });
    const date = new Date(Date.UTC(2020, 0, place)).toISOString().slice(0, 10);
    return [`Food ${place}`, date, JSON.stringify([item])];
  });
  const { transaction } = await import('@/db/connection');
  await transaction(async (sql) => {
    const values = [JSON.stringify(rows)];
    await sql.run(
      "INSERT INTO foods (name, sync_status) SELECT value ->> 0, 'pending' FROM json_each(?)",
      values,
    );
    await sql.run(
      `INSERT INTO diary (date, items, sync_status)
       SELECT value ->> 1, value ->> 2, 'pending' FROM json_each(?)`,
      values,
    );
  });
  // A proxy lets only smaller requests through.
  faults.answer('POST /api/sync/push', 413, '<h1>Request Entity Too Large</h1>', 1);
  expect(await fullSync()).toEqual({ ok: true });
  const pushes = asked('/api/sync/push').map(({ body }) => body as Record<string, unknown[]>);
  // 300 rows are more than the 200 of one request, so the groups go one after the other. The 150
  // foods are refused once and halved into 75 and 75. Meals and workouts have no rows and cause no
  // request, and the days follow when all foods have their server ids.
  expect(pushes.map(({ foods, diary }) => [foods!.length, diary!.length])).toEqual([
    [150, 0],
    [75, 0],
    [75, 0],
    [0, 150],
  ]);
  const ids = new Set((await laptop.get('/foods')).map(({ id }: { id: number }) => id));
  const days: { items: DiaryItem[] }[] = await laptop.get('/diary');
  expect(days.every(({ items }) => ids.has(items[0]!.food_server_id!))).toBe(true);
});

test('only a day that is too large for a proxy waits, and its person reads which', async () => {
  const { db, laptop, fullSync, asked } = await startSignedIn();
  // The real function has to be kept before it is replaced, or the mock would call itself without
  // end.
  const { fetch } = globalThis;
  vi.spyOn(globalThis, 'fetch').mockImplementation(async (path, options) =>
    String(options?.body ?? '').length > 100_000
      ? new Response('<h1>Request Entity Too Large</h1>', { status: 413 })
      : fetch(path, options),
  );
  // The notes alone reach the limit of 100,000 characters, so any request with this day exceeds
  // it, even with no other row.
  const notes = 'x'.repeat(100_000);
  await db.dbUpsertSetting('theme', 'dark');
  await db.dbSaveDiaryDate(DATE, { items: [entry('feast', { notes })] });
  await db.dbSaveDiaryDate('2026-03-06', { items: [entry('tea')] });
  await laptop.post('/foods', { name: 'Oats' });
  const failure = {
    reason: 'error',
    error: expect.stringMatching(/the day March 5, 2026 is larger/),
  };
  expect(await fullSync()).toMatchObject(failure);
  expect((await laptop.get(`/diary/2026-03-06`)).items).toMatchObject([{ uuid: 'tea' }]);
  // Settings travel with the first request and could be refused along with the large day.
  // `sendInParts` therefore tries them alone before it gives up a single row.
  expect(await laptop.get('/settings')).toMatchObject({ theme: 'dark' });
  expect(await db.dbGetFoods()).toMatchObject([{ name: 'Oats' }]);

  // It isn't sent twice a minute, but still told.
  const before = asked('/api/sync/push').length;
  // A quiet sync doesn't call `tryLargeRowsAgain`, so the day is left out without a request, but
  // its reason still makes the run fail.
  expect(await fullSync(true)).toMatchObject(failure);
  expect(asked('/api/sync/push')).toHaveLength(before);
  await db.dbSaveDiaryDate(DATE, { items: [entry('feast')] });
  expect(await fullSync()).toEqual({ ok: true });
  expect((await laptop.get(`/diary/${DATE}`)).items).toMatchObject([{ uuid: 'feast' }]);
});

test('measurements are sent once, and again when there are more', async () => {
  const { db, laptop, fullSync, asked } = await startSignedIn();
  await db.dbUpsertWellness(DATE, 'health_connect', 'steps', 4000);
  const run = { source: 'health_connect', source_id: 'run', date: DATE, activity_type: 'running' };
  await db.dbUpsertWorkoutLocal({ ...run, steps: 900 });
  await fullSync();
  await db.dbUpsertWorkoutLocal({ ...run, steps: 5000 });
  await fullSync();
  await fullSync();
  // Three syncs make two pushes, because the last one has nothing to send. The run has the same
  // source and source id both times, so the higher step count changes one workout instead of
  // adding another.
  expect(asked('/api/sync/push')).toHaveLength(2);
  const { wellness, workouts } = await laptop.get('/sync/pull');
  expect(wellness).toMatchObject([{ metric_type: 'steps', value: 4000 }]);
  expect(workouts).toMatchObject([{ source_id: 'run', steps: 5000 }]);
});

test('a session that the server has ended ends here, too, unless a newer one has begun', async () => {
  const { fullSync, faults, soon } = await startSignedIn();
  const { getAuthToken, setAuthToken } = await import('@/app/runtime');
  const token = getAuthToken();
  // Two pulls get a 401. The first is slow, so that the token can be replaced while its answer is
  // on the way; that answer concerns the old session and must not end the new one.
  faults.answer('GET /api/sync/pull', 401, {}, 2);
  faults.delay('GET /api/sync/pull', 200, 1);
  const late = fullSync();
  await soon('/api/sync/pull');
  await setAuthToken(`${token}.newer`);
  await late;
  expect(getAuthToken()).toBe(`${token}.newer`);

  await setAuthToken(token);
  // The first round gets the second 401 and ends the session. In the next round there is no token
  // any more, so `fullSync` returns the same reason before it starts a task.
  for (const moment of ['while it runs', 'from then on'])
    expect(await fullSync(), moment).toEqual({ ok: false, reason: 'not_authenticated' });
  expect([getAuthToken(), localStorage.getItem('hv:userId')]).toEqual([null, null]);
});

test('marks of complete days are sent in order, and one that is refused for good is dropped', async () => {
  const { db, laptop, fullSync, flushCompletionOps, faults } = await startSignedIn();
  await fullSync();
  const mark = (done: boolean) => db.dbSetDiaryCompletion(DATE, done, { queued: true });
  await mark(true);
  faults.answer('PUT /api/diary/*', 503, {}, 1);
  await expect(flushCompletionOps()).rejects.toThrow('Push failed: 503');
  // A 503 may pass, so it makes the flush fail. A 409 is final: the oldest mark is dropped, and
  // those behind it are still sent.
  faults.answer('PUT /api/diary/*', 409, {}, 1);
  await mark(false);
  await mark(true);
  expect(await flushCompletionOps()).toBe(true);
  expect(await db.dbGetCompletionOps()).toEqual([]);
  // The last mark says complete. If the two that are left went in the wrong order, the day would
  // end up as open.
  expect(await laptop.get(`/diary/${DATE}`)).toMatchObject({ completed_at: expect.any(String) });
  expect(await flushCompletionOps()).toBe(false);
});

test('the app checks from time to time whether the server can be reached', async () => {
  const { checkOnline, fullSync, faults, asked, phone, syncState } = await startSignedIn();
  expect(await Promise.all([checkOnline(), checkOnline(), checkOnline()])).toEqual([
    true,
    true,
    true,
  ]);
  // An idle app syncs twice a minute.
  const time = performance.now();
  const clock = vi.spyOn(performance, 'now');
  // At 30 s the answer to the health check is still recent enough, and the sync itself counts as a
  // new answer. At 60 s only 30 s have passed since then, which is under the 45 s of
  // `REACHABLE_FOR`.
  for (const seconds of [30, 60]) {
    clock.mockReturnValue(time + seconds * 1000);
    expect(await fullSync(true)).toEqual({ ok: true });
  }
  clock.mockRestore();
  // The three calls at the start share one request through `asking`, and neither sync has needed
  // another.
  expect(asked('/api/health')).toHaveLength(1);
  faults.answer('GET /api/health', 503, { error: 'Busy' });
  expect(await checkOnline(true, true)).toBe(false);
  expect(get(syncState)).toMatchObject({
    showErrorBanner: true,
    connectionIssue: { kind: 'server_error', status: 503, connectionType: 'wifi' },
  });
  expect(await fullSync()).toMatchObject({ reason: 'offline', issue: { status: 503 } });
  // Only the forced check has been added. The sync after it comes within 15 s of the failure and
  // reports the stored issue without asking.
  expect(asked('/api/health')).toHaveLength(2);
  phone.network.turn(false);
  // `noteUnreachable` looks at the connection before the status, so a phone without a network gets
  // this kind whatever the server has said before.
  expect(await fullSync(false, true)).toMatchObject({ issue: { kind: 'no_network' } });
});

test('only one sync runs at a time, and signing out waits for it at most four seconds', async () => {
  const { db, fullSync, faults, soon, pushBeforeSignOut } = await startSignedIn();
  await fullSync();
  faults.hold('GET /api/sync/pull');
  const run = fullSync();
  // `syncing` is set before `fullSync` first awaits anything, so even a call that follows
  // immediately finds it.
  expect(await fullSync()).toEqual({ ok: false, reason: 'busy' });
  await soon('/api/sync/pull', 2);
  await db.dbCreateFood({ name: 'Oats', nutrition: {} });
  expect(await pushBeforeSignOut()).toBe(true);
  // The held pull is never released. The run ends because its task is aborted, which `explain`
  // reports as a change of account and not as an error.
  expect(await run).toEqual({ ok: false, reason: 'other_account' });

  await db.dbCreateFood({ name: 'Rye', nutrition: {} });
  faults.hold('POST /api/sync/push');
  // With a limit of 300 the wait ends although the push has no answer, and false says that the rye
  // may not have been sent.
  expect(await pushBeforeSignOut(300)).toBe(false);
});
