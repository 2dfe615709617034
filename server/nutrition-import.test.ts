/*
 * Tests the import of food diaries from files through the server's own HTTP interface. Each test
 * gets a server of its own, sends a file as a preview or a commit, and then reads the diary back
 * to see what was written. Most go through `ask`, which sends no account's headers. The last two
 * tests sign people up and use `send`, because they need large imports that are still running
 * while other requests arrive.
 */
import { afterEach, beforeEach, expect, test } from 'vitest';
import { writeArchive } from '@/domain/archive';
import { diaryTable } from '@/domain/csv-exports';
import { addDays } from '@/domain/dates';
import type { DiaryDay, DiaryItem } from '@/domain/records';
import { savedAs } from '../tests/support/saved-as';
import { serve, type Client } from '../tests/support/serve';
import { openDatabase } from './database';

let server: Awaited<ReturnType<typeof serve>>;
beforeEach(async () => void (server = await serve()));
afterEach(() => server.stop());

const day = '/diary/2026-03-05';
/**
 * Two rows are the same on purpose: both are food that was eaten, so neither may be dropped as a
 * duplicate of the other. The last row has an unusual meal and no time.
 */
const coffees = [
  'Date,Meal,Name,Calories,Time',
  '2026-03-05,Breakfast,Coffee,40,08:30',
  '2026-03-05,Breakfast,Coffee,40,08:30',
  '2026-03-06,Brunch,Eggs,150,',
].join('\n');

/**
 * Returns the JSON whatever the status is, so refusals are read from `error` in the same way as
 * results.
 */
async function ask(step: 'preview' | 'commit', text: BlobPart, more: Record<string, string> = {}) {
  const form = new FormData();
  form.append('file', new File([text], 'days.csv'));
  // `more` comes last and can therefore replace the source, as the test of refusals does.
  for (const [name, value] of Object.entries({ source: 'spreadsheet', ...more }))
    form.append(name, value);
  const url = `${server.anybody.url}/api/nutrition-import/${step}`;
  return (await fetch(url, { method: 'POST', body: form })).json();
}
const commit = (onDuplicate: string, text: BlobPart = coffees, more = {}) =>
  ask('commit', text, { onDuplicate, ...more });
const foodOf = async (path = day) =>
  (await server.anybody.get(path)).items.map(({ name }: DiaryItem) => name);

test('a preview counts entries, names unknown meals, and writes nothing', async () => {
  const logged = { uuid: 'a', name: 'Tea', meal: 0, nutrition: {} };
  await server.anybody.put(day, { items: [logged] });
  // A weight and a glass of water are no food.
  const water = [{ uuid: 'w', amount: 250, time: '' }];
  await server.anybody.put('/diary/2026-03-06', { body_stats: { weight: 80 }, water });
  // Only March 5 counts as a duplicate, because it has tea. March 6 has a weight and water but no
  // food, so an import there would conflict with nothing.
  expect(await ask('preview', coffees, { mealNames: '["Breakfast","Supper"]' })).toMatchObject({
    items: 3,
    days: 2,
    duplicateDates: ['2026-03-05'],
    dateRange: { from: '2026-03-05', to: '2026-03-06' },
    unmappedMealLabels: [{ label: 'Brunch', count: 1 }],
    mealNames: ['Breakfast', 'Supper'],
    sample: [{ name: 'Coffee', meal: 'Breakfast', calories: 40 }, {}, {}],
  });
  expect(await foodOf()).toEqual(['Tea']);
});

test.each([
  ['Cena', 'Tortilla', ['Tortilla']],
  ['Arroz', 'Tortilla', []],
])('in "Comida", %s and %s leave these unknown meals: %j', async (one, other, unknown) => {
  // "Comida" can head a column of meals or of foods. "Cena" is one of the person's meals, so the
  // column holds meals and "Tortilla" is an unknown one. With "Arroz" no value is a known meal,
  // and no label is reported.
  const text = `Fecha;Comida;Calorías\n5/3/2026;${one};300\n5/3/2026;${other};200`;
  const { unmappedMealLabels } = await ask('preview', text, { mealNames: '["Desayuno","Cena"]' });
  expect(unmappedMealLabels.map(({ label }: { label: string }) => label)).toEqual(unknown);
});

