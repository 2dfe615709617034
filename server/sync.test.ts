/*
 * Sends changes to a real server as phones, browsers, exports and watches do, and checks which
 * version is stored and what the next pull tells. Most conflicts are decided by the time at which
 * a change was made, so the tests date changes some minutes back with `ago` and send them in
 * another order than they were made. `client_now` tells the server what the device's clock shows,
 * which lets a test play a clock that is wrong.
 */
import { afterEach, beforeEach, expect, test } from 'vitest';
import { localId, serverId } from '@/domain/ids';
import { MINUTE } from '@/domain/lengths-of-time';
import { pause } from '@/platform/pause';
import { pushed } from '../tests/support/pushed';
import { serve, type Client } from '../tests/support/serve';

let server: Awaited<ReturnType<typeof serve>>;
let phone: Client;
// Both variables are replaced before each test, so no test sees rows or ids of another one.
beforeEach(async () => {
  server = await serve();
  phone = server.anybody;
});
afterEach(() => server.stop());

const minutes = (n: number) => n * MINUTE;
/**
 * A negative number gives a time in the future, so `ago(-hour)` is now on a clock that is an hour
 * ahead.
 */
const ago = (ms: number) => new Date(Date.now() - ms).toISOString();
/**
 * By default the device's clock is right. Another `client_now` shifts the times that come with it.
 */
const push = (tables: object, client_now = ago(0)) =>
  phone.post('/sync/push', { ...tables, client_now });
const item = (uuid: string, more = {}) => ({ uuid, name: uuid, meal: 0, nutrition: {}, ...more });
const uuids = (entries: { uuid: string }[]) => entries.map(({ uuid }) => uuid);

test('a pull returns what has changed since the last one, and nothing twice', async () => {
  const { id } = await phone.post('/foods', { name: 'Oats' });
  await phone.put('/settings', { key: 'energyUnit', value: 'kJ' });
  const first = await phone.get('/sync/pull?since=1970-01-01T00:00:00.000Z');
  expect(first.foods).toMatchObject([{ id, name: 'Oats', deleted_at: null }]);
  // The value of a setting travels as JSON text, hence the quotes within the quotes.
  expect(first.settings).toMatchObject([{ key: 'energyUnit', value: '"kJ"' }]);

  // The time has to be encoded, because a plus sign in a query would arrive as a space.
  const since = (pull: { server_time: string }) =>
    phone.get(`/sync/pull?since=${encodeURIComponent(pull.server_time)}`);
  await phone.del(`/foods/${id}`);
  const second = await since(first);
  // A deletion reaches other devices as a row with `deleted_at`. If the row were just missing,
  // they would keep their copy.
  expect(second.foods).toMatchObject([{ id, deleted_at: expect.any(String) }]);
  expect(second.settings).toEqual([]);
  const third = await since(second);
  expect(third.foods).toEqual([]);
  // The time goes on even if nothing has changed between two pulls.
  expect(Date.parse(third.server_time)).toBeGreaterThan(Date.parse(second.server_time));
});

test('the later change of a food wins, and its usage never decreases', async () => {
  const row = { id: localId(7), usage_count: 2, last_used_at: '2026-03-04' };
  const { foods } = await push({ foods: [pushed.food({ ...row, updated_at: ago(minutes(9)) })] });
  const { server_id } = foods[0];
  await phone.put(`/foods/${server_id}`, { name: 'Rolled oats' });
  // Five minutes old, this change loses its name to the edit that the server has just received.
  // Its usage count of 5 is still taken, because it is higher than 2.
  const late = { ...row, server_id, usage_count: 5, updated_at: ago(minutes(5)) };
  expect((await push({ foods: [pushed.food(late)] })).foods).toMatchObject([
    { client_id: 7, server_id, row: { name: 'Rolled oats', usage_count: 5 } },
  ]);
  // This one is the latest and wins the name, but its count of 1 doesn't lower the 5. A phone that
  // wins gets no `row` back, since it has nothing to take over.
  const newer = { ...late, name: 'My oats', usage_count: 1, updated_at: ago(0) };
  expect((await push({ foods: [pushed.food(newer)] })).foods).toEqual([
    { client_id: 7, server_id, updated_at: expect.any(String) },
  ]);
  expect(await phone.get(`/foods/${server_id}`)).toMatchObject({ name: 'My oats', usage_count: 5 });
});

