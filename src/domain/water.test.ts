/*
 * Checks how stored millilitres are written in each unit and how typed amounts are turned back
 * into them.
 */
import { expect, test } from 'vitest';
import {
  loggedWaterText,
  waterFromMl,
  waterGoalText,
  waterToMl,
  waterVolume,
  type WaterUnit,
} from './water';

const same = (label: string) => label;
/**
 * German separators show which texts use the device's format: "1,5 L" does, while "1.50 L" has
 * fixed decimals and a point.
 */
const write = (value: number, decimals: number) =>
  value.toLocaleString('de', { maximumFractionDigits: decimals });

test.each<[ml: number, unit: WaterUnit, volume: string, logged: string, goal: string]>([
  [1500, 'ml', '1.500 ml', '1.500 ml', '1.500 ml'],
  [1500, 'oz', '50,7 oz', '51 fl oz', '51 fl oz'],
  [1500, 'L', '1,5 L', '1.50 L', '1.5 L'],
  [1500, 'G', '0,396 G', '0.396 G', '0.40 G'],
  [3785, 'G', '1 G', '1.000 G', '1.00 G'],
  [3785, 'L', '3,79 L', '3.79 L', '3.8 L'],
])('%i ml in %s', (ml, unit, ...texts) => {
  expect([
    waterVolume(ml, unit, write, same),
    loggedWaterText(ml, unit, write, same),
    waterGoalText(ml, unit, write, same),
  ]).toEqual(texts);
});

// Results are whole millilitres: 16.9 × 29.5735 is 499.79 and becomes 500. Text that isn't a
// number counts as 0.
test.each<[typed: string, unit: WaterUnit, ml: number]>([
  ['1,5', 'L', 1500],
  [' 16.9 ', 'oz', 500],
  ['8', 'oz', 237],
  ['1', 'G', 3785],
  ['', 'ml', 0],
  ['a glass', 'ml', 0],
])('"%s" typed in %s is %i ml', (typed, unit, ml) => {
  expect(waterToMl(typed, unit)).toBe(ml);
});

test('water in the statistics is a number without its unit', () => {
  expect(waterFromMl(2000, 'oz')).toBe(67.6);
});
