/*
 * Checks how a typed portion and a chosen unit become an amount and its energy. Each row replays
 * its steps on a new `FoodAmount`, then compares the text of the fields and the calories of the
 * resulting entry.
 */
import { expect, test } from 'vitest';
import { Nutrition } from '@/domain/nutrition';
import { FoodAmount } from './food-amount.svelte';

const cereal = {
  name: 'Cereal',
  portion: 100,
  unit: 'g',
  nutrition: { calories: 378 },
  alt_units: [{ abbr: 'cup', grams: 37 }],
};
/**
 * Without a cup of its own, flour is weighed like water: a cup gives 894 kcal, where the cereal's
 * 37 g give 140.
 */
const flour = { ...cereal, alt_units: null };

test.each([
  [cereal, ['cup'], '1 cup', 140],
  [flour, ['kg'], '1 kg', 3780],
  [flour, ['tbsp', 'ml'], '1 ml', 4],
  [flour, ['ml'], '100 ml', 378],
  [flour, ['cup', 'g'], '100 g', 378],
  [flour, ['2', 'tbsp'], '2 tbsp', 112],
  [flour, ['2', 'tbsp', 'g'], '100 g', 378],
  [flour, ['cup', '250', 'g'], '250 g', 945],
  [cereal, ['2', 'slice', 'cup'], '2 cup', 280],
  [flour, ['ml', '60', 'cup'], '1 cup', 894],
  [flour, ['', 'tbsp'], '1 tbsp', 56],
  [flour, ['tbsp', ''], ' tbsp', 56],
])('%j after %j is %s', (food, steps, shown, energy) => {
  const amount = new FoodAmount(food);
  // An empty step also matches, and stands for a cleared number field.
  for (const step of steps)
    if (/^\d*$/.test(step)) amount.portion = step;
    else amount.chooseUnit(step);
  expect(`${amount.portion} ${amount.unit}`).toBe(shown);
  expect(Math.round(Nutrition.calculate(amount.entry).calories!)).toBe(energy);
});

test('a spoon of an ingredient, which counted as water once, becomes grams by its food’s values', () => {
  // Two spoons hold 29.574 g as water. At the cereal's 3.78 kcal per gram, 30 g give 113.4.
  const spoons = { ...cereal, portion: 2, unit: 'tbsp', nutrition: { calories: 3.78 * 29.574 } };
  const amount = new FoodAmount(spoons);
  amount.whole = cereal;
  amount.chooseUnit('g');
  amount.portion = '30';
  expect(Math.round(Nutrition.calculate(amount.entry).calories!)).toBe(113);
});