test('a device whose clock is an hour off wins no conflict by it', async () => {
  const hour = minutes(60);
  const { id } = await phone.post('/foods', { name: 'Oats' });
  // On the phone's clock this is 55 minutes ahead. As `client_now` is 60 minutes ahead, the change
  // counts as 5 minutes old and loses to the food made just now.
  const old = { server_id: id, name: 'Old', updated_at: ago(minutes(5) - hour) };
  await push({ foods: [pushed.food(old)] }, ago(-hour));
  expect((await phone.get(`/foods/${id}`)).name).toBe('Oats');
  // The same time, already corrected by the device.
  const corrected = ago(minutes(5) - hour).replace('Z', '+00:00');
  // With an offset instead of the Z the time is taken as it stands, so it really is 55 minutes
  // ahead and wins.
  await push({ foods: [pushed.food({ ...old, updated_at: corrected })] }, ago(-hour));
  expect((await phone.get(`/foods/${id}`)).name).toBe('Old');

  const date = '2026-03-05';
  const edited = (by: string, ms: number) => item('a', { name: by, updatedAt: ago(ms) });
  // Times within the entries of a day are corrected too: this edit counts as 5 minutes old, so the
  // one from 2 minutes ago replaces it.
  const ahead = pushed.day({ date, items: [edited('ahead', minutes(5) - hour)] });
  await push({ diary: ahead }, ago(-hour));
  await phone.put(`/diary/${date}`, { items: [edited('later', minutes(2))] });
  const held = await phone.get(`/diary/${date}`);
  expect(held.items).toMatchObject([{ name: 'later' }]);

  await phone.put(`/diary/${date}`, { items: [edited('latest', minutes(1))] });
  // The times in `held` come from the server, so the phone's error mustn't be added to them.
  // Otherwise the edit from 2 minutes ago would move to 58 minutes ahead and beat the latest one.
  await push({ diary: pushed.day(held) }, ago(hour));
  expect((await phone.get(`/diary/${date}`)).items).toMatchObject([{ name: 'latest' }]);
});

test('records of an export get back the ids that phones know, and stay if a phone deletes its own copy', async () => {
  const made = { created_at: '2026-03-05T12:00:00.123456789Z', updated_at: ago(minutes(9)) };
  // The import has to keep this id, or the change below, which names it as `server_id`, would not
  // find its food.
  const id = serverId(1_700_000_000_000);
  await phone.post('/data/import', { foodList: [{ id, name: 'Oats', nutrition: {}, ...made }] });
  const change = { ...made, server_id: id, name: 'My oats', updated_at: ago(minutes(5)) };
  // A phone that never sent its own copy deletes only that.
  const copy = { ...made, id: localId(9), deleted_at: ago(0), updated_at: ago(0) };
  // The copy has the same `created_at` as the stored food but names no `server_id`, so its
  // deletion mustn't reach that food.
  await push({ foods: [pushed.food(change), pushed.food(copy)] });
  const foods = await phone.get('/foods');
  expect(foods.map((food: { id: number; name: string }) => [food.id, food.name])).toEqual([
    [id, 'My oats'],
  ]);
});

test('a new row that is sent twice is stored once, and one that was deleted before it was sent not at all', async () => {
  const fast = pushed.fast({ start_at: ago(minutes(9)) });
  const first = await push({ fasts: [fast] });
  // The second answer repeats the id from the first, so a phone that missed an answer can just
  // send the row again.
  expect(await push({ fasts: [fast] })).toMatchObject({ fasts: first.fasts });
  const gone = pushed.food({ id: localId(2), deleted_at: ago(0) });
  expect((await push({ foods: [gone] })).foods).toEqual([{ client_id: 2, server_id: null }]);
  const pull = await phone.get('/sync/pull');
  // The food isn't even there as a deleted row, which a pull would show.
  expect([pull.fasts.length, pull.foods.length]).toEqual([1, 0]);
});

