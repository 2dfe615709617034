/*
 * Checks through requests how foods, meals, activity and fasts are stored, recognised when they
 * come again, shared and copied, and how days and clocks affect them. Requests build on the rows
 * that earlier ones in the same test have left, so their order matters. `toMatchObject` ignores
 * additional fields but not additional array elements, so a list compared with it also proves the
 * number of rows.
 */
import { afterEach, beforeEach, expect, test, vi } from 'vitest';
import { serve } from '../tests/support/serve';

let server: Awaited<ReturnType<typeof serve>>;
// A new server for each test keeps the exact row counts independent of other tests.
beforeEach(async () => void (server = await serve()));
afterEach(() => server.stop());

test.each(['/foods', '/meals', '/activity', '/fasts/start'])(
  'a repeated POST to %s makes one row',
  async (path) => {
    // One body serves all four routes. The repeated `client_key` is what marks the second request
    // as the same one.
    const body = { name: 'Run', date: '2026-03-05', client_key: 'phone:1' };
    const first = await server.anybody.post(path, body);
    const second = await server.anybody.post(path, body);
    expect(second.id).toBe(first.id);
    // The table is the first part of the path: '/fasts/start' gives 'fasts'.
    const table = path.split('/')[1]!;
    const { [table]: rows } = await server.anybody.get('/sync/pull');
    expect(rows).toHaveLength(1);
  },
);

test('a product that is there already is not added twice', async () => {
  const { post, get } = server.anybody;
  const oats = await post('/foods', { name: 'Oats', barcode: '0400123' });
  // Barcodes are compared without leading zeros, so '0400123' and '400123' are one product. The
  // food that was there first keeps its name.
  expect(await post('/foods', { name: 'Other', barcode: '400123' })).toMatchObject({
    id: oats.id,
    name: 'Oats',
  });
  const source = { source_app: 'pantry', source_external_id: '7' };
  const own = { notes: 'For tea', favorite: 1, alt_units: [{ abbr: 'cup', grams: 240 }] };
  const milk = await post('/foods', { name: 'Milk', ...own, ...source });
  const again = { name: 'Fresh milk', notes: '', favorite: 0, alt_units: [], ...source };
  // The same source leads to an update instead of a new row. The new name is taken, but the empty
  // notes, units and favorite of the second request don't wipe out what was there.
  expect(await post('/foods', again)).toMatchObject({ id: milk.id, name: 'Fresh milk', ...own });
  expect(await get('/foods')).toHaveLength(2);
  // A barcode of nothing but zeros counts as missing. Otherwise Pear would be taken for Apple, and
  // there would be three foods instead of four.
  for (const name of ['Apple', 'Pear']) await post('/foods', { name, barcode: '0' });
  expect(await get('/foods')).toHaveLength(4);
});

test('an old export doesn’t undo later corrections of a food from the same source', async () => {
  const { post, get } = server.anybody;
  const source = { source_app: 'pantry', source_external_id: '7' };
  await post('/foods', { name: 'Corrected', ...source });
  const exported = { id: 500, name: 'Milk', created_at: '2020-01-01', ...source };
  const restore = (updated_at: string) =>
    post('/data/import', { foodList: [{ ...exported, updated_at }] });
  // This time lies before the correction made just now, so the correction wins.
  await restore('2020-01-02T00:00:00.000+00:00');
  expect(await get('/foods')).toMatchObject([{ name: 'Corrected' }]);
  // A second ahead of the present, the export is certainly newer than the stored food and replaces
  // its name, still without a second row.
  await restore(new Date(Date.now() + 1000).toISOString());
  expect(await get('/foods')).toMatchObject([{ name: 'Milk' }]);
});

test('a text that is too long is cut and not refused, but pictures may be long', async () => {
  const { post, get } = server.anybody;
  const long = 'x'.repeat(1_000_000);
  const img_url = `data:image/png;base64,${long}`;
  const foods = [{ client_id: 1, name: long, img_url, nutrition: { [long]: 1, fat: 2 } }];
  const items = [{ uuid: 'a', meal: 0, name: long, imgUrl: img_url, nutrition: {} }];
  const diary = [{ date: '2026-03-05', items, notes: long }];
  const pushed = await post('/sync/push', { foods, diary });
  expect(pushed.foods).toMatchObject([{ client_id: 1 }]);
  // Anchored at both ends, this matches only a text of exactly 50,000 characters, cut from a
  // million. The picture is compared in full.
  const name = expect.stringMatching(/^x{50000}$/);
  expect(await get('/foods')).toMatchObject([{ name, img_url, nutrition: { fat: 2 } }]);
  expect(await get('/diary/2026-03-05')).toMatchObject({
    items: [{ uuid: 'a', name, imgUrl: img_url }],
    notes: name,
  });
});

