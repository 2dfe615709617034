/*
 * Checks how records from Open Food Facts, FoodData Central and recipe servers become foods of the
 * app, and how a refresh or prepared values change a form that is filled in already. Most tests
 * put a small record through a mapper and compare numbers that can be worked out by hand: amounts
 * are scaled to 100 g, to a serving or to a whole dish, and units are converted on the way. The
 * rest cover choices, such as which name, hit or kind of record comes first. The tests share no
 * state that changes.
 */
import { expect, test } from 'vitest';
import { formOf } from '../food-form';
import { offNutrimentsFromInputSets, roundSignificant } from './off-input-sets';
import { mapOffProduct, pickOffProductName, type OffProduct } from './off-product';
import { rankSearchResults } from './off-ranking';
import { applyOffRefresh, applyPreparedValues, offNutritionStatus } from './off-refresh';
import type { FoundFood } from './found-food';
import { mapMealieRecipe, mapPanveloRecipe } from './recipe-servers';
import { mapUsdaFood, sortUsdaByDataType } from './usda-food';

const wishes = { language: 'en', perServing: false };
/**
 * The product is spread last, so a test can replace the code or the name. The `!` holds as long as
 * the mapper accepts the product.
 */
const map = (product: OffProduct, more = {}) =>
  mapOffProduct({ code: '1', product_name: 'Soup', ...product }, { ...wishes, ...more })!;

test('values for 30 g are converted to 100 g', () => {
  const nutrients = {
    'energy-kcal': { value: 100, unit: 'kcal' },
    fat: { value: 3, unit: 'g' },
    sodium: { value: 480, unit: 'mg' },
    'vitamin-d': { value: 120, unit: 'IU' },
    'vitamin-c': { value: 15, unit: '% DV' },
    sugars: { value: 1, unit: 'spoons' },
  };
  const set = { preparation: 'as_sold', per: 'serving', per_quantity: 30, per_unit: 'g' };
  const later = { ...set, source: 'usda', per: '100g', per_quantity: 100 };
  // The sets are given in the wrong order on purpose: packaging ranks before USDA. The set for 1 g
  // is left out, because amounts below 5 don't count as measured.
  const { nutriments, per } = offNutrimentsFromInputSets(
    {
      input_sets: [
        { ...later, nutrients: { sugars: { value: 9, unit: 'g' } } },
        { ...set, source: 'packaging', nutrients },
        { ...set, source: 'packaging', per_quantity: 1, nutrients: { fat: { value: 9 } } },
      ],
    },
    30,
  )!;
  expect(per).toBe('100g');
  // "spoons" can't be read, and the packaging is the better source. So sugars stay unknown, and
  // the 9 g of the USDA set don't step in.
  expect(nutriments).not.toHaveProperty('sugars_100g');
  const { food } = map({ nutriments });
  // For 100 g the amounts are divided by 0.3: 100 kcal gives 333.3 and 3 g of fat give 10. 480 mg
  // of sodium become 1.6 g, and times 2.5 that is 4 g of salt. 15 % of the daily value becomes 50
  // %, which is 30 if the whole is 60.
  expect(food.nutrition).toMatchObject({ calories: 333.3, fat: 10, salt: 4, 'vitamin-c': 30 });
  // 120 IU for 30 g are 400 IU for 100 g, and 40 IU of vitamin D are 1 µg.
  expect(food.nutrition['vitamin-d']).toBeCloseTo(10);
});

// 0.125 and 0.375 are exact halves in binary, so they go to the even digits 12 and 38. 1.005 is
// stored as slightly less than it looks, so it is no half and is rounded down.
test.each([
  [0.125, 2, 0.12],
  [0.375, 2, 0.38],
  [1.005, 3, 1],
  [123456, 3, 123000],
  [-0.0456, 2, -0.046],
  [0, 3, 0],
])('%s to %s digits is %s', (value, digits, rounded) => {
  expect(roundSignificant(value, digits)).toBe(rounded);
});

