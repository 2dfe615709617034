/*
 * Tests the phone's data layer through `ZvApi`, on a phone that runs in this process. Some tests
 * leave that phone without a server; the others start one with `withServer` and store its address
 * on the phone. The sync is replaced by two spies. That separates a change that is sent at once,
 * which appears in `writes()`, from one that is left to the sync, which only calls `schedulePush`.
 * A change is sent in the background after it was stored, so tests poll with `vi.waitFor` for what
 * reached the server.
 */
import { expect, onTestFinished, test, vi } from 'vitest';
import { noChange } from '@/domain/merge-day';
import type { ActivityPolicy, DiaryItem, DiaryWritePayload, Fast } from '@/domain/records';
import { startPhone } from '../../../../dev/phone/in-process';
import { serve } from '../../../../tests/support/serve';

/** The sync has tests of its own. */
const sync = vi.hoisted(() => ({
  schedulePush: vi.fn(),
  flushCompletionOps: vi.fn(async () => true),
}));
// Vitest moves this call above the imports, so the spies have to come from `vi.hoisted` to exist
// by then.
vi.mock('@/data/sync', () => sync);

/**
 * 2024 is a leap year, so the day before this one is 29 February. The test of calories burned
 * relies on that.
 */
const date = '2024-03-01';
const entry = (uuid: string): DiaryItem => ({ uuid, meal: 0, name: uuid, nutrition: {} });
const day = (changes: Partial<DiaryWritePayload>): DiaryWritePayload => ({
  ...noChange(),
  notes: '',
  ...changes,
});

/**
 * Starts a server and a phone that knows its address. The api module is imported only after both
 * are set up.
 */
async function withServer() {
  // The spies are shared by all tests here, so without this the counts of calls would include
  // those of earlier tests.
  vi.clearAllMocks();
  const server = await serve();
  onTestFinished(async () => {
    server.faults.clear();
    await server.stop();
  });
  startPhone();
  localStorage.setItem('zv:serverUrl', server.anybody.url);
  const { ZvApi } = await import('@/data/api');
  // Reads the list anew with each call, so that it can be polled. Requests made directly through
  // `there` count too, and a request that has no answer yet has the status 0.
  const writes = () => server.faults.requests.filter(({ method }) => method !== 'GET');
  return { ZvApi, there: server.anybody, faults: server.faults, writes };
}

// Saves the same day again and again, and lets the app die one phone call later each time. With
// `steps` at 2, two calls are answered and the third hangs. The loop ends with the first round in
// which the save needs no more calls than it was granted.
test('if the app is killed at any moment, everything that was saved is there', async () => {
  const device = startPhone();
  const saved: string[] = [];
  for (let steps = 0, killed = true; killed; steps++) {
    killed = false;
    const { phone } = device;
    const call = phone.call.bind(phone);
    let left = steps;
    const kill = new Promise<void>((resolve) => {
      // This is replaced before the import below, so calls made while the modules load are counted
      // as well.
      phone.call = async (...asked) => {
        if (left-- > 0) return call(...asked);
        killed = true;
        resolve();
        // The promise stays pending, because a killed app sees neither a result nor an error.
        // Rejecting would let the code clean up, which a real kill doesn't allow.
        return new Promise(() => {});
      };
    });
    const { ZvApi } = await import('@/data/api');
    const uuid = `entry ${steps}`;
    const items = [...saved, uuid].map(entry);
    await Promise.race([
      kill,
      ZvApi.saveDiaryDate(date, day({ items })).then(() => saved.push(uuid)),
    ]);

    device.restart();
    const again = await import('@/data/api');
    const uuids = (await again.ZvApi.getDiaryDate(date)).items.map((item) => item.uuid);
    // The app may die after the entry was stored but before the save could say so. Then the entry
    // is allowed to be there, and from now on it must stay. An entry whose save was confirmed may
    // never be missing.
    if (uuids.length > saved.length) saved.push(uuid);
    expect(uuids).toEqual(saved);
    device.restart();
  }
  expect(saved.length).toBeGreaterThan(0);
});

test('a phone without a server returns the same measurements as a server would', async () => {
  startPhone();
  const { dbUpsertWellness } = await import('@/db');
  const { ZvApi } = await import('@/data/api');
  // On 29 February there are two values for the same metric. Garmin has none, so Health Connect's
  // 2300 counts, not Fitbit's 2100. The weight of 0 below is no measurement, so the latest weight
  // is null.
  await dbUpsertWellness('2024-02-29', 'fitbit', 'calories_out', 2100);
  await dbUpsertWellness('2024-02-29', 'health_connect', 'calories_out', 2300);
  await dbUpsertWellness(date, 'health_connect', 'active_calories', 500);
  await dbUpsertWellness(date, 'fitbit', 'weight_kg', 0);
  await ZvApi.createActivity({ date, name: 'Run', kcal: 300 });

  const answers = {
    '/api/wellness/calories-out?date=2024-03-01': {
      calories_out: 2300,
      source: 'health_connect',
      date: '2024-02-29',
    },
    '/api/wellness/fitbit/data?from=2024-02-01&to=2024-02-29': {
      '2024-02-29': { calories_out: 2300 },
    },
    '/api/wellness/garmin/data?date=2024-02-29': {},
    '/api/wellness/latest?metric=weight_kg': null,
    '/api/goals/adaptive-tdee': { ready: false, daysRequired: 21 },
    '/api/ai/history': {},
  };
  // A soft expectation goes on after a failure, so one run shows every path with a wrong answer.
  // The path is part of the compared value to tell which one it was.
  for (const [path, answer] of Object.entries(answers))
    expect.soft([path, await ZvApi.get(path)]).toMatchObject([path, answer]);
  const effective = async (policy: ActivityPolicy) =>
    (await ZvApi.getActivitySum(date, policy)).effective;
  // The run adds 300 by hand and the watch reports 500. Added up that is 800; if the wearable
  // wins, the 300 are ignored.
  expect(await effective('additive')).toBe(800);
  expect(await effective('wearable_wins')).toBe(500);
});

