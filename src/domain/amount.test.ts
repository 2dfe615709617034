/*
 * Checks that an entry keeps plausible energy when its amount is changed, when its unit can't be
 * converted, and when a recipe is split into its ingredients. Most cases merge the changes from
 * resizeItem into the entry and compare rounded calories, often after several changes in a row. An
 * entry's nutrition is for one portion, and its quantity is multiplied in only when the energy is
 * calculated.
 */
import { expect, test } from 'vitest';
import { countedAs, resizeItem, splitRecipe } from './amount';
import { serverId } from './ids';
import { Nutrition } from './nutrition';
import type { DiaryItem, Ingredient, SplitItem } from './records';

const item = (more: Partial<DiaryItem>): DiaryItem => ({
  uuid: 'a',
  meal: 0,
  name: 'Soup',
  portion: 100,
  unit: 'g',
  quantity: 1,
  nutrition: { calories: 200 },
  ...more,
});
const kcal = (entry: SplitItem) => Math.round(Nutrition.calculate(entry).calories!);

const cola = { nutrition_basis: 'ml' as const, alt_units: [{ abbr: 'can', grams: 330 }] };

// Numbers may be typed with a decimal comma, as a sum or as a fraction: 120 + 30 g is 300 kcal a
// portion, and a quantity of 1/2 makes it 150. Empty, zero and negative values fall back to the
// stored portion and to one serving.
test.each([
  [{ portion: '150', unit: 'g', quantity: '2' }, undefined, 600],
  [{ portion: '4', unit: 'oz', quantity: '' }, undefined, 227],
  [{ portion: '', unit: 'g', quantity: '1,5' }, undefined, 300],
  [{ portion: '0', unit: 'g', quantity: '-1' }, undefined, 200],
  [{ portion: '120 + 30', unit: 'g', quantity: '1/2' }, undefined, 150],
  [{ portion: '1', unit: 'can', quantity: 1 }, cola, 660],
  [{ portion: '1', unit: 'Dose', quantity: 1 }, cola, 660],
  [{ portion: '1', unit: 'cup', quantity: 1 }, cola, 473],
])('%j makes the entry one of %4$d kcal', (amount, food, energy) => {
  const before = item({});
  const after = { ...before, ...resizeItem(before, amount, food) };
  expect(kcal(after)).toBe(energy);
  // The way back starts from the scaled nutrition, so a wrong factor in either direction would
  // show up here.
  const back = { portion: 100, unit: 'g', quantity: 1 };
  expect(kcal({ ...after, ...resizeItem(after, back, food) })).toBe(200);
});

const egg = { portion: 100, unit: 'g', nutrition: { calories: 155 } };
const eggs = { portion: 1, unit: 'piece', nutrition: { calories: 78 } };
const bread = { ...egg, nutrition: { calories: 250 }, alt_units: [{ abbr: 'slice', grams: 40 }] };
/**
 * A portion of "100 serving" is read as one serving, so 250 kcal are for one and not for a
 * hundred.
 */
const stew = { portion: 100, unit: 'serving', nutrition: { calories: 250 } };

/** Says what has no known weight, and as what it counts. */
const guessOf = (...args: Parameters<typeof countedAs>) => {
  const guess = countedAs(...args);
  const text = ({ portion, unit }: { portion: number; unit: string }) => `${portion} ${unit}`;
  return guess && `${text(guess.unknown)} as ${text(guess.portion)}`;
};

// Where no weight is known, the amount counts as portions: two pieces of egg are 2 × 155 kcal. A
// weight of something stored by the piece counts as one portion, so 60 g stay at 78 kcal. With a
// cup of 120 g, 8 tablespoons are 60 g, or 93 kcal.
test.each([
  [egg, 2, 'piece', 310, '1 piece as 100 g'],
  [egg, 1, 'serving', 155, null],
  [bread, 1, 'slice', 100, null],
  [bread, 2, 'piece', 500, '1 piece as 100 g'],
  [eggs, 3, 'slice', 234, '1 slice as 1 piece'],
  [eggs, 60, 'g', 78, '1 piece as 1 piece'],
  [{ ...eggs, unit: 'Stück' }, 2, 'piece', 156, null],
  [{ ...egg, alt_units: [{ abbr: 'cup', grams: 120 }] }, 8, 'tbsp', 93, null],
  [stew, 1, 'serving', 250, null],
  [stew, 2, 'piece', 500, '1 piece as 1 serving'],
  [{ ...eggs, portion: 2 }, 1, 'piece', 39, null],
])('of %j, %d %s has %d kcal', (food, portion, unit, energy, guess) => {
  const named = { name: 'Food', ...food };
  const amount = { portion: String(portion), unit, quantity: '1' };
  const entry = { ...named, ...resizeItem(named, amount, named) };
  expect(kcal(entry)).toBe(energy);
  expect(guessOf(named, unit, named)).toBe(guess);
  // Changing the amount back uses the food, too.
  const back = { portion: String(food.portion), unit: food.unit, quantity: '1' };
  // The stew is left out because its stored 100 would now be taken as typed: a hundred servings,
  // or 25000 kcal.
  if (food !== stew)
    expect(kcal({ ...entry, ...resizeItem(entry, back, named) })).toBe(food.nutrition.calories);
});

