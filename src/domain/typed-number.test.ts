/*
 * Checks both ways of reading typed numbers, and which ids use which.
 */
import { expect, test } from 'vitest';
import { parseDecimal, readNumber } from './arithmetic';
import { NUTRIMENTS } from './nutrients';
import { numberKindOf, TYPED } from './typed-number';

// Only a single comma or point before three last digits is ambiguous: `2,000` is 2000 or 2. In
// `1046,025` four digits come first, so it isn't grouped.
test.each([
  ['2,000', 2000, 2],
  ['2.000', 2000, 2],
  ['2 000', 2000, 2000],
  ['2\u202f000', 2000, 2000],
  ['2’000', 2000, 2000],
  ['1,234.5', 1234.5, 1234.5],
  ['1.234,5', 1234.5, 1234.5],
  ['1 234,567', 1234.567, 1234.567],
  ['1.234.567', 1234567, 1234567],
  ['1,00,000', 100000, 100000],
  ['1,5', 1.5, 1.5],
  ['0,125', 0.125, 0.125],
  ['1,2345', 1.2345, 1.2345],
  ['1046,025', 1046.025, 1046.025],
])('"%s" is %d where people count in thousands, else %d', (typed, many, few) => {
  expect(parseDecimal(TYPED.thousands(typed))).toBe(many);
  expect(parseDecimal(TYPED.decimal(typed))).toBe(few);
});

test('in a calculation each number may have thousands separators', () => {
  // Read as decimals, this would be 1.2 + 2 * 1.5 = 4.2.
  expect(readNumber(TYPED.thousands('1,200 + 2 * 1.500'))).toBe(4200);
});

// The nutrients follow from their category or a `dv` of at least 1000, so changing that data can
// change this list.
test('separators are read as thousands for energy, steps and some minerals', () => {
  const ids = [...NUTRIMENTS.map(({ id }) => id), 'steps', 'weight', 'floors'];
  expect(ids.filter((id) => numberKindOf(id) === 'thousands')).toEqual([
    'calories',
    'kilojoules',
    'sodium',
    'calcium',
    'potassium',
    'phosphorus',
    'steps',
  ]);
});
