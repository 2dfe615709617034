/*
 * Gives amountSaid foods that are stored by weight, volume or piece, each with a spoken amount,
 * and compares the calories of the entry that comes back. A row expects null where nothing tells
 * how much was eaten. The foods differ in the fields that choose the branch: the stored portion,
 * the unit, the alternative units and the density.
 */
import { expect, test } from 'vitest';
import { amountSaid, type AmountSaid } from './amount-said';
import { Nutrition } from './nutrition';
import type { FoodDraft } from './records';

const food = (portion: number, unit: string, calories: number, more = {}): FoodDraft => ({
  name: 'Food',
  portion,
  unit,
  nutrition: { calories },
  ...more,
});
const rice = food(50, 'g', 200);
const chicken = food(4, 'oz', 187);
/**
 * Two slices are 80 g of the stored 100 g, so 200 of 250 kcal, whether the 2 is said as portion or
 * as quantity.
 */
const bread = food(100, 'g', 250, { alt_units: [{ abbr: 'slice', grams: 40 }] });
/**
 * A stored weight other than 100 g may count as one piece. Butter, at exactly 100 g, gives null
 * for a piece.
 */
const apple = food(150, 'g', 78);
const egg = food(1, 'piece', 90);
const butter = food(100, 'g', 588);
/**
 * A tablespoon is a sixteenth of this cup: 7.5 g, or 27 kcal.
 */
const flour = food(100, 'g', 364, {
  nutrition_basis: 'g',
  alt_units: [{ abbr: 'cup', grams: 120 }],
});
/**
 * 92 g divided by the density are 100 ml, the whole portion.
 */
const oil = food(100, 'ml', 828, { nutrition_basis: 'ml', density_g_ml: 0.92 });

test.each<[string, FoodDraft, AmountSaid, number | null]>([
  ['a serving', rice, {}, 200],
  ['grams, some times', rice, { portion: 150, quantity: 2 }, 1200],
  ['grams of what is kept by the ounce', chicken, { portion: 200 }, 330],
  ['ounces, in full', chicken, { portion: 8, unit: 'Ounces' }, 374],
  ['slices as an amount', bread, { portion: 2, unit: 'slices' }, 200],
  ['slices that are counted', bread, { unit: 'slice', quantity: 2 }, 200],
  ['pieces of what has none', apple, { portion: 2, unit: 'piece' }, 156],
  ['a unit without a number', apple, { unit: 'g' }, 78],
  ['grams that are counted', apple, { unit: 'grams', quantity: 300 }, 156],
  ['slices by number', bread, { quantity: 2 }, 200],
  ["the food's own unit", egg, { portion: 2, unit: 'pieces' }, 180],
  ['eggs by number', egg, { quantity: 2 }, 180],
  ['grams of eggs, which nobody has weighed', egg, { portion: 200 }, null],
  ['a spoonful without a density', butter, { portion: 1, unit: 'tbsp' }, 87],
  ['a spoon of what is weighed by the cup', flour, { portion: 1, unit: 'tbsp' }, 27],
  ['a glass of wine that is kept by the glass', food(125, 'ml', 106), { unit: 'glass' }, 106],
  ['a glass from a bottle', food(500, 'ml', 210), { portion: 1, unit: 'glass' }, 101],
  ['an apple, of which one is a portion', apple, { quantity: 1 }, 78],
  ['a pat of butter, of which nobody knows the weight', butter, { quantity: 1 }, null],
  ['almonds by number, of which nobody knows the weight', butter, { quantity: 10 }, null],
  ['grams of a light oil', oil, { portion: 92 }, 828],
])('%s', (_, kept, said, kcal) => {
  const entry = amountSaid(kept, said);
  expect(entry && Math.round(Nutrition.calculate(entry).calories!)).toBe(kcal);
});