test('energy in kilojoules, numbers as text and the new name of vitamin B3 are understood', () => {
  const nutriments = {
    energy_100g: '836',
    'energy-kcal_100g': 500,
    'energy-kcal_modifier': '~',
    sodium_100g: 0.4,
    'vitamin-pp_100g': 0.016,
  };
  const { food, info } = map({ nutriments, nutrition_data_per: '100ml', serving_quantity: 250 });
  // 836 kJ / 4.184 is 199.8 kcal, so the 500 kcal marked "~" are not used. 0.4 g of sodium are 400
  // mg and make 1 g of salt, and 0.016 g of vitamin PP are 16 mg of B3.
  expect(food.nutrition).toMatchObject({ calories: 199.8, sodium: 400, salt: 1, b3: 16 });
  // The values are for 100 ml, but the portion stays in grams and only `nutrition_basis` tells the
  // difference. The serving of 250 is ignored because `perServing` is false.
  expect(food).toMatchObject({ portion: 100, unit: 'g', nutrition_basis: 'ml' });
  expect(info.present).toEqual(expect.arrayContaining(['calories', 'salt', 'sodium', 'b3']));
});

test('the serving size is taken if it is wanted and known', () => {
  const serving = { serving_quantity: '25', serving_size: '1 Scheibe (25 g)' };
  const nutriments = { 'energy-kcal_serving': 60, 'energy-kcal_100g': 240 };
  const { food } = map({ ...serving, nutriments }, { perServing: true });
  expect(food).toMatchObject({ portion: 25, nutrition: { calories: 60 } });
  expect(food.alt_units).toEqual([{ abbr: 'scheibe', grams: 25 }]);
  // Without values for a serving the portion falls back to 100, even though a serving was wished
  // for and its size is known.
  const without = map(
    { ...serving, nutriments: { 'energy-kcal_100g': 240 } },
    { perServing: true },
  );
  expect(without.food).toMatchObject({ portion: 100, nutrition: { calories: 240 } });
});

// The weight of one is the quantity divided by the count: 30 g for 3/4 cup gives 40 g, and 55 g
// for 1 1/2 cups gives 36.67 g. Names of known measures are unified across languages, others are
// kept in lower case. The rows without a third value expect no unit, for example because the count
// is a range, there is a sum, or the text holds nothing but a measure.
test.each<[string, number, object?]>([
  ['2 biscuits (25 g)', 25, { abbr: 'biscuits', grams: 12.5 }],
  ['1,5 slices (45 g)', 45, { abbr: 'slices', grams: 30 }],
  ['1 cup (37 g)', 37, { abbr: 'cup', grams: 37 }],
  ['2 cups (85 g)', 85, { abbr: 'cup', grams: 42.5 }],
  ['3/4 cup (30 g)', 30, { abbr: 'cup', grams: 40 }],
  ['1 1/2 Tassen (60g)', 60, { abbr: 'cup', grams: 40 }],
  ['2 cucharadas (30 g)', 30, { abbr: 'tbsp', grams: 15 }],
  ['1 чайная ложка (5 г)', 5, { abbr: 'tsp', grams: 5 }],
  ['½ TL (2 g)', 2, { abbr: 'tsp', grams: 4 }],
  ['30 g (3/4 cup)', 30, { abbr: 'cup', grams: 40 }],
  ['4 galletas (25 g)', 25, { abbr: 'galletas', grams: 6.25 }],
  ['1-1/2 cups (55 g)', 55, { abbr: 'cup', grams: 36.67 }],
  ['⅛ tsp (0.25 g)', 0.25, { abbr: 'tsp', grams: 2 }],
  ['1 cuillère à soupe (15 g)', 15, { abbr: 'tbsp', grams: 15 }],
  ['2 gehäufte EL (30 g)', 30, { abbr: 'tbsp', grams: 15 }],
  ['1 cucharada de postre (10 g)', 10, { abbr: 'cucharada de postre', grams: 10 }],
  ['1 large egg (50 g)', 50, { abbr: 'egg', grams: 50 }],
  ['1/8 of pizza (50 g)', 50, { abbr: 'pizza', grams: 400 }],
  ['1/4 de pizza (100 g)', 100, { abbr: 'pizza', grams: 400 }],
  ['330 ml can', 330, { abbr: 'can', grams: 330 }],
  ['45 g pro Scheibe', 45, { abbr: 'scheibe', grams: 45 }],
  ['2 x 25 g slices', 50, { abbr: 'slices', grams: 25 }],
  ['1 порция - 40 г', 40, { abbr: 'порция', grams: 40 }],
  ['30 g + 1/2 cup milk', 30],
  ['2-3 biscuits (30 g)', 30],
  ['2 x 25 g', 50],
  ['1 cup (240 ml)', 240],
  ['100 g (3.5 oz)', 100],
  ['1 cup', 240],
  ['33 cl', 330],
  ['3 dl', 300],
  ['0,33 l', 330],
  ['12 fl oz', 355],
  ['12 OZA', 355],
  ['250 MLT', 250],
  ['30 gr', 30],
  ['30 GRM', 30],
  ['30 grammes', 30],
])('a serving of "%s" tells what one is', (serving_size, serving_quantity, unit) => {
  expect(map({ serving_size, serving_quantity }).food.alt_units?.[0]).toEqual(unit);
});

