/*
 * Runs the same scenarios in a browser, on a phone alone and on a phone with a server, and expects
 * the same results from all three. `open` prepares the surroundings and only then imports the
 * modules, so a test has to call it before it uses `ZvApi`. Each test gets a server of its own,
 * even where the phone doesn't know of it. The last test concerns only the browser.
 */
import { readFile } from 'node:fs/promises';
import { beforeEach, expect, test, vi } from 'vitest';
import type { DateKey, Fast } from '@/domain/records';
import { startPhone } from '../../../dev/phone/in-process';
import { serve } from '../../../tests/support/serve';

/** The sync has tests of its own. */
vi.mock('@/data/sync', () => ({ schedulePush() {}, flushCompletionOps: async () => true }));

const ways = ['web', 'phone alone', 'phone with server'] as const;
const date: DateKey = '2024-03-01';

let server: Awaited<ReturnType<typeof serve>>;
beforeEach(async () => {
  server = await serve();
  // Vitest calls a function that `beforeEach` returns once the test is over, so this stops the
  // server.
  return server.stop;
});

/** Loads the modules as they run in a browser or on a phone. */
async function open(way: (typeof ways)[number]) {
  const { phone } = startPhone();
  if (way === 'phone with server') localStorage.setItem('zv:serverUrl', server.anybody.url);
  if (way === 'web') {
    // The phone is started for the web too, so its bridge has to go before the import. Otherwise
    // the modules would find a phone.
    Reflect.deleteProperty(globalThis, 'androidBridge');
    // Keeps the real function before the spy takes its place. Calling `globalThis.fetch` inside
    // the mock would call the mock again. The web version asks for paths without a host, which a
    // browser completes by itself but Node doesn't.
    const { fetch } = globalThis;
    vi.spyOn(globalThis, 'fetch').mockImplementation((path, options) =>
      fetch(server.anybody.url + path, options),
    );
  }
  return { phone, ...(await import('@/data/api')), ...(await import('@/day')) };
}

test.each(ways)('a food is created, logged, changed and deleted (%s)', async (way) => {
  const { ZvApi, addDiaryItem, updateDiaryItem, removeDiaryItem } = await open(way);
  const logged = async () =>
    (await ZvApi.getDiaryDate(date)).items.map(({ name, quantity, nutrition }) => [
      name,
      quantity,
      nutrition.calories,
    ]);

  const oats = await ZvApi.createFood({
    name: 'Oats',
    nutrition: { calories: 370 },
    categories: ['Breakfast'],
    alt_units: [{ abbr: 'cup', grams: 80 }],
    source_app: 'spreadsheet',
  });
  // Portion, unit and picture weren't given, so these are the defaults.
  expect(await ZvApi.getFood(oats.id)).toMatchObject({
    name: 'Oats',
    nutrition: { calories: 370 },
    portion: 100,
    unit: 'g',
    categories: ['Breakfast'],
    alt_units: [{ abbr: 'cup', grams: 80 }],
    imgUrl: '',
  });

  // Both entries are added to the same day at the same moment, and neither may overwrite the
  // other. Their order isn't fixed, hence the sorting below.
  await Promise.all([
    addDiaryItem({ ...oats, quantity: 2 }, 0, date),
    addDiaryItem({ name: 'Milk', nutrition: { calories: 64 }, quantity: 1 }, 0, date),
  ]);
  expect((await logged()).sort()).toEqual([
    ['Milk', 1, 64],
    ['Oats', 2, 370],
  ]);
  // Usage may be counted after the entry was saved, so this polls. One entry counts as one use,
  // even with a quantity of 2.
  await vi.waitFor(async () =>
    expect(await ZvApi.getFoods()).toMatchObject([{ usage_count: 1, last_used_at: date }]),
  );

  // An entry in the diary stays as it was when its food is changed or deleted.
  const renamed = { ...oats, name: 'Rolled oats', categories: [] };
  expect(await ZvApi.updateFood(oats.id, renamed)).toMatchObject({
    id: oats.id,
    name: 'Rolled oats',
    categories: [],
    source_app: 'spreadsheet',
  });
  await ZvApi.deleteFood(oats.id);
  expect(await ZvApi.getFoods()).toEqual([]);

  const { items } = await ZvApi.getDiaryDate(date);
  const uuid = (name: string) => items.find((item) => item.name === name)!.uuid;
  // The food is gone by now, but its entry can still be edited. The calories remain 370 because
  // they belong to the entry and aren't multiplied by the quantity.
  await updateDiaryItem(uuid('Oats'), { quantity: 3 }, date);
  await removeDiaryItem(uuid('Milk'), date);
  expect(await logged()).toEqual([['Oats', 3, 370]]);
  expect((await ZvApi.getAllDiary()).map((day) => [day.date, day.items.length])).toEqual([
    [date, 1],
  ]);
});

