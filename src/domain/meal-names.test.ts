/*
 * Checks that rows for editing meal names keep what is being typed while the stored names change
 * around them. The tests start from the same four stored rows, replace the text of one by its
 * place, and pass the result to the functions under test. Rows are never changed in place, so the
 * shared ones can be reused.
 */
import { expect, test } from 'vitest';
import { followNames, keepNames, type MealNameRow, withNewMeal } from './meal-names';

const NAMES = ['Breakfast', 'Lunch', 'Dinner', 'Snacks'];
const shown = followNames([], NAMES);
const type = (rows: MealNameRow[], place: number, text: string) =>
  rows.map((row, at) => (at === place ? { ...row, text } : row));
const texts = (rows: MealNameRow[]) => rows.map(({ text }) => text);
/**
 * The text is now "Din" but the row's stored name is still "Dinner". That difference marks it as
 * being typed, and the stored name is what finds the row again.
 */
const typing = type(shown, 2, 'Din');

test.each<[what: string, names: string[], rows: string[], kept: string[]]>([
  [
    'another name is changed',
    ['Breakfast', 'Brunch', 'Dinner', 'Snacks'],
    ['Breakfast', 'Brunch', 'Din', 'Snacks'],
    ['Breakfast', 'Brunch', 'Din', 'Snacks'],
  ],
  [
    'the names are put in another order',
    ['Dinner', 'Breakfast', 'Lunch', 'Snacks'],
    ['Din', 'Breakfast', 'Lunch', 'Snacks'],
    ['Din', 'Breakfast', 'Lunch', 'Snacks'],
  ],
  [
    'one is gone and one is new',
    ['Breakfast', 'Dinner', 'Snacks', 'Late'],
    ['Breakfast', 'Din', 'Snacks', 'Late'],
    ['Breakfast', 'Din', 'Snacks', 'Late'],
  ],
  ['its own is gone', ['Breakfast', 'Lunch'], ['Breakfast', 'Lunch'], ['Breakfast', 'Lunch']],
])('what is typed goes on in its row when elsewhere %s', (_, names, rows, kept) => {
  const followed = followNames(typing, names);
  expect(texts(followed)).toEqual(rows);
  expect(keepNames(followed).names).toEqual(kept);
  // A name without a row, such as "Late", gets an id above the highest one, here 5.
  expect(new Set(followed.map(({ id }) => id)).size).toBe(followed.length);
});

test('a meal without a name isn’t stored, but its row stays', () => {
  const { names, rows } = keepNames(type(shown, 1, '  '));
  expect(names).toEqual(['Breakfast', 'Dinner', 'Snacks']);
  expect(followNames(rows, names)).toEqual(rows);
  expect(keepNames(type(rows, 1, ' Brunch')).names).toEqual([
    'Breakfast',
    ' Brunch',
    'Dinner',
    'Snacks',
  ]);
});

test('adding a meal adds one empty row at the end, however often it is tapped', () => {
  const once = withNewMeal(type(shown, 0, ''));
  expect(texts(once)).toEqual(['Lunch', 'Dinner', 'Snacks', '']);
  // Only the texts are compared, because the empty row is replaced and its id goes from 5 to 6.
  expect(texts(withNewMeal(once))).toEqual(texts(once));
});