test('a phone that leaves its server uses its own database from then on', async () => {
  const { ZvApi, there } = await withServer();
  await there.post('/foods', { name: 'Of the server' });
  expect(await ZvApi.get('/api/foods')).toHaveLength(1);
  // The same `ZvApi` is used on, without a new import, so it has to look up the address with each
  // call and not once at the start.
  localStorage.removeItem('zv:serverUrl');
  expect(await ZvApi.get('/api/foods')).toEqual({});
  await expect(ZvApi.updateProfile({})).rejects.toThrow(
    "[ZvApi] 'updateProfile' is not implemented in Native mode",
  );
  // `await` looks for a method `then`, and `JSON.stringify` for `toJSON`. `ZvApi` must not offer
  // these, although it answers to unknown names like `updateProfile` with a method that rejects.
  expect(await ZvApi).toBe(ZvApi);
  expect(JSON.stringify(ZvApi)).toBe('{}');
});

test('saving doesn’t wait for a server that never answers', async () => {
  const { ZvApi, faults, writes } = await withServer();
  faults.delay('PUT /api/*', 500);
  const saved = await ZvApi.saveDiaryDate(date, day({ items: [entry('a')] }));
  expect(saved.items).toHaveLength(1);
  // The status 0 shows that the save had returned while the request was still open. The delay of
  // 500 ms is shorter than both the second that `waitFor` waits by default and the timeout of the
  // request.
  await vi.waitFor(() => expect(writes()).toMatchObject([{ status: 0 }]));
  await vi.waitFor(() => expect(writes()).toMatchObject([{ status: 200 }]));
});

test('of two changes the later one counts, whichever arrives first', async () => {
  const { ZvApi, there, faults, writes } = await withServer();
  const { id } = await there.post('/foods', { name: 'Oats' });
  const food = await ZvApi.copyFood(id);
  expect(await ZvApi.getFoods()).toEqual([food]);

  faults.delay('PUT /api/foods/*', 300, 1);
  await ZvApi.updateFood(food.id, { ...food, name: 'First' });
  // The three writes are the new food, its copy and the first change. Waiting for them makes sure
  // that the first change is already under way, and delayed, when the second one is made.
  await vi.waitFor(() => expect(writes()).toHaveLength(3));
  await ZvApi.updateFood(food.id, { ...food, name: 'Second' });
  await vi.waitFor(() =>
    expect(writes().map(({ status }) => status)).toEqual([200, 200, 200, 200]),
  );
  expect(await there.get(`/foods/${food.server_id}`)).toMatchObject({ name: 'Second' });
});

test('what comes from the same source again changes its record, and makes no second one', async () => {
  startPhone();
  const { ZvApi } = await import('@/data/api');
  const source = { source_app: 'panvelo', source_external_id: 'pantry:7' };
  const milk = { name: 'Milk', nutrition: { calories: 64 }, barcode: '40' };
  const { id } = await ZvApi.createFood({ ...milk, ...source, notes: 'Cold' });
  // The name is replaced, but the empty note leaves 'Cold' in place.
  await ZvApi.createFood({ ...milk, ...source, name: 'Fresh milk', notes: '' });
  expect(await ZvApi.getFoods()).toMatchObject([{ id, name: 'Fresh milk', notes: 'Cold' }]);
  // The recipe has the same source and external id as the food above. They identify a record only
  // within its own kind.
  const stew = { name: 'Stew', nutrition: {}, items: [], is_recipe: 1, ...source };
  for (const name of ['Stew', 'Hot stew']) await ZvApi.createMeal({ ...stew, name });
  expect(await ZvApi.getRecipes()).toMatchObject([{ name: 'Hot stew' }]);
});

test('new records are sent with the next push', async () => {
  const { ZvApi, writes } = await withServer();
  const food = await ZvApi.createFood({ name: 'Oats', nutrition: {} });
  await ZvApi.updateFood(food.id, { ...food, name: 'Rolled oats' });
  // Neither call sends a request: the server has no id for this food yet, so a change of it can't
  // be addressed.
  expect(sync.schedulePush).toHaveBeenCalledTimes(2);
  await ZvApi.post('/api/fasts/start');
  expect(sync.schedulePush).toHaveBeenLastCalledWith(0);
  expect(writes()).toEqual([]);
});

