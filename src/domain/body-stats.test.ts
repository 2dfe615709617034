/*
 * Checks how stored measurements are read in a wanted unit, how typed weights are parsed, and
 * which fields are saved after an edit. Expected numbers are already rounded: to two decimals for
 * stones, otherwise to one.
 */
import { expect, test } from 'vitest';
import { bodyStatChanges, bodyStatValue, convertWeight, readWeight } from './body-stats';

// A value without a unit counts as being in the wanted one, so '80' stays 80 for lb. Percentages
// pass through, and empty or unreadable values give null, not 0.
test.each([
  [{ weight: 154, weight_unit: 'lb' }, 'weight', 'kg', 69.9],
  [{ weight: 12, weight_unit: 'st' }, 'weight', 'kg', 76.2],
  [{ weight: '80' }, 'weight', 'lb', 80],
  [{ waist: 30, lengths_unit: 'in' }, 'waist', 'kg', 76.2],
  [{ body_fat: 21.5 }, 'body_fat', 'lb', 21.5],
  [{ weight: '' }, 'weight', 'kg', null],
  [{ weight: 'heavy' }, 'weight', 'kg', null],
  [null, 'weight', 'kg', null],
] as const)('%j: %s in %s', (stats, key, weightUnit, value) => {
  expect(bodyStatValue(stats, key, weightUnit, 'cm')).toBe(value);
});

test('a weight in stones is exact to a fraction of a pound', () => {
  expect(convertWeight(80, 'kg', 'st')).toBe(12.6);
  expect([74.4, 74.8].map((kg) => convertWeight(kg, 'kg', 'st'))).toEqual([11.72, 11.78]);
});

// Pounds must be below 14, so "11 14" is NaN. The slash keeps "11 1/2" from being read as stones
// and pounds.
test.each([
  ['11 st 10 lb', 11.71],
  ['11st10', 11.71],
  ['11 stone, 10 pounds', 11.71],
  ['11 10', 11.71],
  ['11 10,5 lbs', 11.75],
  ['11 0', 11],
  ['11 st', 11],
  ['11.5', 11.5],
  ['11 1/2', 11.5],
  ['11 14', NaN],
])('"%s" are %d stones', (text, stones) => expect(readWeight(text, 'st')).toBe(stones));

// A unit in the text wins over that of the field: 11 × 14 + 10 = 164 lb, which is 74.4 kg.
test.each([
  ['11 st 10', 'kg', 74.4],
  ['164 lbs', 'kg', 74.4],
  ['74,4 kg', 'lb', 164],
  ['74.4', 'kg', 74.4],
])('"%s" in a field for %s is %d', (text, unit, weight) =>
  expect(readWeight(text, unit)).toBe(weight),
);

test('lengths are converted to a new unit, unless they were just typed', () => {
  const before = { waist: 30, hips: 40, lengths_unit: 'in', weight: 180, weight_unit: 'lb' };
  // Only the untouched hips are converted, 40 × 2.54 = 101.6. The weight wasn't typed, so it isn't
  // among the changes.
  expect(bodyStatChanges(before, { waist: 77 }, 'kg', 'cm')).toEqual({
    waist: 77,
    hips: 101.6,
    lengths_unit: 'cm',
  });
  // A cleared value gets no unit, and without a typed length the stored inches stay.
  expect(bodyStatChanges(before, { weight: null }, 'kg', 'cm')).toEqual({ weight: null });
});