test('pieces that are changed to a weight use the food’s values, and stay the same without it', () => {
  const pieces = item({ portion: 2, unit: 'piece', nutrition: { calories: 310 } });
  const half = { portion: '50', unit: 'g', quantity: '1' };
  // The entry's 310 kcal are two portions of the food's 155, and 50 g are half a portion, so the
  // factor is 0.5 / 2 and 77.5 kcal round to 78.
  expect(kcal({ ...pieces, ...resizeItem(pieces, half, egg) })).toBe(78);
  // Without the food there is nothing to compare the weight with, so the factor is 1.
  expect(kcal({ ...pieces, ...resizeItem(pieces, half) })).toBe(310);
});

test('an emptied portion counts as the stored one, not as 100 pieces', () => {
  const pieces = item({ portion: 2, unit: 'piece' });
  const emptied = { portion: '', unit: 'piece', quantity: '' };
  expect(resizeItem(pieces, emptied)).toMatchObject({ portion: 2, nutrition: { calories: 200 } });
});

const flour = {
  name: 'Flour',
  portion: 200,
  unit: 'g',
  nutrition: { calories: 700 },
  server_id: serverId(7),
};
const oil = {
  name: 'Oil',
  portion: 10,
  quantity: 3,
  unit: 'ml',
  nutrition: { calories: 90 },
  id: serverId(4),
};
/**
 * Together they have 970 kcal, since the oil counts three times: 700 + 3 × 90. The amounts add up
 * to 200 + 3 × 10 = 230.
 */
const items: Ingredient[] = [flour, oil];

test('a third of a serving is written so that it can be read again', () => {
  const third = { portion: '100', unit: 'g', quantity: '1/3' };
  expect(resizeItem(item({}), third).quantity).toBe(0.3333);
});

test('a split recipe is replaced by its ingredients, each with its share', () => {
  // 115 of 230 g is a share of one half. The oil's quantity goes into its portion: 10 × 3 × 0.5 =
  // 15 ml, with quantity 1.
  const logged = item({ portion: 115, quantity: 1, nutrition: { calories: 485 } });
  const parts = splitRecipe(logged, { items, portion: 230, unit: 'g' }, 'now', 'phone');
  expect(parts).toEqual([
    {
      name: 'Flour',
      portion: 100,
      unit: 'g',
      quantity: 1,
      nutrition: { calories: 350 },
      food_server_id: serverId(7),
      addedAt: 'now',
    },
    {
      id: 4,
      name: 'Oil',
      portion: 15,
      unit: 'ml',
      quantity: 1,
      nutrition: { calories: 135 },
      food_server_id: 4,
      addedAt: 'now',
    },
  ]);
});

// With equal units the share comes from the amounts: 80 of 3 × 80 g is a third. An ounce or a bowl
// doesn't match the recipe's grams, so the logged energy is divided by the recipe's 970 kcal
// instead.
test.each([
  [
    'a serving of three',
    { portion: 80, unit: 'g', servings: 3 },
    { portion: 80, quantity: 1 },
    970 / 3,
  ],
  ['two of them', { portion: 80, unit: 'g', servings: 3 }, { portion: 80, quantity: 2 }, 970 / 3],
  ['a logged ounce', { portion: 230, unit: 'g' }, { portion: 1, unit: 'oz' }, 119.6],
  ['a bowl', { portion: 230, unit: 'g' }, { portion: 1, unit: 'bowl' }, 300],
  ['a trace', { portion: 230, unit: 'g' }, { portion: 0.1 }, 970 / 2300],
])('splitting %s leaves the energy of the day as it was', (_, recipe, amount, calories) => {
  const logged = item({ ...amount, nutrition: { calories } });
  const split = { ...logged, _splitItems: splitRecipe(logged, { items, ...recipe }, 'now') };
  expect(Nutrition.calculate(split).calories).toBeCloseTo(Nutrition.calculate(logged).calories!, 6);
  // A trace would round the flour's 0.087 g down fairly little but the oil's 0.013 ml to zero, so
  // portions stop at 0.1 while the nutrition keeps the exact share.
  expect(Math.min(...split._splitItems.map(({ portion }) => portion!))).toBeGreaterThanOrEqual(0.1);

  // The quantity stays as it was, because the parts already contain it. Only the portion's factor
  // of 2 may reach them.
  const twice = { portion: amount.portion * 2, unit: split.unit!, quantity: split.quantity! };
  const doubled = { ...split, ...resizeItem(split, twice) };
  expect(kcal(doubled)).toBe(Math.round(2 * Nutrition.calculate(logged).calories!));
});

