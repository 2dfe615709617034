/*
 * The tests cover the way from a logged item to its totals, then the figures derived from them:
 * macro shares, energy units, daily need and percentages. Most cases go through the `Nutrition`
 * object with plain literals, so they need no setup, and the expected numbers fix the order of
 * scaling, deriving and rounding.
 */
import { expect, test } from 'vitest';
import { DEFAULT_NUTRIMENT_IDS, NUTRIMENTS, percentDailyValue } from './nutrients';
import { Nutrition, scaleNutrition, type Nourishing } from './nutrition';
import type { NutritionMap } from './records';

const { calculate } = Nutrition;
/**
 * The text '2,5' counts as 2, so two portions give 4. The unknown id shows that a person's own
 * nutrients are summed as well.
 */
const nutrition = { calories: 100, custom_x: '2,5' as unknown as number };

test('the table has each nutrient once, and the default ones come first', () => {
  expect(new Set(NUTRIMENTS.map(({ id }) => id)).size).toBe(34);
  expect(DEFAULT_NUTRIMENT_IDS.join(' ')).toBe(
    'calories fat saturated-fat sodium carbohydrates fiber sugars added-sugars proteins vitamin-d calcium iron potassium',
  );
});

// A quantity of 0 counts as one portion. A split recipe ignores its own quantity of 5 and adds its
// parts: 100 + 1 = 101 kcal. Flat `calories` win over `calories_kcal`.
test.each([
  ['two portions', { nutrition, quantity: '2' }, { calories: 200, custom_x: 4 }],
  ['no quantity', { nutrition, quantity: 0 }, { calories: 100, custom_x: 2 }],
  ['a flat entry', { nutrition: {}, calories_kcal: 250, quantity: 2 }, { calories: 500 }],
  ['flat values', { fat: '3', calories: 90, calories_kcal: 1 }, { fat: 3, calories: 90 }],
  [
    'a split recipe',
    {
      nutrition,
      quantity: 5,
      _splitItems: [{ nutrition }, { nutrition: { calories: 1, fat: 1 } }],
    },
    { calories: 101, custom_x: 2, fat: 1 },
  ],
  ['salt from sodium', { nutrition: { sodium: 1000 } }, { sodium: 1000, salt: 2.5 }],
  ['sodium from salt', { nutrition: { salt: 1.234 } }, { salt: 1.234, sodium: 493.6 }],
  ['both of them', { nutrition: { salt: 1, sodium: 1 } }, { salt: 1, sodium: 1 }],
  ['nothing', null, {}],
])('the nutrition of %s is calculated', (_, item, total) =>
  expect(calculate(item as Nourishing)).toEqual(total),
);

test('calculated values are marked, and are scaled with the others', () => {
  const map: NutritionMap = Nutrition.deriveSodiumSalt({ sodium: 1000 });
  expect(map._derived).toEqual({ salt: true, sodium: false });
  expect(scaleNutrition(map, 0.5)).toEqual({ sodium: 500, salt: 1.25, _derived: map._derived });
  // Scaling keeps the marks, but a sum drops them and derives nothing anew: salt stays 2.5
  // although sodium grows to 1001.
  expect(Nutrition.sum([map, null, { sodium: 1 }])).toEqual({ sodium: 1001, salt: 2.5 });
});

test('protein, carbohydrates and fat have the right shares of the energy', () => {
  // Fat gives 90 kcal, carbohydrates 200 and protein 100, so of 390 kcal the shares are about
  // 23.1, 51.3 and 25.6.
  const total = { fat: 10, carbohydrates: 50, proteins: 25 };
  expect(Nutrition.macroPercents(total)).toEqual({ fat: 23, carbs: 51, protein: 26 });
  const food = { fat: 2, carbohydrates: 16.75, proteins: 3.75 };
  expect(Nutrition.macroPercents(food)).toEqual({ fat: 18, carbs: 67, protein: 15 });
  expect(Nutrition.macroPercents({})).toEqual({ fat: 0, carbs: 0, protein: 0 });
});

test('energy is rounded and shown in the chosen unit', () => {
  expect(Nutrition.displayEnergy(100, 'kJ')).toEqual({ value: 418, unit: 'kJ' });
  expect(Nutrition.displayEnergy(2300, 'kJ').value).toBe(9623);
  expect(Nutrition.displayEnergy('much', 'kcal')).toEqual({ value: 0, unit: 'kcal' });
});

// The first man rests at 1125 + 799.2 - 147.6 + 5 = 1781.6 kcal, times 1.55. An unknown activity
// such as 'lazy' falls back to the factor 1.2.
test.each([
  [{ gender: 'male', age: 30, height_cm: 180, weight_kg: '80', activity: 'moderate' }, 2761],
  [{ gender: 'Male', age: 30, height_cm: 180, weight_kg: 80, activity: 'moderate' }, 2761],
  [{ gender: 'female', age: 40, height_cm: 165, weight_kg: 60, activity: 'lazy' }, 1527],
])('%j uses %d kcal a day', (person, kcal) => expect(Nutrition.calculateTDEE(person)).toBe(kcal));

test.each([
  [3.14, undefined, '3.1'],
  [12.4, undefined, '12'],
  [12.5, undefined, '13'],
  [-3, undefined, '-3.0'],
  [3, 2, '3.00'],
])('%d with %s decimals is %s', (value, decimals, text) =>
  expect(Nutrition.format(value, decimals)).toBe(text),
);

test('nutrients are shown as a percentage of their daily value', () => {
  expect(percentDailyValue({ dv: 78 }, '39')).toBe(50);
  expect(percentDailyValue({ dv: 78 }, '')).toBeNull();
  expect(percentDailyValue({ dv: null }, 39)).toBeNull();
});