test('a product that only has values as prepared is marked so', () => {
  const nutriments = { 'energy-kcal_prepared_100g': 41, fat_prepared_100g: 1.2 };
  const { food, info } = map({ nutriments, nutrition_data_prepared_per: '100ml' });
  expect(info).toMatchObject({ present: [], preparedOnly: true, prepared: { unit: 'ml' } });
  expect(offNutritionStatus(food, info)).toBe('prepared');
  // The same food with an id counts as "ok", so the warning is for foods that aren't saved yet.
  expect(offNutritionStatus({ ...food, id: 3 as never }, info)).toBe('ok');
  // Pure fat has about 900 kcal in 100 g, so 901 can't be right.
  const heavy = { ...info, prepared: { ...info.prepared!, nutrition: { calories: 901 } } };
  expect(offNutritionStatus(food, heavy)).toBe('implausible');

  const once = applyPreparedValues(formOf(food), info, 'As prepared.');
  // Applying the values a second time must change nothing, and above all must not add the note
  // again.
  const twice = applyPreparedValues(once.form, info, 'As prepared.');
  expect(twice).toMatchObject({ reason: 'up_to_date', form: { notes: 'As prepared.' } });
  expect(twice.form.values.calories).toBe('41');
});

// A blank name counts as missing. Then the name in the wished language is next, then other
// languages, where French comes before Italian even if it is listed later, and then the generic
// name. A name that isn't text is ignored.
test.each([
  ['de', { product_name: '', product_name_de: 'Suppe', lang: 'fr' }, 'Suppe'],
  ['en', { product_name: 'Soup', product_name_en: 'Broth' }, 'Soup'],
  ['en', { product_name: ' ', product_name_it: 'Zuppa', product_name_fr: 'Soupe' }, 'Soupe'],
  ['en', { generic_name: 'Food' }, 'Food'],
  ['en', { product_name: 5 }, ''],
])('in %s the name of %j is %s', (language, product, name) => {
  expect(pickOffProductName(product, language)).toBe(name);
});

test('of equally good hits the one with a picture comes first', () => {
  const entry = (name: string, score?: number, imgUrl = '') => ({
    food: { name, imgUrl, nutrition: {} } as FoundFood,
    score,
  });
  const names = (entries: ReturnType<typeof entry>[], fromMirror = false) =>
    rankSearchResults(entries, { fromMirror }).map(({ name }) => name);
  // 9 is close enough to 10 for the picture to decide, but 8.9 is not.
  expect(names([entry('a', 10), entry('b', 9, 'x'), entry('c', 8.9, 'x')])).toEqual([
    'b',
    'a',
    'c',
  ]);
  // A hit of the mirror without a score stays behind one with a score, in spite of its picture.
  expect(names([entry('a', 10), entry('b', undefined, 'x')], true)).toEqual(['a', 'b']);
});