test('a weight never counts as a number of eggs, however often an entry is corrected', () => {
  let entry: DiaryItem = item({ ...eggs, name: 'Egg' });
  for (const [portion, unit, energy] of [
    ['1', 'g', 78],
    ['60', 'g', 78],
    ['120', 'g', 78],
    ['2', 'piece', 156],
    ['60', 'g', 78],
  ] as const) {
    // Each step starts from the result of the last one, so an error would add up. From 120 g to 2
    // pieces, the entry's own 78 kcal show that it was one portion, which gives 156.
    entry = { ...entry, ...resizeItem(entry, { portion, unit, quantity: '1' }, eggs) };
    expect([portion, unit, kcal(entry)]).toEqual([portion, unit, energy]);
  }
  expect(guessOf(entry, 'g', eggs)).toBe('1 piece as 1 piece');
});

const cup = { portion: 1, unit: 'cup', nutrition: { calories: 140 } };
// Passing null for the food marks it as lost. Volumes still convert among themselves, so 8
// tablespoons are half a cup, and 200 ml to 100 g counts a millilitre as a gram. Between a cup and
// a weight nothing is known, so the energy stays at 140 kcal.
test.each([
  [cup, 37, 'g', 140, '1 cup as 1 cup'],
  [cup, 2, 'cup', 280, null],
  [cup, 8, 'tbsp', 70, null],
  [cup, 236.588, 'ml', 140, null],
  [{ ...cup, portion: 37, unit: 'g' }, 1, 'cup', 140, '1 cup as 37 g'],
  [{ ...cup, portion: 200, unit: 'ml' }, 100, 'g', 70, null],
])('without its food, %j becomes %d %s with %d kcal', (entry, portion, unit, energy, guess) => {
  const before = item(entry);
  const amount = { portion: String(portion), unit, quantity: '1' };
  expect(kcal({ ...before, ...resizeItem(before, amount, null) })).toBe(energy);
  expect(guessOf(before, unit, null)).toBe(guess);
});

const cereal = {
  ...egg,
  nutrition: { calories: 380, fat: 5 },
  alt_units: [{ abbr: 'cup', grams: 37 }],
};
test.each([
  ['a spoon, which counted as water', { portion: 2, unit: 'tbsp' }, 29.574],
  ['a slice, which counted as 100 g', { portion: 2, unit: 'slice' }, 200],
  ['a cup, which weighed more', { portion: 1, unit: 'cup' }, 45],
])('%s when it was logged is corrected by what it was', (_, amount, grams) => {
  // The entry holds the values of what it weighed when logged, which differs from what the food
  // says now: a cup is 37 g there, but 45 g here. Both nutrients must give the same number of
  // portions, or the entry's own values wouldn't be used.
  const nutrition = { calories: 3.8 * grams, fat: 0.05 * grams };
  const entry = item({ ...amount, nutrition });
  const food = { ...cereal, alt_units: [...cereal.alt_units, { abbr: 'Scheibe', grams: 45 }] };
  const corrected = (portion: number, unit: string) =>
    kcal({ ...entry, ...resizeItem(entry, { portion, unit, quantity: 1 }, food) });
  // For the cup, 171 kcal are 0.45 portions and 30 g are 0.3, so 171 × 0.3 / 0.45 = 114.
  expect(corrected(30, 'g')).toBe(114);
  // Within one unit only the amounts are compared, so twice as many have twice the logged energy.
  expect(corrected(2 * amount.portion, amount.unit)).toBe(Math.round(7.6 * grams));
});