test('typed numbers are stored as numbers, and anything else is refused', async () => {
  const food = await server.anybody.post('/foods', {
    name: 'Oats',
    portion: '12,5',
    nutrition: { calories: '370', fat: '' },
    alt_units: [{ abbr: ' cup ', grams: '80' }, { abbr: '' }],
  });
  // A decimal comma is understood, so '12,5' becomes 12.5. Units are trimmed, and the one with a
  // blank abbreviation is dropped, or the array would have two elements.
  expect(food).toMatchObject({
    portion: 12.5,
    nutrition: { calories: 370 },
    alt_units: [{ abbr: 'cup', grams: 80 }],
  });
  const unfit = [{ nutrition: { fat: 'much' } }, { created_at: 5 }];
  // A blank name, an unfit field, an array and a bare text are all refused.
  for (const bad of [{ name: ' ' }, ...unfit.map((field) => ({ name: 'x', ...field })), [], 'text'])
    expect((await server.anybody.send('POST', '/foods', bad)).status).toBe(400);
  // Only the oats are there, so the refused requests have stored nothing.
  expect(await server.anybody.get('/foods')).toHaveLength(1);
});

test('recipes and meals are listed apart', async () => {
  await server.anybody.post('/meals', { name: 'Porridge', is_recipe: true, items: [] });
  await server.anybody.post('/meals', { name: 'Usual breakfast', items: [] });
  const names = async (path: string) =>
    (await server.anybody.get(path)).map(({ name }: { name: string }) => name);
  expect(await names('/meals')).toEqual(['Usual breakfast']);
  expect(await names('/meals?recipes=1')).toEqual(['Porridge']);
});

test('people see what is shared with them, and can copy it', async () => {
  const anna = await server.signUp('Anna');
  const ben = await server.signUp('Ben');
  const cleo = await server.signUp('Cleo');
  const { user } = await ben.get('/auth/me');
  const bread = await anna.post('/foods', { name: 'Bread', barcode: '1', favorite: 1 });
  const share = { visibility: 'specific', user_ids: [user.id] };
  // Only Ben is named, so Cleo's list stays empty and her attempt to copy gets a 404.
  await anna.call('PATCH', `/foods/${bread.id}/share`, share);

  expect(await ben.get('/foods?group=1')).toMatchObject([{ name: 'Bread', _shared_by: 'Anna' }]);
  expect(await cleo.get('/foods?group=1')).toEqual([]);
  await anna.post(`/foods/${bread.id}/used`, { date: '2026-03-05' });
  // What the owner likes and how often they eat it is private. The whole answer is searched as
  // text, so that these fields are also found inside a meal's ingredients, where `...bread` below
  // puts them.
  const habits = /favorite|usage_count|last_used_at/;
  expect(JSON.stringify(await ben.get(`/foods/${bread.id}`))).not.toMatch(habits);
  expect((await cleo.send('POST', `/foods/${bread.id}/copy`)).status).toBe(404);
  const copy = await ben.post(`/foods/${bread.id}/copy`);
  expect(copy).toMatchObject({ name: 'Bread', visibility: 'private', favorite: 0 });
  const cake = await anna.post('/foods', { name: 'Cake' });
  await anna.call('PATCH', `/foods/${cake.id}/share`, share);
  const take = () => ben.post(`/foods/${cake.id}/copy`);
  const piece = await take();
  // Copying twice gives the same copy, not a second one.
  expect((await take()).id).toBe(piece.id);
  await ben.send('DELETE', `/foods/${piece.id}`);
  const again = await take();
  // A deleted copy doesn't block a new one: the next is alive, and taking it once more returns
  // that same one.
  expect([again.deleted_at, (await take()).id]).toEqual([null, again.id]);
  await ben.send('DELETE', `/foods/${again.id}`);
  await anna.send('DELETE', `/foods/${cake.id}`);
  const items = [{ ...bread, food_server_id: bread.id }];
  const toast = await anna.post('/meals', { name: 'Toast', items });
  await anna.send('PATCH', `/meals/${toast.id}/share`, { visibility: 'group' });
  expect(JSON.stringify(await ben.get('/meals?group=1'))).not.toMatch(habits);
  const [slice] = (await ben.post(`/meals/${toast.id}/copy`)).items;
  // These ids belong to Anna's catalogue and would mean nothing, or another food, in Ben's.
  expect([slice.name, slice.id, slice.food_server_id]).toEqual(['Bread', undefined, undefined]);
  await anna.send('DELETE', `/meals/${toast.id}`);
  // Ben's copy of the bread is left, since both copies of the cake were deleted and the toast is a
  // meal.
  expect(await ben.get('/foods')).toHaveLength(1);
  expect(await anna.get('/foods?group=1')).toEqual([]);

  // From now on Anna's new records are shared without a request of their own. The toast is
  // deleted, so the soup is the one meal counted.
  await anna.put('/settings', { key: 'defaultShareVisibility', value: 'group' });
  await anna.post('/meals', { name: 'Soup', items: [] });
  expect(await cleo.get('/app-config/sharing')).toMatchObject({ sharing_enabled: true, meals: 1 });
});