test('what an export and two phones bring to a new server is there once, and the later version stays', async () => {
  const date = '2026-03-05';
  const made = { created_at: `${date} 12:00:00` };
  const soup = { ...made, id: localId(3), name: 'Soup', updated_at: ago(minutes(9)) };
  const stew = { ...made, id: localId(4), name: 'Stew', updated_at: ago(minutes(9)) };
  // The export has one soup and one stew, under other ids than the phone uses for them.
  await phone.post('/data/import', {
    foodList: [soup, stew].map((food) => ({ ...food, id: food.id + 1000 })),
    diary: [{ date, body_stats: { weight: 80 }, notes: 'old', updated_at: ago(minutes(9)) }],
  });
  const noted = { notes: 'new', notes_updated_at: ago(minutes(5)) };
  const weighed = { date, body_stats: { weight: 79 }, ...noted, updated_at: ago(minutes(5)) };
  // Both phones have two of them.
  const second = { ...soup, id: localId(5) };
  // The phone has two soups that differ only in their id. One of them is matched with the imported
  // soup and the other is new, which makes two.
  await push({
    foods: [soup, second, stew].map((row) => pushed.food(row)),
    diary: pushed.day(weighed),
  });
  const salted = { ...stew, notes: 'less salt', updated_at: ago(minutes(1)) };
  const ofTablet = [second, soup, salted].map((row) => pushed.food(row));
  // The tablet's keys are new to the server, so only the content can show that these records are
  // known. Two soups meet two stored ones and add none, and the salted stew, changed 1 minute ago,
  // replaces the one from 9 minutes ago.
  await push({ foods: ofTablet.map((row, at) => ({ ...row, client_key: `tablet:foods:${at}` })) });
  expect(await phone.get('/foods')).toMatchObject([
    { name: 'Soup' },
    { name: 'Stew', notes: 'less salt' },
    { name: 'Soup' },
  ]);
  expect(await phone.get(`/diary/${date}`)).toMatchObject({
    body_stats: { weight: 79 },
    notes: 'new',
  });
});

test('a refused table changes nothing, and the other tables are stored', async () => {
  // A table is stored as a whole or not at all: the first food is valid, but is refused along with
  // the second.
  const answer = await push({
    foods: [pushed.food({}), pushed.food({ id: localId(2), portion: 'much' as never })],
    meals: [pushed.meal({})],
  });
  expect(answer.foods).toMatchObject({ error: '"portion" must be a number.' });
  expect(await phone.get('/foods')).toEqual([]);
  expect(await phone.get('/meals')).toHaveLength(1);
});

test('changes of a day from several devices are merged, and deleted entries stay deleted', async () => {
  const day = '/diary/2026-03-05';
  await phone.put(day, { items: [item('porridge'), item('tea')], body_stats: { weight: 80 } });
  const lunch = { date: '2026-03-05', items: [item('soup')], body_stats: { waist: 90 } };
  // The phone doesn't know of porridge and tea. That they are absent from its day doesn't delete
  // them, and its waist joins the weight.
  await push({ diary: pushed.day(lunch) });
  // Only `deleted_uuids` deletes an entry. The soup is missing here as well, and stays.
  await phone.put(day, { items: [item('porridge')], deleted_uuids: { items: ['tea'] } });
  await push({ diary: pushed.day({ date: '2026-03-05', items: [item('tea')] }) });
  const saved = await phone.get(day);
  expect(uuids(saved.items)).toEqual(['porridge', 'soup']);
  expect(saved.body_stats).toEqual({ weight: 80, waist: 90 });
  const { diary_tombstones } = await phone.get('/sync/pull');
  // The deletion is told to other devices as a record of its own, because the day no longer holds
  // the entry.
  expect(diary_tombstones).toMatchObject([{ date: '2026-03-05', kind: 'item', uuid: 'tea' }]);
});

