import { afterEach, beforeEach, expect, test } from 'vitest';
import { writeArchive } from '@/domain/archive';
import type { DiaryItem } from '@/domain/records';
import { savedAs } from '../tests/support/saved-as';
import { serve } from '../tests/support/serve';

let server: Awaited<ReturnType<typeof serve>>;
beforeEach(async () => void (server = await serve()));
afterEach(() => server.stop());

const day = '/diary/2026-03-05';
const coffees = [
  'Date,Meal,Name,Calories,Time',
  '2026-03-05,Breakfast,Coffee,40,08:30',
  '2026-03-05,Breakfast,Coffee,40,08:30',
  '2026-03-06,Brunch,Eggs,150,',
].join('\n');

async function ask(step: 'preview' | 'commit', text: BlobPart, more: Record<string, string> = {}) {
  const form = new FormData();
  form.append('file', new File([text], 'days.csv'));
  for (const [name, value] of Object.entries({ source: 'spreadsheet', ...more }))
    form.append(name, value);
  const url = `${server.anybody.url}/api/nutrition-import/${step}`;
  return (await fetch(url, { method: 'POST', body: form })).json();
}
const commit = (onDuplicate: string, text: BlobPart = coffees, more = {}) =>
  ask('commit', text, { onDuplicate, ...more });
const foodOf = async (path = day) =>
  (await server.anybody.get(path)).items.map(({ name }: DiaryItem) => name);

test('a preview counts, names what it does not know, and writes nothing', async () => {
  const logged = { uuid: 'a', name: 'Tea', meal: 0, nutrition: {} };
  await server.anybody.put(day, { items: [logged] });
  // A weight and a glass of water are no food.
  const water = [{ uuid: 'w', amount: 250, time: '' }];
  await server.anybody.put('/diary/2026-03-06', { body_stats: { weight: 80 }, water });
  expect(await ask('preview', coffees, { mealNames: '["Breakfast","Supper"]' })).toMatchObject({
    ...{ items: 3, days: 2, duplicateDates: ['2026-03-05'] },
    dateRange: { from: '2026-03-05', to: '2026-03-06' },
    unmappedMealLabels: [{ label: 'Brunch', count: 1 }],
    mealNames: ['Breakfast', 'Supper'],
    sample: [{ name: 'Coffee', meal: 'Breakfast', calories: 40 }, {}, {}],
  });
  expect(await foodOf()).toEqual(['Tea']);
});

test('a preview tells what can not be read, and all else is imported', async () => {
  const text = `${coffees}\n31/31/2026,Lunch,Soup,200,`;
  expect(await ask('preview', text)).toMatchObject({
    items: 3,
    unread: { count: 1, first: [{ line: 5, values: { column: 'Date', value: '31/31/2026' } }] },
  });
  expect(await commit('skip', text)).toMatchObject({ imported: 2, totalItems: 3 });
});

test('each way to treat a day that has food', async () => {
  const person = server.anybody;
  const logged = { uuid: 'a', name: 'Tea', meal: 0, nutrition: {} };
  await person.put(day, { items: [logged], body_stats: { weight: 80 }, notes: 'hm' });
  const nothing = { imported: 0, merged: 0, replaced: 0, totalItems: 0 };
  expect(await commit('skip')).toEqual({ ...nothing, imported: 1, totalItems: 1 });
  expect(await foodOf()).toEqual(['Tea']);
  const merged = { ...nothing, merged: 1, totalItems: 2 };
  expect(await commit('merge', coffees, { timezone: 'Europe/Berlin' })).toEqual(merged);
  expect(await commit('merge', coffees, { timezone: 'UTC' })).toEqual(nothing);
  expect((await foodOf()).sort()).toEqual(['Coffee', 'Coffee', 'Tea']);
  expect((await person.get(day)).items).toContainEqual(
    expect.objectContaining({ addedAt: '2026-03-05T07:30:00.000Z', quantity: 1 }),
  );
  for (let round = 0; round < 2; round++)
    expect(await commit('replace')).toMatchObject({ replaced: 2 });
  expect(await foodOf()).toEqual(['Coffee', 'Coffee']);
  expect(await commit('merge')).toEqual(nothing);
  expect(await person.get(day)).toMatchObject({ body_stats: { weight: 80 }, notes: 'hm' });
});

test('spreadsheets that are no Unicode, and an archive with more than the nutrition', async () => {
  const text = 'Date;Name;Calories\n05.03.2026;Müsli;1.370,5';
  await commit('skip', Buffer.from(text, 'latin1'));
  expect((await server.anybody.get(day)).items).toMatchObject([
    { name: 'Müsli', nutrition: { calories: 1370.5 } },
  ]);
  const czech = savedAs('windows-1250', 'Date;Name;Calories\n08.03.2026;Řízek;640');
  await commit('skip', czech, { languages: 'en,cs-CZ' });
  expect(await foodOf('/diary/2026-03-08')).toEqual(['Řízek']);

  const { readable, writable } = new TransformStream<Uint8Array, Uint8Array>();
  const zipped = new Response(readable).blob();
  const archive = writeArchive(writable);
  await archive.add('Exercise-Summary.csv', 'Date,Exercise\n2026-03-07,Run');
  await archive.add('Nutrition-Summary.csv', 'Date,Meal,Calories\n2026-03-07,Dinner,640');
  await archive.finish();
  await commit('skip', await zipped, { source: 'mfp' });
  expect(await foodOf('/diary/2026-03-07')).toEqual(['Dinner']);
});

test.each([
  ['Date,Steps\n2026-03-05,9000', {}, 'no columns'],
  ['Date,Name,Calories\n2026-03-05,Run,-300', {}, 'no food'],
  ['PK\x03\x04 half', {}, 'damaged'],
  [coffees, { source: 'toString' }, 'no such source'],
  [coffees, { mealNames: '5' }, 'must be a list'],
])('%j with %j is refused', async (text, more, reason) => {
  expect(await ask('preview', text, more)).toMatchObject({
    error: expect.stringContaining(reason),
  });
});