test('a second fast can’t begin before the first has ended', async () => {
  const { anybody } = server;
  const fast = await anybody.post('/fasts/start', { goal_hours: 18 });
  expect((await anybody.send('POST', '/fasts/start', {})).status).toBe(409);
  expect((await anybody.get('/fasts/active')).id).toBe(fast.id);
  await anybody.post(`/fasts/${fast.id}/end`);
  expect(await anybody.get('/fasts/active')).toBeNull();
  await anybody.post('/fasts/start');
  // The newest fast comes first, and it is the one still running.
  expect(await anybody.get('/fasts?limit=1')).toMatchObject([{ end_at: null }]);
});

test('after a server’s clock was set back, a fast is still as long as it was', async () => {
  const { anybody } = server;
  // Only `Date` is faked, so timers that the server and its requests need go on running.
  vi.useFakeTimers({ toFake: ['Date'], now: new Date('2027-03-05T23:00Z') });
  await anybody.post('/foods', { name: 'Oats' });
  // The food was written at 23:00, so the server has already stored a later time than its clock
  // now shows. The fast must still get 20:00 and 21:00, which is one hour.
  vi.setSystemTime('2027-03-05T20:00Z');
  const { id } = await anybody.post('/fasts/start');
  vi.setSystemTime('2027-03-05T21:00Z');
  const { start_at, end_at } = await anybody.post(`/fasts/${id}/end`);
  vi.useRealTimers();
  expect([start_at, end_at]).toEqual(['2027-03-05T20:00:00.000Z', '2027-03-05T21:00:00.000Z']);
});

// In Los Angeles, eight hours behind UTC, the times are 19:00 on 5 March and 08:00 on 6 March: two
// days there, though one in UTC. In Auckland, thirteen hours ahead, they are 08:00 and 19:00 on 6
// March: one day there, though two in UTC. Counting by UTC would fail both cases.
test.each([
  ['America/Los_Angeles', '2027-03-06T03:00Z', '2027-03-06T16:00Z', true],
  ['Pacific/Auckland', '2027-03-05T19:00Z', '2027-03-06T06:00Z', false],
])(
  'a goal is celebrated once a day, by the calendar of people in %s',
  async (zone, one, other, again) => {
    const person = await server.signUp(zone.replace('/', '-'));
    await person.put('/settings', { key: 'timezone', value: zone });
    const claimAt = async (time: string) => {
      vi.useFakeTimers({ toFake: ['Date'], now: new Date(time) });
      return (await person.post('/settings/claim-celebration', { key: 'water_ml' })).fired;
    };
    // The claims run one after the other, from left to right. The second comes at the same moment
    // as the first and must lose.
    expect([await claimAt(one), await claimAt(one), await claimAt(other)]).toEqual([
      true,
      false,
      again,
    ]);
    vi.useRealTimers();
  },
);