test('of an entry that several devices edit, each field has its latest value', async () => {
  const day = '/diary/2026-03-05';
  const read = async () => (await phone.get(day)).items[0];
  const tea = { ...item('tea'), portion: 100, notes: 'hot' };
  await phone.put(day, { items: [tea] });
  // Sends the entry whole, as a browser does, but `edited_at` names the one field that was
  // changed. The other values may be outdated and must not count.
  const edit = (field: string, ms: number, value: object) => {
    const at = ago(ms);
    const items = [{ ...tea, ...value, updatedAt: at }];
    return phone.put(day, { items, edited_at: { tea: { [field]: at } }, client_now: ago(0) });
  };
  await edit('nutrition', minutes(3), { portion: 250 });
  const seenByOldPhone = await read();
  // Arrives second although it was made first. It still holds the old portion of 100, but names
  // only the notes, so the 250 stays.
  await edit('notes', minutes(5), { notes: 'black' });
  const { updatedAt, ...both } = await read();
  expect(both).toEqual({ ...tea, portion: 250, notes: 'black' });
  // The merged entry needs a later time than both edits, or the copy that an older phone sends
  // back unchanged could undo the notes.
  expect(Date.parse(updatedAt)).toBeGreaterThan(Date.parse(seenByOldPhone.updatedAt));

  // Older phones send the whole day back, and know when an entry was edited, but not what of it.
  const push = (entry: object) =>
    phone.post('/sync/push', {
      diary: pushed.day({ date: '2026-03-05', items: [entry as never] }),
    });
  await push(seenByOldPhone);
  expect(await read()).toEqual({ ...both, updatedAt });
  // Without `edited_at` the newest entry counts in all its fields, so the old phone's "hot" comes
  // back along with the new meal.
  await push({ ...seenByOldPhone, meal: 2, updatedAt: ago(0) });
  expect(await read()).toMatchObject({ meal: 2, portion: 250, notes: 'hot' });
  // That edit was made just now for every field, so notes from a minute ago lose to it.
  await edit('notes', minutes(1), { notes: 'black' });
  expect(await read()).toMatchObject({ meal: 2, notes: 'hot' });
});

test('a change that a browser sends at once counts as of when it was made', async () => {
  const { id } = await phone.post('/foods', { name: 'Oats' });
  // `ms` is the age of the change, and `behind` is how far the browser's clock lags. Both headers
  // are shifted by the lag, so the server can take it out again.
  const send = (name: string, ms: number, behind = 0) =>
    phone.send(
      'PUT',
      `/foods/${id}`,
      { name },
      {
        'X-Changed-At': ago(ms + behind),
        'X-Client-Now': ago(behind),
      },
    );
  const name = async () => (await phone.get(`/foods/${id}`)).name;
  await send('Late', minutes(1));
  expect(await name()).toBe('Oats');
  // The browser dates this change 20 minutes back, but its clock shows the same time, so it counts
  // as made now.
  const answer = await send('Newest', 0, minutes(20));
  expect(await name()).toBe('Newest');
  expect(Date.parse(answer.headers.get('x-server-time')!)).toBeGreaterThan(Date.now() - 5000);
  // The deletion was made a minute ago, before the newest name, so it is ignored.
  await phone.send('DELETE', `/foods/${id}`, undefined, { 'X-Changed-At': ago(minutes(1)) });
  expect(await name()).toBe('Newest');
});

test('a browser that sends an unchanged day overwrites no change of a phone', async () => {
  const day = '/diary/2026-03-05';
  const stored = await phone.put(day, { notes: 'tired', body_stats: { weight: 80 } });
  const before = ago(0);
  // Makes sure that the next write is later than `before`. In the same millisecond the test would
  // prove nothing.
  await pause(20);
  await phone.put(day, { ...stored, items: [item('tea')] });
  const offline = { notes: 'slept well', notes_updated_at: before, body_stats: { weight: 79 } };
  // The browser wrote later, but only its tea was new. Notes and weight still have the time of the
  // first write, so the phone's older change wins them.
  await push({ diary: pushed.day({ date: '2026-03-05', ...offline, updated_at: before }) });
  expect(await phone.get(day)).toMatchObject({ notes: 'slept well', body_stats: { weight: 79 } });
});

