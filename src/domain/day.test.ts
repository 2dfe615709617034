/*
 * Checks the edits of a diary day and what is sent when it is saved. An edit takes a day and
 * returns the changed one, and `writePayload` compares the two to find what was edited or deleted.
 * The last tests cover how a new entry is linked to its food and how quick calories are read.
 */
import { expect, test } from 'vitest';
import {
  addNote,
  afterAll,
  changeIngredient,
  changeItem,
  clearMeal,
  markMeal,
  moveMeal,
  removeIngredient,
  removeItem,
  setNote,
  wholeDay,
  writePayload,
} from './day';
import { newEntry, quickCalories, type Loggable } from './entry';
import { serverId } from './ids';
import type { DiaryItem, NutritionMap, SplitItem } from './records';

const nutrition: NutritionMap = { calories: 100 };
const part = (name: string): SplitItem => ({ name, nutrition });
const stew: DiaryItem = {
  uuid: 'stew',
  meal: 1,
  name: 'Stew',
  nutrition,
  _splitItems: [part('Beef'), part('Leek')],
};
const tea: DiaryItem = { uuid: 'tea', meal: 0, name: 'Tea', nutrition };
/**
 * The tea is at index 0 and the stew at index 1, which the tests rely on.
 */
const day = wholeDay('2024-05-01', { items: [tea, stew], notes: 'Fine' });
const AT = '2024-05-01T10:00:00.000Z';

test('entries of early versions, which have no uuid, get one each', () => {
  const { uuid: _, ...early } = tea;
  // Two entries have no uuid and two share one, so four different uuids show that duplicates are
  // separated too.
  const items = [early, early, tea, tea] as DiaryItem[];
  const read = wholeDay('2024-05-01', { items });
  expect(new Set(read.items.map(({ uuid }) => uuid)).size).toBe(4);
  // Reading the same items again gives the same uuids, so they can't be random.
  expect(wholeDay('2024-05-01', { items })).toEqual(read);
  expect(removeItem(read, read.items[1]!.uuid).items).toHaveLength(3);
});

test('editing an entry changes no other entry', () => {
  const changed = changeItem(day, 'tea', ({ meal }) => ({ meal: meal + 1 }));
  expect(changed.items).toEqual([{ ...tea, meal: 1 }, stew]);
  // An entry that wasn't edited stays the very same object, not just an equal one.
  expect(changed.items[1]).toBe(stew);
  expect(moveMeal(day, 1, 3).items[1]).toEqual({ ...stew, meal: 3 });
  expect(() => changeItem(day, 'gone', {})).toThrow('no longer in your diary');
});

test('only what was edited gets the time of the edit', () => {
  const weighed = { ...day, body_stats: { weight: 80, waist: 90 } };
  // The name is set to what it already was, so only the portion counts as an edit. It is recorded
  // under `nutrition`.
  const eaten = changeItem(weighed, 'tea', { portion: 200, name: 'Tea' });
  const after = { ...eaten, body_stats: { weight: 80, waist: 89 } };
  const saved = writePayload(weighed, after, AT, String);
  expect(saved).toMatchObject({
    edited_at: { tea: { nutrition: AT } },
    body_stats_at: { waist: AT },
    notes_updated_at: undefined,
    items: [{ uuid: 'tea', updatedAt: AT }, stew],
  });

  const [later, clockSetBack] = ['2024-05-01T11:00:00.000Z', '2024-05-01T09:00:00.000Z'];
  const first = { ...weighed, ...saved };
  const moved = writePayload(first, moveMeal(first, 0, 2), later, String);
  // The second edit adds its own time and keeps that of the first.
  expect(moved.edited_at).toEqual({ tea: { nutrition: AT, meal: later } });
  // The clock says 09:00, but an edit at 11:00 is known. The result is one millisecond after that
  // edit, so the order of edits survives a clock that was set back.
  expect(afterAll({ ...first, ...moved }, clockSetBack)).toBe('2024-05-01T11:00:00.001Z');
});

test('an ingredient is found again after others were removed', () => {
  const leek = { uuid: 'stew', place: 1, name: 'Leek' };
  const salted = changeIngredient(day, leek, { portion: 5 }).items[1]!;
  expect(salted).toEqual({
    ...stew,
    _splitItems: [part('Beef'), { ...part('Leek'), portion: 5 }],
  });

  const left = removeIngredient(day, { ...leek, place: 0, name: 'Beef' });
  expect(left.items[1]!._splitItems).toEqual([part('Leek')]);
  // The leek has moved to place 0 but is still found by its name, though `leek` says place 1. It
  // was the last ingredient, so the whole stew goes with it.
  expect(removeIngredient(left, leek).items).toEqual([tea]);
  expect(() => removeIngredient(left, { ...leek, name: 'Beef' })).toThrow('no longer');
});

