import { expect, test } from 'vitest';
import { favouritesFirst, inOrder, likeliest, type ListOrder } from './catalogue-order';

const today = '2026-03-10';
const foods = [
  { name: 'Soup', usage_count: 2, last_used_at: '2026-03-09' },
  { name: 'äpple', usage_count: 5, last_used_at: today },
  { name: 'Zander' },
  { name: 'Oats', usage_count: 40, last_used_at: '2026-03-08', favorite: 1 },
  { name: 'Bread', usage_count: 2, last_used_at: null },
  { name: 'Cake', usage_count: 60, last_used_at: '2025-03-10' },
];
const names = (items: { name: string }[]) => items.map(({ name }) => name[0]).join('');

test.each<[ListOrder, string]>([
  ['alpha', 'äBCOSZ'],
  ['recent', 'äSOCBZ'],
  ['most', 'COäBSZ'],
])('%s', (order, expected) => {
  expect(names(inOrder(foods, order))).toBe(expected);
});

test('favourites lead and keep their order', () => {
  expect(names(favouritesFirst(inOrder(foods, 'alpha')))).toBe('OäBCSZ');
});

test('what is eaten often is near for some days, and what was eaten once soon is not', () => {
  expect(names(likeliest(foods, today))).toBe('OäSC');
});
