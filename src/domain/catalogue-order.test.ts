/*
 * Sorts one small list in each order and compares the first letters of the names.
 */
import { expect, test } from 'vitest';
import { favouritesFirst, inOrder, type ListOrder } from './catalogue-order';

const foods = [
  { name: 'Soup', usage_count: 2, last_used_at: '2026-03-09' },
  { name: 'äpple', usage_count: 5, last_used_at: '2026-03-10' },
  { name: 'Zander' },
  { name: 'Oats', usage_count: 40, last_used_at: '2026-03-08', favorite: 1 },
  { name: 'Bread', usage_count: 2, last_used_at: null },
  { name: 'Cake', usage_count: 60, last_used_at: '2025-03-10' },
];
const names = (items: { name: string }[]) => items.map(({ name }) => name[0]).join('');

// "ä" sorts beside "a", not behind "Z". Bread and Zander have no last use, so they end the recent
// list by name. Bread and Soup tie at 2 uses, so the name decides there too.
test.each<[ListOrder, string]>([
  ['alpha', 'äBCOSZ'],
  ['recent', 'äSOCBZ'],
  ['most', 'COäBSZ'],
])('%s', (order, expected) => {
  expect(names(inOrder(foods, order))).toBe(expected);
});

test('favourites come first and keep their order', () => {
  expect(names(favouritesFirst(inOrder(foods, 'alpha')))).toBe('OäBCSZ');
});
