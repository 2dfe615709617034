/*
 * Follows ingredients and recipes from records to the form and back. Foods and saved meals become
 * ingredients with a weight, and `mealWeight` adds these up to the weight of a dish. `formOfMeal`
 * and `mealOfForm` work as a pair: the form is about the whole dish, while a saved recipe has the
 * portion and nutrition of one serving. The last tests cover recipes linked to a source, drafts
 * without pictures, and changes of unit.
 */
import { expect, test } from 'vitest';
import { resizeItem } from './amount';
import { localId, serverId } from './ids';
import {
  asIngredient,
  asOnePortion,
  withoutPictures,
  withPictures,
  withPieceWeight,
} from './ingredient';
import { isNewer, sourceNumber, updatedFromSource, webPageOf } from './linked-recipe';
import { cookedFrom, formOfMeal, mealOfForm, totalsOf, weightIn, type MealForm } from './meal-form';
import { mealWeight } from './meal-weight';
import type { Ingredient, MealDraft } from './records';

const of = (portion: number, unit = 'g', more: Partial<Ingredient> = {}): Ingredient => ({
  name: 'Something',
  nutrition: {},
  portion,
  unit,
  ...more,
});
const kcal = (calories: number, portion = 100, more: Partial<Ingredient> = {}) =>
  of(portion, 'g', { nutrition: { calories }, ...more });

// A cup counts as 240 g, a millilitre as 1 g, and a piece of unknown weight as 100 g. Units are
// matched with their case: 10 "oz" are 283.5 g, rounded to 284, but 3 "OZ" add just 3.
test.each([
  ['a stew', [of(200), of(1, 'cup'), of(2, 'kg')], 2440],
  ['eggs as the food says', [of(2, 'piece', { alt_units: [{ abbr: 'piece', grams: 55 }] })], 110],
  ['eggs that nobody has weighed', [of(2, 'piece')], 200],
  ['portions', [of(100, 'g', { quantity: 2 }), of(50, 'ml')], 250],
  ['a word of its own', [of(3, 'OZ')], 3],
  ['ounces', [of(10, 'oz')], 284],
])('%s weighs as much as is in it', (_, items, grams) => expect(mealWeight(items)).toBe(grams));

test('slices of a bread that is stored in grams have a weight, and can be changed to grams', () => {
  const bread = kcal(250);
  const slices = { portion: '2', unit: 'slice', quantity: '1' };
  // The bread doesn't say what a slice weighs, so its own portion of 100 g is stored as the weight
  // of one. That makes two slices 200 g, and lets the item return to grams: 50 g at 250 kcal per
  // 100 g are 125 kcal.
  const item = withPieceWeight(
    { ...bread, ...resizeItem(bread, slices, bread) } as Ingredient,
    bread,
  );
  expect(mealWeight([item])).toBe(200);
  const half = { portion: '50', unit: 'g', quantity: '1' };
  expect(resizeItem(item, half, item).nutrition).toEqual({ calories: 125 });
});

test('an ingredient takes the weight of a cup or a slice from its food', () => {
  const units = [
    { abbr: 'cup', grams: 37 },
    { abbr: 'slice', grams: 40 },
  ];
  const food = kcal(380, 100, { alt_units: units });
  // The food's 37 g for a cup win over the usual 240 g. It has no tablespoon, but the weight of
  // that is known anyway, so none is stored and two count as 30 g.
  const weights = ['cup', 'slice', 'tbsp'].map((unit) =>
    mealWeight([withPieceWeight(of(2, unit), food)]),
  );
  expect(weights).toEqual([74, 80, 30]);
});

test('confirming an ingredient’s amount unchanged changes nothing', () => {
  const item = kcal(50, 100, { quantity: 2 });
  const typed = { portion: '100', unit: 'g', quantity: '2' };
  // Nutrition belongs to one portion. Two portions of 100 g with 50 kcal each therefore become a
  // single one of 200 g with 100 kcal.
  const confirmed = asOnePortion({ ...item, ...resizeItem(item, typed) } as Ingredient);
  expect(confirmed).toMatchObject({ portion: 200, quantity: 1, nutrition: { calories: 100 } });
});

