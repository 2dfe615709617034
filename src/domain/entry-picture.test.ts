import { expect, test } from 'vitest';
import { pictureOfEntry } from './entry-picture';
import { localId, serverId } from './ids';
import type { DiaryItem } from './records';

const record = (id: number, server: number | null, name: string, imgUrl: string, brand = '') => ({
  name,
  imgUrl,
  brand,
  id: localId(id),
  server_id: server === null ? null : serverId(server),
});
const records = [
  record(1, 7, 'Oats', 'mill', 'Mill'),
  record(2, null, 'Milk', 'milk'),
  record(7, 3, 'Tea', 'tea'),
  record(8, 4, 'Plain', ''),
];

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