test.each(ways)('a product that is there already is not added again (%s)', async (way) => {
  const { ZvApi } = await open(way);
  const skyr = { name: 'Skyr', barcode: '0036000291452', nutrition: { calories: 60 } };
  const { id } = await ZvApi.createFood(skyr);
  // The barcodes differ only in their leading zeros, so they mean the same product. `createFood`
  // then returns the existing food as it is: the new name and the portion of 50 are ignored.
  const again = { ...skyr, name: 'Skyr Natural', barcode: '36000291452', portion: 50 };
  expect(await ZvApi.createFood(again)).toMatchObject({ id, name: 'Skyr', portion: 100 });
  // An empty barcode identifies nothing. Both calls add a food, which makes three with the first
  // one.
  await ZvApi.createFood({ ...skyr, barcode: '' });
  await ZvApi.createFood({ ...skyr, barcode: '' });
  expect(await ZvApi.getFoods()).toHaveLength(3);
});

test.each(ways)('meals and recipes are separate lists (%s)', async (way) => {
  const { ZvApi } = await open(way);
  const items = [{ name: 'Oats', nutrition: { calories: 370 }, quantity: 2 }];
  const meal = { name: 'Breakfast', items, nutrition: {}, categories: ['Early', 'Sweet'] };
  const { id } = await ZvApi.createMeal(meal);
  // `is_recipe` decides which list the record appears in. The meal's list below must not contain
  // the porridge, nor the recipes the breakfast.
  await ZvApi.createMeal({ ...meal, name: 'Porridge', is_recipe: true, servings: 4 });

  const { name } = await ZvApi.updateMeal(id, { ...meal, name: 'Second breakfast' });
  expect([name, await ZvApi.getMeals(), await ZvApi.getRecipes()]).toMatchObject([
    'Second breakfast',
    [{ id, name, items, categories: ['Early', 'Sweet'] }],
    [{ name: 'Porridge', servings: 4, items }],
  ]);
  await ZvApi.deleteMeal(id);
  expect(await ZvApi.getMeals()).toEqual([]);
});

test.each(ways)('a day and its meals can be marked as complete (%s)', async (way) => {
  const { ZvApi } = await open(way);
  const empty = { date, items: [], water: [], body_stats: {}, notes: '', completed_meals: [] };
  expect(await ZvApi.getDiaryDate(date)).toMatchObject(empty);

  const { completed_at } = await ZvApi.setDiaryCompletion(date, true);
  expect(Date.parse(completed_at!)).toBeGreaterThan(0);
  // Meal 3 is marked before meal 1, but the numbers come back in ascending order. The mark of the
  // whole day is separate from those of its meals.
  await ZvApi.setDiaryMealCompletion(date, 3, true);
  const { completed_meals } = await ZvApi.setDiaryMealCompletion(date, 1, true);
  expect(completed_meals).toEqual([1, 3]);
  expect(await ZvApi.getDiaryDate(date)).toMatchObject({ completed_at, completed_meals: [1, 3] });
  expect(await ZvApi.setDiaryCompletion(date, false)).toMatchObject({ completed_at: null });
});

test.each(ways)('a fast begins, ends and is corrected (%s)', async (way) => {
  const { ZvApi } = await open(way);
  expect(await ZvApi.get('/api/fasts/active')).toBeNull();
  const fast = await ZvApi.post<Fast>('/api/fasts/start', { goal_hours: 18 });
  expect(fast).toMatchObject({ goal_hours: 18, end_at: null });
  expect(await ZvApi.get('/api/fasts/active')).toMatchObject({ id: fast.id });
  // Only one fast can run at a time. The second start is refused with a message and doesn't end
  // the first one.
  await expect(ZvApi.post('/api/fasts/start')).rejects.toThrow('A fast is already in progress.');

  const ended = await ZvApi.post<Fast>(`/api/fasts/${fast.id}/end`, {});
  // Both times may fall into the same millisecond, so they may be equal.
  expect(Date.parse(ended.end_at!)).toBeGreaterThanOrEqual(Date.parse(fast.start_at));
  await ZvApi.patch(`/api/fasts/${fast.id}`, { notes: 'Easy' });
  expect(await ZvApi.get('/api/fasts?limit=5')).toMatchObject([{ id: fast.id, notes: 'Easy' }]);
  await ZvApi.del(`/api/fasts/${fast.id}`);
  expect(await ZvApi.get('/api/fasts')).toEqual([]);
});