test('a cup of milk is understood without a density', () => {
  const milk = kcal(64, 100, { nutrition_basis: 'g' });
  const cup = resizeItem(milk, { portion: '1', unit: 'cup', quantity: '' }, milk);
  // At 64 kcal per 100 g, 151 kcal mean a cup of about 236 g. The 240 g that `mealWeight` counts
  // for a cup would give 154.
  expect(Math.round(cup.nutrition!.calories!)).toBe(151);
});

test('a saved meal as an ingredient has its whole weight, and isn’t taken for a food', () => {
  const porridge: MealDraft = {
    id: serverId(3),
    name: 'Porridge',
    nutrition: { calories: 340 },
    portion: 100,
    items: [kcal(190, 50), of(250, 'ml', { nutrition: { calories: 150 } })],
  };
  // The stored portion of 100 is ignored in favour of 50 g + 250 ml, and the energy is the sum of
  // 190 and 150 kcal. A recipe has a portion of its own, so the same object comes back below.
  const item = asIngredient(porridge);
  expect(item).toMatchObject({ portion: 300, unit: 'g', nutrition: { calories: 340 } });
  expect(item).not.toHaveProperty('id');
  expect(resizeItem(item, { portion: '150', unit: 'g', quantity: '1' }).nutrition).toEqual({
    calories: 170,
  });
  const recipe = { ...porridge, is_recipe: 1, portion: 80 };
  expect(asIngredient(recipe)).toBe(recipe);
});

/**
 * One of three servings of a dish with 1000 g and 600 kcal. The portion is left unrounded, so that
 * tests can compare it with the 333.3 that a person sees.
 */
const stew: MealDraft = {
  id: localId(1),
  name: 'Stew',
  is_recipe: true,
  servings: 3,
  unit: 'g',
  notes: '',
  imgUrl: '',
  favorite: 0,
  portion: 1000 / 3,
  nutrition: { calories: 200 },
  items: [kcal(600, 1000)],
};

// Each changed recipe has a value that calculating anew from its ingredients would replace, such
// as 900 g where they weigh 1000 g, or 0.1 kcal where they have 600.
test.each([
  ['a third of a dish', stew],
  ['an odd weight', { ...stew, portion: 333.3 }],
  ['no servings', { ...stew, servings: null, portion: 900, nutrition: { calories: 600 } }],
  ['values of its source', { ...stew, source_app: 'panvelo', nutrition: { calories: 0.1 } }],
])('a recipe with %s that is saved untouched stays as it is', (_, recipe) =>
  expect(mealOfForm(formOfMeal(recipe, true), recipe)).toMatchObject(recipe),
);

test('a serving that is shown as 333.3 g counts as a whole one', () =>
  expect(resizeItem(stew, { portion: '333.3', unit: 'g', quantity: '1' })).toMatchObject({
    portion: 333.3,
    nutrition: { calories: 200 },
  }));

/**
 * Saves the stew as a new recipe, without an id or an earlier record to compare with, and with a
 * weight of 900 g unless a case changes it.
 */
const saved = (changes: Partial<MealForm>) => {
  const { id: _, ...fresh } = stew;
  return mealOfForm({ ...formOfMeal(fresh, true), weight: '900', ...changes });
};
// 900 g and 600 kcal are divided by the servings. A negative number counts as 1, and an empty
// field is saved as null with the whole dish as the portion. Without a weight, the 1000 g of the
// ingredients are used, in grams whatever the unit was.
test.each([
  [{ servings: '3' }, { portion: 300, servings: 3, nutrition: { calories: 200 } }],
  [{ servings: '-3' }, { portion: 900, servings: 1 }],
  [{ servings: '' }, { portion: 900, servings: null, nutrition: { calories: 600 } }],
  [
    { weight: '', unit: 'oz', servings: '2' },
    { portion: 500, unit: 'g' },
  ],
  [{ isRecipe: false }, { nutrition: { calories: 600 }, is_recipe: false }],
])('with %j it is saved as %j', (changes, record) => expect(saved(changes)).toMatchObject(record));

