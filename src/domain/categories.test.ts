/*
 * Checks how categories are displayed and added, and how a change to a food's categories is merged
 * with the ones it had.
 */
import { expect, test } from 'vitest';
import { addCategory, catDisplay, categoriesAfter } from './categories';

test.each([
  ['Fruit', 'Fruit'],
  [{ name: 'Fruit', label: '🍎' }, '🍎 Fruit'],
  [{ name: 'Fruit' }, 'Fruit'],
])('the category %j reads "%s"', (category, text) => {
  expect(catDisplay(category)).toBe(text);
});

// Names are trimmed and compared with their case, so "fruit" can be added beside "Fruit". A
// duplicate or blank name gives null. Without an emoji, the category is stored as a plain string.
test.each([
  [' Dairy ', '', 'Dairy'],
  ['Dairy', '🥛', { name: 'Dairy', label: '🥛' }],
  ['fruit', '', 'fruit'],
  ['Fruit', '🍌', null],
  [' ', '🍌', null],
])('a new category "%s" with "%s"', (name, emoji, added) => {
  const own = [{ name: 'Fruit', label: '🍎' }];
  expect(addCategory(own, name, emoji)).toEqual(added && [...own, added]);
});

// A change with only the first category replaces A and keeps B. If B becomes the first, it isn't
// listed twice, and if the first is removed, B moves up. An empty list removes them all.
test.each([
  ['all of them', { categories: ['C', 'A', 'C'] }, ['C', 'A']],
  ['none', { categories: [] }, []],
  ['another first one', { category: 'C' }, ['C', 'B']],
  ['the same first one', { category: 'A' }, ['A', 'B']],
  ['the second one as the first', { category: 'B' }, ['B']],
  ['no first one', { category: null }, ['B']],
])('a food of A and B that gets %s', (_, change, categories) =>
  expect(categoriesAfter(change, ['A', 'B'])).toEqual({
    category: categories[0] ?? null,
    categories,
  }),
);

test('changing other fields doesn’t change the categories', () =>
  expect(categoriesAfter({}, ['A'])).toEqual({}));