// The new values are for 100 g and are scaled to the portion in the form: 250 ml give 40 × 2.5 =
// 100, with 1 ml taken as 1 g, and a cup of 37 g gives 14.8. A piece has no known weight, so its
// calories are left alone.
test.each([
  ['100 g against 250 ml', { portion: 250, unit: 'ml' }, 'updated', '100'],
  ['an equal value', { portion: 100, unit: 'g', nutrition: { calories: 40 } }, 'up_to_date', '40'],
  ['another kind of unit', { portion: 1, unit: 'piece' }, 'units_differ', undefined],
  [
    'a cup of its own',
    { portion: 1, unit: 'cup', alt_units: [{ abbr: 'cup', grams: 37 }] },
    'updated',
    '14.8',
  ],
])('a refresh of %s', (_, food, reason, calories) => {
  const product = { name: 'New', portion: 100, unit: 'g', nutrition: { calories: 40 } };
  const result = applyOffRefresh(formOf(food), { ...product, present: ['calories'] });
  expect([result.reason, result.form.values.calories]).toEqual([reason, calories]);
  // The name is taken over in every case, even if the units differ.
  expect(result.form.name).toBe('New');
});

test('values of FoodData Central are always for 100 g', () => {
  const nutrients = (values: Record<number, number>) =>
    Object.entries(values).map(([id, value]) => ({ nutrientId: Number(id), value }));
  const granola = mapUsdaFood({
    description: ' Granola ',
    foodNutrients: nutrients({ 1008: 450, 1005: 60, 1079: 8 }),
  });
  // Fiber (1079) is taken off the carbohydrates (1005): 60 - 8 = 52. Kilojoules are worked out as
  // 450 × 4.184.
  expect(granola.nutrition).toMatchObject({ calories: 450, carbohydrates: 52, kilojoules: 1882.8 });
  const energy = (values: Record<number, number>) =>
    mapUsdaFood({ foodNutrients: nutrients(values) }).nutrition.calories;
  // If both energy values are there, 2048 wins over 2047. If there are only kilojoules, 1046 /
  // 4.184 gives 250 kcal.
  expect([energy({ 2047: 64.7, 2048: 58.2 }), energy({ 1062: 1046 })]).toEqual([58.2, 250]);
  const { unit, nutrition } = mapUsdaFood({
    servingSizeUnit: 'MLT',
    foodNutrients: nutrients({ 1110: 40 }),
  });
  expect([unit, nutrition['vitamin-d']]).toEqual(['ml', 1]);
  const types = ['Branded', 'New', 'Foundation'].map((dataType) => ({ dataType }) as FoundFood);
  // A type that isn't known goes to the end.
  expect(sortUsdaByDataType(types).map(({ dataType }) => dataType)).toEqual([
    'Foundation',
    'Branded',
    'New',
  ]);
});

test('a recipe’s values are converted from one serving to the whole dish', () => {
  const nutrition = { calories: 500, sodium: 400 };
  const recipe = mapPanveloRecipe({ id: 7, servings: '4', nutrition, items: null });
  expect(recipe).toMatchObject({ servings: 4, items: [], source_external_id: 'recipe:7' });
  // 400 mg of sodium for one of 4 servings are 1.6 g for the dish, which is 4 g of salt.
  // `_derived` marks that the salt was calculated and not stated.
  expect(recipe.nutrition).toMatchObject({ calories: 2000, salt: 4, _derived: { salt: true } });
});

test('amounts that people have typed into recipes are understood', () => {
  const typed = { calories: '1 250 kcal', fatContent: '12,5', proteinContent: '7.5g' };
  const { nutrition } = mapMealieRecipe({ slug: 'pie', nutrition: typed }, '');
  // The space in "1 250" groups the digits, and the comma in "12,5" is a decimal sign. A value
  // that is missing becomes 0.
  expect(nutrition).toMatchObject({ calories: 1250, fat: 12.5, proteins: 7.5, fiber: 0 });
});