test('days and meals are marked as complete, and of two marks the later one counts', async () => {
  const day = '/diary/2026-03-05';
  const { completed_at } = await phone.put(`${day}/completion`, { completed: true });
  expect((await phone.put(`${day}/completion`, { completed: true })).completed_at).toBe(
    completed_at,
  );
  await phone.put(`${day}/meal-completion`, { slot: 3, completed: true });
  await phone.put(`${day}/meal-completion`, { slot: 1, completed: true });
  // A mark that was made offline and arrives late. It is 5 minutes old, so the mark set just now
  // stays.
  const replayed = { slot: 3, completed: false, at: ago(minutes(5)), client_now: ago(0) };
  expect((await phone.put(`${day}/meal-completion`, replayed)).completed_meals).toEqual([1, 3]);
  // Saving a day leaves its marks alone, even if it brings empty ones. Only the completion routes
  // change them.
  await phone.put(day, { items: [item('tea')], completed_at: null, completed_meals: [] });
  expect(await phone.get(day)).toMatchObject({ completed_at, completed_meals: [1, 3] });
  expect(
    (await phone.send('PUT', `${day}/meal-completion`, { slot: 32, completed: true })).status,
  ).toBe(400);
});

test('cleared data is gone on every device, and an export brings it back once', async () => {
  const food = await phone.post('/foods', { name: 'Oats' });
  const logged = item('porridge', { id: food.id, food_server_id: food.id });
  await phone.put('/diary/2026-03-05', {
    items: [logged],
    body_stats: { weight: 80 },
    notes: 'hm',
  });
  await phone.put('/settings', { key: 'energyUnit', value: 'kJ' });
  const exported = { foodList: await phone.get('/foods'), diary: await phone.get('/diary') };

  await phone.del('/data');
  // A phone that was away still has the old entry and the food, and must not bring them back.
  const away = { date: '2026-03-05', items: [logged], updated_at: ago(minutes(5)) };
  await push({ diary: pushed.day(away), foods: [pushed.food({ server_id: food.id })] });
  expect([...(await phone.get('/foods')), ...(await phone.get('/diary/2026-03-05')).items]).toEqual(
    [],
  );
  expect(await phone.get('/settings')).toEqual({ energyUnit: 'kJ' });

  await phone.post('/data/import', exported);
  await phone.del('/data');
  // The import has to get past the deletions of the clearing, and its repetition must find what
  // the first one stored.
  await phone.post('/data/import', exported);
  await phone.post('/data/import', exported);
  const [restored, ...furtherFoods] = await phone.get('/foods');
  expect([restored.name, furtherFoods]).toEqual(['Oats', []]);
  const day = await phone.get('/diary/2026-03-05');
  expect(day).toMatchObject({ body_stats: { weight: 80 }, notes: 'hm' });
  // The entry must point to the food as it is stored now, whatever id the import gave it.
  expect(day.items).toMatchObject([{ name: 'porridge', food_server_id: restored.id }]);
});

test('energy that a watch has measured counts towards the day', async () => {
  const reading = {
    date: '2026-03-05',
    source: 'garmin',
    metric_type: 'active_calories',
    value: 450,
  };
  // The total of 2400 is stored, but isn't added to the day: 300 by hand and 450 active make 750.
  const out = { ...reading, metric_type: 'calories_out', value: 2400 };
  await push({ wellness: [pushed.reading(reading), pushed.reading(out)] });
  await phone.post('/activity', { date: '2026-03-05', name: 'Run', kcal: 300 });
  const sum = await phone.get('/activity/sum/2026-03-05?policy=additive');
  expect(sum).toEqual({ manual: 300, wearable: 450, effective: 750, policy: 'additive' });
  // Nothing was measured on the 6th, so the reading of the day before is returned with its own
  // date.
  expect(await phone.get('/wellness/calories-out?date=2026-03-06')).toMatchObject({
    calories_out: 2400,
    date: '2026-03-05',
  });
  expect(await phone.get('/wellness/garmin/data?date=2026-03-05')).toEqual({
    '2026-03-05': { active_calories: 450, calories_out: 2400 },
  });
});