test('changes of records that the server knows are sent at once', async () => {
  const { ZvApi, there, writes } = await withServer();
  const food = await ZvApi.copyFood((await there.post('/foods', { name: 'Oats' })).id);
  const { dbGetCompletionOps, dbUpsertFromServer } = await import('@/db');
  const run = await there.post('/activity', { date, name: 'Run', kcal: 300 });
  const fast = await there.post('/fasts/start', { goal_hours: 18 });
  // Stores the server's rows as a sync would. From then on the phone knows their server ids, which
  // is what lets it send changes directly.
  await dbUpsertFromServer('activity_log', [run]);
  await dbUpsertFromServer('fasts', [fast]);

  // The phone has ids of its own. `entry.id` and `id` are valid only here, while the checks on the
  // server use `run.id` and `fast.id`.
  const [entry] = await ZvApi.getActivity(date);
  const { id } = await ZvApi.get<Fast>('/api/fasts/active');
  await ZvApi.updateActivity(entry!.id, { kcal: 320 });
  const { end_at } = await ZvApi.post<Fast>(`/api/fasts/${id}/end`);
  await vi.waitFor(async () => {
    expect(await there.get(`/activity/${date}`)).toMatchObject([{ id: run.id, kcal: 320 }]);
    expect(await there.get('/fasts')).toMatchObject([{ id: fast.id, end_at }]);
  });
  const before = writes().length;
  for (const remove of [
    () => ZvApi.deleteActivity(entry!.id),
    () => ZvApi.del(`/api/fasts/${id}`),
    () => ZvApi.deleteFood(food.id),
  ]) {
    // Forgets earlier calls, so that the expectation below can only be met by this deletion.
    sync.schedulePush.mockClear();
    await remove();
    expect(sync.schedulePush).toHaveBeenLastCalledWith(0);
  }
  // A deletion goes with the next sync. In a request of its own it could arrive late and delete
  // what was changed meanwhile.
  expect(writes()).toHaveLength(before);

  await ZvApi.setDiaryCompletion(date, true);
  await ZvApi.setDiaryMealCompletion(date, 2, true);
  expect(sync.flushCompletionOps).toHaveBeenCalledTimes(2);
  // The flush is a spy that sends nothing, so both marks are still waiting in the database. A slot
  // of null stands for the whole day.
  expect(await dbGetCompletionOps()).toMatchObject([
    { date, slot: null, completed: 1 },
    { date, slot: 2, completed: 1 },
  ]);
});

// The weight of 80 reaches the server once, then another device changes it to 79. The second save
// still contains 80, but only its entry is new. If the weight went along again, it would undo the
// 79.
test('an unchanged weight and note are not sent again', async () => {
  const { ZvApi, there, writes } = await withServer();
  const body_stats = { weight: 80 };
  const answered = (count: number) =>
    vi.waitFor(() => expect(writes().filter(({ status }) => status)).toHaveLength(count));
  await ZvApi.saveDiaryDate(date, day({ body_stats }));
  await answered(1);
  await there.put(`/diary/${date}`, { body_stats: { weight: 79 }, notes: 'Of the laptop' });
  await ZvApi.saveDiaryDate(date, day({ body_stats, items: [entry('a')] }));
  await answered(3);
  expect(await there.get(`/diary/${date}`)).toMatchObject({
    body_stats: { weight: 79 },
    notes: 'Of the laptop',
    items: [{ uuid: 'a' }],
  });
});

test('actions that need the server fail while it is away', async () => {
  const { ZvApi, there, faults } = await withServer();
  const { id } = await there.post('/foods', { name: 'Oats' });
  const own = await ZvApi.createFood({ name: 'Unrelated', nutrition: {} });
  faults.answer('* /api/*', 503, { error: 'Not now' });
  await expect(ZvApi.copyFood(id)).rejects.toMatchObject({ message: 'Not now', status: 503 });
  await expect(ZvApi.shareFood(own.id, 'group', [])).rejects.toThrow();
  // Neither failure leaves a trace: there is no half-made copy, and the phone's own food is
  // unchanged.
  expect(await ZvApi.getFoods()).toEqual([own]);
  expect(await ZvApi.getGroupFoods()).toEqual([]);
  expect(await ZvApi.get('/api/wellness/latest?metric=weight_kg')).toBeNull();
  // With a server configured, its error is passed on. A phone without a server answers the same
  // path with an empty object.
  await expect(ZvApi.get('/api/ai/history')).rejects.toThrow('Not now');
});

test('a full phone says so in words', async () => {
  startPhone();
  const { ZvApi } = await import('@/data/api');
  const { read } = await import('@/db/connection');
  // The database can't grow any more.
  await read((sql) => sql.query('PRAGMA max_page_count = 1'));
  // SQLite doesn't lower the limit below the present size, so existing pages stay usable. The text
  // has to be long enough not to fit into what is free in them.
  const notes = 'x'.repeat(200_000);
  await expect(ZvApi.createFood({ name: 'Soup', notes, nutrition: {} })).rejects.toThrow(
    'This device is full.',
  );
});