test.each(ways)('exercise counts for its day (%s)', async (way) => {
  const { ZvApi } = await open(way);
  // Calories are stored as whole numbers: 299.6 becomes 300.
  const run = await ZvApi.createActivity({ date, name: 'Run', kcal: 299.6, duration_min: 30 });
  expect(run).toMatchObject({ name: 'Run', kcal: 300, source: 'manual_form' });
  await ZvApi.updateActivity(run.id, { kcal: 320 });
  expect(await ZvApi.getActivity(date)).toMatchObject([
    { id: run.id, kcal: 320, duration_min: 30 },
  ]);
  // Under this policy a wearable's value would replace the 320, but there is none for the day, so
  // the manual sum counts.
  expect(await ZvApi.getActivitySum(date)).toEqual({
    manual: 320,
    wearable: 0,
    effective: 320,
    policy: 'wearable_wins',
  });
  await ZvApi.deleteActivity(run.id);
  expect(await ZvApi.getActivityRange('2024-02-01', '2024-04-01')).toEqual([]);
});

test.each(ways)('measurements can be read for any range and source (%s)', async (way) => {
  const steps = { date, metric_type: 'steps' };
  const weight = { source: 'withings', metric_type: 'weight_kg' };
  const wellness = [
    { ...steps, source: 'garmin', value: 9000 },
    { ...steps, source: 'fitbit', value: 8000 },
    { ...steps, source: 'health_connect', value: 8100 },
    { date, metric_type: 'floors', source: 'health_connect', value: 4 },
    { ...weight, date: '2024-03-02', value: 80.5 },
    { ...weight, date: '2024-03-03', value: 80 },
  ];
  // The web version can only read what the server has. On a phone the readings go into its own
  // database instead, and with a server too they must be found there, because the server never got
  // them.
  if (way === 'web') await server.anybody.post('/sync/push', { wellness });
  const { ZvApi } = await open(way);
  if (way !== 'web') {
    const { dbUpsertWellness } = await import('@/db');
    for (const { date, source, metric_type, value } of wellness)
      await dbUpsertWellness(date, source, metric_type, value);
  }
  // Health Connect has no list of its own; its readings complete those of Fitbit. Fitbit's 8000
  // steps therefore win over 8100, while the 4 floors come from Health Connect. The weight of 3
  // March is outside the range.
  expect(await ZvApi.getReadings(date, '2024-03-02')).toEqual({
    fitbit: { [date]: { steps: 8000, floors: 4 } },
    garmin: { [date]: { steps: 9000 } },
    withings: { '2024-03-02': { weight_kg: 80.5 } },
  });
});

/** A picture of one pixel. */
const pixel = Buffer.from('R0lGODlhAQABAAAAACH5BAEAAAAALAAAAAABAAEAAAIBAAA=', 'base64');

test.each(ways)('a photo shows with its food (%s)', async (way) => {
  const { ZvApi, phone } = await open(way);
  // The name contains a space and brackets on purpose. On a phone alone the stored name ends in
  // `my_photo__1_.gif`, so that the address needs no escaping.
  const url = await ZvApi.uploadImage(new File([pixel], 'my photo (1).gif'));
  const { id } = await ZvApi.createFood({ name: 'Oats', nutrition: {}, imgUrl: url });
  const { imgUrl = '' } = (await ZvApi.getFood(id))!;
  // Compares the bytes behind the address, not the address itself. In the browser the server
  // delivers them; on a phone they are read from the file that the path of the address names.
  const shown =
    way === 'web'
      ? Buffer.from(await (await fetch(imgUrl)).arrayBuffer())
      : await readFile(phone.file(new URL(imgUrl).pathname));
  expect(shown).toEqual(pixel);
});

test('a refusal says why, and a broken connection doesn’t count as a refusal', async () => {
  const { ZvApi } = await open('web');
  // Turns the rejection into a value, so that the fields of the error can be compared.
  const failure = () => ZvApi.getFoods().catch((error) => error);
  server.faults.answer('GET /api/foods', 403, { error: 'Not from this network.' }, 1);
  expect(await failure()).toMatchObject({ message: 'Not from this network.', status: 403 });
  // A gateway's HTML page isn't an answer of the server itself. It is treated like a lost answer,
  // as being offline, and not as a refusal with a reason to show.
  server.faults.answer('GET /api/foods', 502, '<h1>Bad gateway</h1>', 1);
  expect(await failure()).toMatchObject({ offline: true });
  server.faults.loseAnswer('GET /api/foods', 1);
  expect(await failure()).toMatchObject({ offline: true });
});
