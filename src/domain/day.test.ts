import { expect, test } from 'vitest';
import {
  addNote,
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
const day = wholeDay('2024-05-01', { items: [tea, stew], notes: 'Fine' });
const AT = '2024-05-01T10:00:00.000Z';

test('entries of early versions, which have no uuid, get one each', () => {
  const { uuid: _, ...early } = tea;
  const items = [early, early, tea, tea] as DiaryItem[];
  const read = wholeDay('2024-05-01', { items });
  expect(new Set(read.items.map(({ uuid }) => uuid)).size).toBe(4);
  expect(wholeDay('2024-05-01', { items })).toEqual(read);
  expect(removeItem(read, read.items[1]!.uuid).items).toHaveLength(3);
});

test('editing an entry keeps its time, and changes no other entry', () => {
  const changed = changeItem(day, 'tea', ({ meal }) => ({ meal: meal + 1 }), AT);
  expect(changed.items).toEqual([{ ...tea, meal: 1, updatedAt: AT }, stew]);
  expect(changed.items[1]).toBe(stew);
  expect(moveMeal(day, 1, 3, AT).items[1]).toEqual({ ...stew, meal: 3, updatedAt: AT });
  expect(() => changeItem(day, 'gone', {}, AT)).toThrow('no longer in your diary');
});

test('an edit counts also if the earlier version came from a clock that is ahead', () => {
  const ahead = changeItem(day, 'tea', { portion: 1 }, '2024-05-01T11:00:00.000Z');
  const [edited] = moveMeal(ahead, 0, 2, AT).items;
  expect(edited).toMatchObject({ meal: 2, updatedAt: '2024-05-01T11:00:00.001Z' });
});

test('an ingredient is found again after others were removed', () => {
  const leek = { uuid: 'stew', place: 1, name: 'Leek' };
  const salted = changeIngredient(day, leek, { portion: 5 }, AT).items[1]!;
  expect(salted).toEqual({
    ...stew,
    updatedAt: AT,
    _splitItems: [part('Beef'), { ...part('Leek'), portion: 5 }],
  });

  const left = removeIngredient(day, { ...leek, place: 0, name: 'Beef' }, AT);
  expect(left.items[1]!._splitItems).toEqual([part('Leek')]);
  expect(removeIngredient(left, leek, AT).items).toEqual([tea]);
  expect(() => removeIngredient(left, { ...leek, name: 'Beef' }, AT)).toThrow('no longer');
});

test.each([
  ['removing what is gone', removeItem(day, 'gone')],
  ['clearing an empty meal', clearMeal(day, 2)],
  ['moving an empty meal', moveMeal(day, 2, 1, AT)],
  ['the same note', setNote(day, 'Fine \n')],
])('%s changes nothing', (_, same) => expect(same).toBe(day));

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
  const flat = { uuid: 'old', meal: 0, name: 'Bun', calories: 90, quantity: 2 };
  const after = {
    ...before,
    water: [],
    items: [{ ...tea, ...food }, flat as unknown as DiaryItem],
  };
  expect(writePayload(before, after, (url) => url.slice(4))).toEqual({
    items: [
      { ...tea, imgUrl: '/a.jpg' },
      { uuid: 'old', meal: 0, name: 'Bun', quantity: 2, nutrition: { calories: 90 } },
    ],
    body_stats: {},
    water: [],
    notes: 'Fine',
    deleted_uuids: { items: ['stew'], water: ['glass'] },
    made_from: before,
  });
});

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
  expect({ id, food_server_id, food_device }).toEqual({ id: food.id, ...link });
});

test('quick calories become an entry, and need a positive number', () => {
  const entry = { kcal: '149.6', name: ' ', proteins: 12.34, carbohydrates: 0, fat: 'some' };
  expect(quickCalories(entry)).toEqual({
    type: 'quick_calories',
    name: 'Quick Calories',
    nutrition: { calories: 149.6, proteins: 12.3 },
  });
  expect(() => quickCalories({ kcal: 0.4 })).toThrow('positive kcal value');
});