test('a diary that was exported as a table comes back into the same meals', async () => {
  const items = [0, 2].map((meal) => ({ uuid: `${meal}`, name: 'Tea', meal, nutrition: {} }));
  // The uuids and the empty nutrition don't matter here. Meals 0 and 2 leave a gap, so an import
  // that merely numbered the meals in their order would be noticed.
  const text = diaryTable.header + diaryTable.lines({ date: '2026-03-05', items } as DiaryDay);
  expect(await ask('preview', text)).toMatchObject({ items: 2, unmappedMealLabels: [] });
  await commit('skip', text);
  expect(await server.anybody.get(day)).toMatchObject({ items: [{ meal: 0 }, { meal: 2 }] });
});

test('a preview names cells that can’t be read, and everything else is imported', async () => {
  const text = `${coffees}\n31/31/2026,Lunch,Soup,200,`;
  expect(await ask('preview', text)).toMatchObject({
    items: 3,
    unread: { count: 1, first: [{ line: 5, values: { column: 'Date', value: '31/31/2026' } }] },
  });
  expect(await commit('skip', text)).toMatchObject({ imported: 2, totalItems: 3 });
});

test('a day that has food already is skipped, merged or replaced, as chosen', async () => {
  const person = server.anybody;
  const logged = { uuid: 'a', name: 'Tea', meal: 0, nutrition: {} };
  await person.put(day, { items: [logged], body_stats: { weight: 80 }, notes: 'hm' });
  const nothing = { imported: 0, merged: 0, replaced: 0, totalItems: 0 };
  // `imported` counts days and `totalItems` counts entries: March 5 has tea and is skipped, and
  // March 6 gets its eggs.
  expect(await commit('skip')).toEqual({ ...nothing, imported: 1, totalItems: 1 });
  expect(await foodOf()).toEqual(['Tea']);
  // March 5 gains two coffees. March 6 already has the same eggs, so it doesn't count as merged.
  const merged = { ...nothing, merged: 1, totalItems: 2 };
  expect(await commit('merge', coffees, { timezone: 'Europe/Berlin' })).toEqual(merged);
  // In another time zone 08:30 is another moment, yet the same rows must not be added a second
  // time.
  expect(await commit('merge', coffees, { timezone: 'UTC' })).toEqual(nothing);
  expect((await foodOf()).sort()).toEqual(['Coffee', 'Coffee', 'Tea']);
  // Berlin is one hour ahead of UTC in early March, so 08:30 there is 07:30. The time from the
  // first merge stays.
  expect((await person.get(day)).items).toContainEqual(
    expect.objectContaining({ addedAt: '2026-03-05T07:30:00.000Z', quantity: 1 }),
  );
  // A second round finds its own entries and must replace them, not add to them.
  for (let round = 0; round < 2; round++)
    expect(await commit('replace')).toMatchObject({ replaced: 2 });
  expect(await foodOf()).toEqual(['Coffee', 'Coffee']);
  expect(await commit('merge')).toEqual(nothing);
  // Replacing concerns the food alone: weight and notes of the day survive.
  expect(await person.get(day)).toMatchObject({ body_stats: { weight: 80 }, notes: 'hm' });
});

async function zipped(files: Record<string, string>): Promise<Blob> {
  const { readable, writable } = new TransformStream<Uint8Array, Uint8Array>();
  // Reading has to begin before anything is written. Without a reader the stream would hold back
  // the writer, and the first `add` might never end.
  const file = new Response(readable).blob();
  const archive = writeArchive(writable);
  for (const [name, text] of Object.entries(files)) await archive.add(name, text);
  await archive.finish();
  return file;
}

