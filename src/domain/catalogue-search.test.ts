/*
 * Checks which typing mistakes a search forgives, and how its limit and filter affect the results.
 * The tests share one search, so they also run against the words and results it remembers.
 */
import { expect, test } from 'vitest';
import { searchOf } from './catalogue-search';

const foods = [
  { name: 'Greek yogurt', brand: 'Fjord Dairy' },
  { name: 'Chicken breast' },
  { name: 'Oat milk', brand: null },
  { name: 'Tea' },
  { name: 'Apple' },
  { name: 'Pear' },
  { name: 'Crème brûlée' },
];
const search = searchOf(foods);
const found = (text: string) => search(text).items.map(({ name }) => name);

// A short word such as "b" must be part of a name, while "teas" has the four letters that allow a
// mistake.
test.each([
  ['yoghurt', 'Greek yogurt'],
  ['yogurrt', 'Greek yogurt'],
  ['chiken brest', 'Chicken breast'],
  ['chiken b', 'Chicken breast'],
  ['milk oat', 'Oat milk'],
  ['DAIRY greek', 'Greek yogurt'],
  ['pea', 'Pear'],
  ['teas', 'Tea'],
  [' creme  brulee ', 'Crème brûlée'],
])('"%s" finds %s', (text, name) => {
  expect(found(text)).toEqual([name]);
});

// "tee" is too short for a mistake, "appel" and "yoghurrt" differ by more than one letter, and
// "rice" is in no name.
test.each(['tee', 'appel', 'milk rice', 'yoghurrt'])('"%s" finds nothing', (text) => {
  expect(found(text)).toEqual([]);
});

test('a search returns the wanted number of foods in the list’s order, and how many there are', () => {
  // The count ignores the limit, but not the filter: "ea" is also in "Chicken breast", which the
  // filter drops.
  expect(search('e', 2)).toEqual({ items: [foods[0], foods[1]], count: 6 });
  // A blank text has no words to match, so it finds everything.
  expect(search('  ', 1).count).toBe(foods.length);
  expect(search('ea', 9, ({ name }) => name.length < 5)).toEqual({
    items: [foods[3], foods[5]],
    count: 2,
  });
});
