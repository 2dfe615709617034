/*
 * Checks how foods and meals are converted between wire form, record and push, mainly that local
 * ids stay behind and that unknown values aren't sent as empty ones.
 */
import { expect, test } from 'vitest';
import { localId, serverId } from '../ids';
import { foodFromWire, foodToWire, mealFromWire, mealToPush, mealToWire, type MealRow } from '.';

test('a food is the same after it was sent to the server and read again', () => {
  const sent = { id: serverId(7), name: 'Oats', img_url: '/uploads/a.jpg', category: 'Grain' };
  const food = foodFromWire({ ...sent, nutrition: '{"fat":1}' });
  expect(food).toMatchObject({
    id: 7,
    imgUrl: '/uploads/a.jpg',
    categories: ['Grain'],
    nutrition: { fat: 1 },
  });
  // The `id` and `_pending` must be gone, and `category` is filled from the first of `categories`.
  expect(foodToWire({ ...food, _pending: true })).toEqual({
    name: 'Oats',
    img_url: '/uploads/a.jpg',
    category: 'Grain',
    categories: ['Grain'],
    nutrition: { fat: 1 },
    alt_units: [],
  });
  // The list, here as JSON text, wins over the single `category`.
  const filed = { ...sent, categories: '["Grain","Breakfast"]' };
  expect(foodFromWire(filed).categories).toEqual(['Grain', 'Breakfast']);
  expect(foodToWire({ name: '', nutrition: {}, categories: [], imgUrl: '' })).toMatchObject({
    img_url: null,
    category: null,
  });
});

test('unknown categories of a meal are not sent as empty', () => {
  const meal = mealFromWire({ id: serverId(1), name: 'Stew', categories: null });
  // Null means unknown, so the key itself has to be missing. An empty list is known and is sent.
  expect(mealToWire(meal)).not.toHaveProperty('categories');
  expect(mealToWire({ ...meal, categories: [] })).toMatchObject({ categories: [] });
});

test('an ingredient that the server doesn’t know is sent without its id', () => {
  const items = [
    { name: 'Own', nutrition: {}, id: localId(3), food_server_id: null },
    { name: 'Known', nutrition: {}, id: localId(4), food_server_id: serverId(70) },
  ];
  // The first item has no `food_server_id`, so its local id 3 is dropped. The second gets 70 in
  // place of 4.
  const row = { id: localId(1), name: 'Stew', items: JSON.stringify(items) } as MealRow;
  expect(mealToPush(row, 'phone').items.map((item) => item.id)).toEqual([undefined, 70]);
});