// Without a change the same day object comes back, as `toBe` demands. The space and line break at
// the end of the note make no difference.
test.each([
  ['removing what is gone', removeItem(day, 'gone')],
  ['clearing an empty meal', clearMeal(day, 2)],
  ['moving an empty meal', moveMeal(day, 2, 1)],
  ['the same note', setNote(day, 'Fine \n')],
])('%s changes nothing', (_, same) => expect(same).toBe(day));

// A row has the new words, the words added earlier, the note and the result. Earlier words at the
// end of the note are replaced, so a growing text isn't repeated. Without earlier words the text
// gets its own line, and a blank text takes the earlier words out again.
test.each([
  ['Slept well', '', 'Ran far\nSlept', 'Ran far\nSlept\nSlept well'],
  ['Slept well', 'Slept ', 'Ran far\nSlept', 'Ran far\nSlept well'],
  ['Slept well', 'Slept', 'Slept', 'Slept well'],
  [' ', 'Slept', 'Ran far\nSlept', 'Ran far'],
])('the words %j, first %j, are added to the note %j', (text, earlier, notes, both) => {
  expect(addNote({ ...day, notes }, text, earlier).notes).toBe(both);
});

test('completed meals are listed once and in order', () => {
  const marked = markMeal(markMeal(markMeal(day, 2, true), 0, true), 2, true);
  expect(marked.completed_meals).toEqual([0, 2]);
  expect(markMeal(marked, 0, false).completed_meals).toEqual([2]);
});

test('a saved day names its deleted entries, and its entries have no foreign fields', () => {
  const food = { barcode: '1', usage_count: 3, brand: undefined, imgUrl: 'here/a.jpg' };
  const before = { ...day, water: [{ uuid: 'glass', amount: 250, time: '' }] };
  // The calories of this entry are outside `nutrition`, and saving moves them there.
  const flat = { uuid: 'old', meal: 0, name: 'Bun', calories: 90, quantity: 2 };
  const after = {
    ...before,
    water: [],
    items: [{ ...tea, ...food }, flat as unknown as DiaryItem],
  };
  // The function cuts four characters off the image's address, from here/a.jpg to /a.jpg.
  // `barcode` and `usage_count` are dropped, so the new image is the tea's only edit. The bun is
  // new, not edited, and gets no `updatedAt`.
  expect(writePayload(before, after, AT, (url) => url.slice(4))).toEqual({
    items: [
      { ...tea, imgUrl: '/a.jpg', updatedAt: AT },
      { uuid: 'old', meal: 0, name: 'Bun', quantity: 2, nutrition: { calories: 90 } },
    ],
    edited_at: { tea: { imgUrl: AT } },
    body_stats: {},
    body_stats_at: {},
    water: [],
    notes: 'Fine',
    deleted_uuids: { items: ['stew'], water: ['glass'] },
    made_from: before,
  });
});

test('a weight is sent with its unit, though the unit is the same as before', () => {
  const before = { ...day, body_stats: { weight: 176, weight_unit: 'lb', waist: 80 } };
  const after = { ...before, body_stats: { ...before.body_stats, weight: 175 } };
  expect(writePayload(before, after, AT, String)).toMatchObject({
    body_stats_at: { weight: AT, weight_unit: AT },
  });
});

// A number in `server_id` is the link, and null means that the food is known only to this device,
// which is then named. Without that field the id itself is the link. An entry that already has a
// link keeps it, together with its device.
test.each<[string, Loggable, object]>([
  ['a food of the catalogue', { id: serverId(3), server_id: serverId(7) }, { food_server_id: 7 }],
  [
    'a food of this device',
    { id: serverId(3), server_id: null },
    { food_server_id: null, food_device: 'me' },
  ],
  ['a food of a browser', { id: serverId(3) }, { food_server_id: 3 }],
  ['an entry once more', { id: serverId(3), food_server_id: serverId(7) }, { food_server_id: 7 }],
  [
    'an entry of another device',
    { id: serverId(3), food_server_id: null, food_device: 'other' },
    { food_server_id: null, food_device: 'other' },
  ],
  ['something without an id', { name: 'Bun' }, { food_server_id: null }],
])('%s is linked to its food', (_, food, link) => {
  const { id, food_server_id, food_device } = newEntry(food, {
    uuid: 'a',
    meal: 2,
    at: AT,
    device: 'me',
  });
  // `toEqual` treats undefined as absent, so the rows without `food_device` also demand that none
  // is set.
  expect({ id, food_server_id, food_device }).toEqual({ id: food.id, ...link });
});

test('quick calories become an entry, and need a positive number', () => {
  const entry = { kcal: '149.6', name: ' ', proteins: 12.34, carbohydrates: 0, fat: 'some' };
  // Numbers may come as text. The blank name gets the default, 12.34 is rounded to 12.3, and the
  // nutrients that are 0 or unreadable are left out.
  expect(quickCalories(entry)).toEqual({
    type: 'quick_calories',
    name: 'Quick Calories',
    nutrition: { calories: 149.6, proteins: 12.3 },
  });
  // Even 0.4 is refused, though it is above zero.
  expect(() => quickCalories({ kcal: 0.4 })).toThrow('positive kcal value');
});