// The source states 2000 kcal for the dish, although the ingredients add up to 1870. Saving
// divides this by four servings, and loading the saved recipe multiplies it again.
test('a linked recipe has the values of its source until an ingredient changes', () => {
  const rest = kcal(1500);
  const linked: MealDraft = {
    name: 'Pie',
    is_recipe: 1,
    servings: 4,
    source_app: 'panvelo',
    nutrition: { calories: 2000 },
    items: [rest, kcal(370, 50)],
  };
  const form = formOfMeal(linked, true);
  const first = mealOfForm(form, linked);
  expect(first.nutrition.calories).toBe(500);
  const again = formOfMeal({ ...first, id: localId(1) }, true);
  expect(totalsOf(again).calories).toBe(2000);

  // New ingredients end the source's values: (1500 + 3700) / 4 is 1300. The update brings back the
  // 2000 kcal and, as the ingredients now weigh 150 g instead of 600, a portion of 150 / 4.
  const richer = { ...again, ...cookedFrom([rest, kcal(3700, 500)], again) };
  expect(mealOfForm(richer, first).nutrition.calories).toBe(1300);
  expect(mealOfForm(updatedFromSource(richer, linked), first)).toMatchObject({
    portion: 37.5,
    nutrition: { calories: 500 },
  });
  // Here the ingredients weigh 150 g before and after, so a dish that somebody weighed at 120 g
  // keeps that weight.
  expect(updatedFromSource({ ...again, weight: '120' }, linked).weight).toBe('120');
});

test('a draft contains no pictures, and gets those back that are known', () => {
  // Both have the same name and no id, so the first is found for either of them. The second still
  // keeps "/a", because only a missing picture is filled in.
  const items = [
    of(1, 'g', { imgUrl: 'data:image/png;base64,AAAA' }),
    of(1, 'g', { imgUrl: '/a' }),
  ];
  const kept = withoutPictures(items);
  expect(JSON.stringify(kept)).not.toContain('data:');
  expect(withPictures(kept, items)).toEqual(items);
});

// A time without a zone is read as UTC, so the second pair is equal and not newer. A missing time
// becomes NaN, and comparing with that is false.
test('a recipe can be refreshed only if its source changed later', () => {
  expect(isNewer('2026-03-01T10:00:01.000Z', '2026-03-01 10:00:00')).toBe(true);
  expect(isNewer('2026-03-01T10:00:00Z', '2026-03-01 10:00:00')).toBe(false);
  expect(isNewer(undefined, '2026-03-01 10:00:00')).toBe(false);
});

test.each([
  ['recipe:12', '12'],
  ['recipe:12a', null],
  [null, null],
])('%s leads to recipe %s', (source_external_id, number) =>
  expect(sourceNumber({ source_app: 'panvelo', source_external_id })).toBe(number),
);

test('only a web address becomes a link', () => {
  expect(webPageOf('https://kitchen.example/1')).toBe('https://kitchen.example/1');
  expect(webPageOf('javascript:alert(1)')).toBeNull();
});

test.each([
  ['440', 'g', 'oz', '15.52'],
  ['15.52', 'oz', 'g', '440'],
  ['0.44', 'kg', 'lb', '0.97'],
  ['440', 'g', 'piece', '4'],
  ['16', 'g', 'oz', '16'],
  ['', 'g', 'oz', ''],
])('a dish of %s %s has for %s the weight %s', (weight, unit, chosen, shown) => {
  // Four servings of 110 g load as a dish of 440 g. That weight is converted to another unit of
  // weight, also when it is written as 0.44 kg. 16 g is not the loaded weight, so its figure stays
  // when the unit changes.
  const loaded = formOfMeal({ ...stew, portion: 110, servings: 4, unit: 'g' }, true);
  expect(weightIn(chosen, { ...loaded, weight, unit }, loaded)).toBe(shown);
});