test('spreadsheets in old encodings and archives with several files are read', async () => {
  // In this encoding "ü" is a single byte that isn't valid UTF-8. The number has a dot for
  // thousands and a comma for decimals: 1.370,5 is 1370.5.
  const text = 'Date;Name;Calories\n05.03.2026;Müsli;1.370,5';
  await commit('skip', Buffer.from(text, 'latin1'));
  expect((await server.anybody.get(day)).items).toMatchObject([
    { name: 'Müsli', nutrition: { calories: 1370.5 } },
  ]);
  const czech = savedAs('windows-1250', 'Date;Name;Calories\n08.03.2026;Řízek;640');
  await commit('skip', czech, { languages: 'en,cs-CZ' });
  expect(await foodOf('/diary/2026-03-08')).toEqual(['Řízek']);

  // The exercise file comes first, so taking simply the first file would find no food. The other
  // one has no column for names, and the entry is named after its meal.
  const files = {
    'Exercise-Summary.csv': 'Date,Exercise\n2026-03-07,Run',
    'Nutrition-Summary.csv': 'Date,Meal,Calories\n2026-03-07,Dinner,640',
  };
  await commit('skip', await zipped(files), { source: 'mfp' });
  expect(await foodOf('/diary/2026-03-07')).toEqual(['Dinner']);
  expect(await ask('preview', await zipped({ 'xl/workbook.xml': '' }))).toMatchObject({
    error: 'This is a spreadsheet. Save it as CSV, and choose that file.',
  });
});

// "toString" is a property that every plain object inherits, so a careless lookup of the source by
// its name would find something.
test.each([
  ['Date,Steps\n2026-03-05,9000', {}, 'no columns'],
  ['Date,Name,Calories\n2026-03-05,Run,-300', {}, 'no food'],
  ['PK\x03\x04 half', {}, 'damaged'],
  [coffees, { source: 'toString' }, "source doesn't exist"],
  [coffees, { mealNames: '5' }, 'must be a list'],
])('an import of %j with the options %j is refused', async (text, more, reason) => {
  expect(await ask('preview', text, more)).toMatchObject({
    error: expect.stringContaining(reason),
  });
});

/** Imports this many days with this many lines each. */
function send(person: Client, days: number, each: number) {
  // Days count up from 2010-01-01, so 1000 days with 15 lines each make 15,000 entries. The caller
  // gets the bare response and can do other things before it arrives.
  const dates = Array.from({ length: days }, (_, n) => addDays('2010-01-01', n));
  const lines = dates.flatMap((date) =>
    Array.from({ length: each }, (_, n) => `${date},Breakfast,Food ${n},5,08:30`),
  );
  const body = new FormData();
  const text = ['Date,Meal,Name,Calories,Time', ...lines].join('\n');
  body.append('file', new File([text], 'days.csv'));
  body.append('source', 'spreadsheet');
  const { url, headers } = person;
  return fetch(`${url}/api/nutrition-import/commit`, { method: 'POST', headers, body });
}

test('while years are imported for two people, a third one’s diary still opens quickly', async () => {
  const [ada, ben, cleo] = [
    await server.signUp('Ada'),
    await server.signUp('Ben'),
    await server.signUp('Cleo'),
  ];
  const begun = performance.now();
  let isDone = false;
  // `finally` sets `isDone` after a failure, too, so the loop below can't run forever.
  const importing = Promise.all([send(ada, 1000, 15), send(cleo, 1000, 15)]).finally(
    () => (isDone = true),
  );
  let slowest = 0;
  // Ben's requests follow one another without a pause, so `slowest` is the longest that a single
  // one had to wait.
  while (!isDone) {
    const asked = performance.now();
    await ben.get('/diary/2010-01-01');
    slowest = Math.max(slowest, performance.now() - asked);
  }
  for (const answer of await importing)
    expect(await answer.json()).toMatchObject({ imported: 1000, totalItems: 15_000 });
  // If requests had to wait for the end of the imports, one would take nearly as long.
  expect(slowest).toBeLessThan((performance.now() - begun) / 3);
});

test('an account that is deleted during its import leaves nothing behind', async () => {
  const ada = await server.signUp('Ada');
  const ben = await server.signUp('Ben');
  const { id } = (await ben.get('/auth/me')).user;
  const importing = send(ben, 5000, 1);
  const days = async () => (await ben.get('/diary')).length;
  // The deletion has to fall into the middle of the import. Once the first days can be seen,
  // writing has begun, and 5000 days leave time before it ends.
  await expect.poll(days, { timeout: 10_000, interval: 5 }).toBeGreaterThan(0);
  await ada.del(`/auth/users/${id}`);
  expect((await importing).status).toBe(401);
  // Ben's account is gone, so the server can't be asked for his diary. The table itself shows
  // whether rows were left, and nobody else has written any.
  const database = openDatabase(server.folder);
  expect(database.prepare('SELECT * FROM diary').all()).toEqual([]);
  database.close();
});
