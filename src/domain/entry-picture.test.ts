import { expect, test } from 'vitest';
import { pictureOfEntry } from './entry-picture';
import type { DiaryItem } from './records';

const records = [
  { id: 1, server_id: 7, name: 'Oats', brand: 'Mill', imgUrl: 'mill' },
  { id: 2, server_id: null, name: 'Milk', imgUrl: 'milk' },
  { id: 7, server_id: 3, name: 'Tea', imgUrl: 'tea' },
  { id: 8, server_id: 4, name: 'Plain', imgUrl: '' },
] as Parameters<typeof pictureOfEntry>[1];

test.each([
  ['by its number on the server', { food_server_id: 7 }, 'mill'],
  ['by its row on this phone', { id: 7 }, 'tea'],
  ['a row that was another food then', { id: 2, food_server_id: null, name: 'Rice' }, 'own'],
  ['by name and brand', { name: ' Oats', brand: 'MILL ' }, 'mill'],
  ['by name, whatever the brand', { name: 'Oats' }, 'mill'],
  ['not with another brand', { name: 'Oats', brand: 'Other' }, 'own'],
  ['its own where the food has none', { food_server_id: 4, name: 'Plain' }, 'own'],
])('%s', (_, entry, picture) => {
  const item = { uuid: 'a', meal: 0, name: '', nutrition: {}, imgUrl: 'own', ...entry };
  expect(pictureOfEntry(item as DiaryItem, records, true)).toBe(picture);
});
