import { expect, test } from 'vitest';
import { addCategory, catDisplay } from './categories';

test.each([
  ['Fruit', 'Fruit'],
  [{ name: 'Fruit', label: '🍎' }, '🍎 Fruit'],
  [{ name: 'Fruit' }, 'Fruit'],
])('the category %j reads "%s"', (category, text) => {
  expect(catDisplay(category)).toBe(text);
});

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
