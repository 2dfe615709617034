/*
 * Checks how a recipe is brought to one serving by weight, how an imported record is matched with
 * the person's own, and which fields survive when a known record is renewed.
 */
import { expect, test } from 'vitest';
import { localId } from './ids';
import { importedRecipe, ownCopyOf, renewed } from './panvelo-import';
import type { Food, MealDraft } from './records';

const recipe = (items: object[], more: Partial<MealDraft> = {}) =>
  importedRecipe({ name: 'Pasta', items, nutrition: { calories: 1800 }, ...more } as MealDraft);

// The dish is weighed, then divided by its servings. In the first row 2 × 250 g + 400 g = 900 g,
// and a quarter is 225 g. Cups and pieces have no known weight, so the total falls back to 100 g.
// 1 KG and 8 oz make 1226.8 g, rounded to 1227 before halving.
test.each([
  [
    [
      { portion: 250, unit: 'g', quantity: 2 },
      { portion: 400, unit: 'g' },
    ],
    4,
    225,
    450,
  ],
  [
    [
      { portion: 2, unit: 'cup' },
      { portion: 3, unit: 'piece' },
    ],
    4,
    25,
    450,
  ],
  [
    [
      { portion: 1, unit: 'KG' },
      { portion: 8, unit: 'oz' },
    ],
    2,
    613.5,
    900,
  ],
  [[], null, 100, 1800],
])('%j in %s servings: %s g each', (items, servings, portion, calories) => {
  expect(recipe(items, { servings, unit: 'serving' })).toMatchObject({
    portion,
    unit: 'g',
    nutrition: { calories },
  });
});

test('an ingredient is matched by its source, or else by its barcode', () => {
  const own = [
    { id: localId(1), source_app: 'panvelo', source_external_id: 'pantry:1', favorite: 1 },
    { id: localId(2), barcode: '0036' },
  ] as Food[];
  const food = (more: object) => ({ name: 'Oats', nutrition: {}, ...more });
  const known = { source_app: 'panvelo', source_external_id: 'pantry:1', barcode: '36' };
  // This record fits both own foods, and the source wins over the barcode.
  expect(ownCopyOf(food(known), own)).toEqual({ known: own[0] });
  expect(ownCopyOf(food({ barcode: '36' }), own)).toEqual({ sameBarcode: own[1] });
  expect(ownCopyOf(food({}), own)).toBeNull();
  // The person's food has no notes, so the imported ones fill the gap.
  expect(renewed(own[0]!, food({ notes: 'New' }))).toMatchObject({ favorite: 1, notes: 'New' });
});

test('a new version brings its values, and what the person has added to theirs stays', () => {
  const added = { notes: 'Soak first', favorite: 1, alt_units: [{ abbr: 'scoop', grams: 30 }] };
  const own = { id: localId(1), name: 'Lentil', imgUrl: 'mine.jpg', nutrition: {}, ...added };
  const news = { name: 'Red Lentils', imgUrl: '', notes: '', nutrition: { calories: 352 } };
  expect(renewed(own, { ...news, alt_units: [], favorite: 0 })).toEqual({
    ...own,
    name: 'Red Lentils',
    nutrition: { calories: 352 },
  });
  // Many recipes have no values, and so people add them.
  const typed = { ...own, portion: 350, unit: 'g', nutrition: { calories: 420 } };
  // Without a positive nutrient, the portion and unit say nothing either, so the typed 350 g and
  // 420 kcal stay.
  const blank = { name: 'Lentil', portion: 100, unit: 'serving', nutrition: { calories: 0 } };
  expect(renewed(typed, blank)).toEqual(typed);
  const there = 'https://recipes.example/uploads/pie.webp';
  const mine = '/uploads/1767225600000-0123456789abcdef.jpg';
  const pictured = (imgUrl: string) => renewed({ ...own, imgUrl }, { ...news, imgUrl: there });
  // Only a picture whose file name is that of an upload is kept; one from elsewhere gives way to
  // the new address.
  expect([mine, 'https://recipes.example/old.webp'].map((url) => pictured(url).imgUrl)).toEqual([
    mine,
    there,
  ]);
});
