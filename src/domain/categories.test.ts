import { expect, test } from 'vitest';
import { catDisplay } from './categories';

test.each([
  ['Fruit', 'Fruit'],
  [{ name: 'Fruit', label: '🍎' }, '🍎 Fruit'],
  [{ name: 'Fruit' }, 'Fruit'],
])('the category %j reads "%s"', (category, text) => {
  expect(catDisplay(category)).toBe(text);
});
