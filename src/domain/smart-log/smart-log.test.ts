/*
 * Follows a spoken meal through the functions that interpret it: reading the model's answer,
 * finding the meal it belongs to, finding the foods or saved meals, and turning the amount into
 * millilitres or the food's own unit. Most checks are tables whose rows hold an input and the
 * exact result, so a new case is usually one more row. The last table also runs product data
 * through `mapOffProduct`, so it covers how a packet's serving text and the spoken amount work
 * together.
 */
import { expect, test } from 'vitest';
import { mapOffProduct } from '../food-sources/off-product';
import type { FoodDraft } from '../records';
import { pintIn } from '../usual-units';
import { initialQuantity } from './amount';
import { readAnswer } from './answer';
import { foodsSaid, mealsSaid } from './matches';
import { resolveMealSlot } from './meal-word';
import { waterSaid } from './water';

/**
 * What an entry with nothing but a name becomes. Rows that expect it unchanged therefore check the
 * defaults too.
 */
const egg = { name: 'egg', quantity: 1, unit: null, kind: 'food' };

// Bad details are repaired, but a bad form is refused. A quantity of -2 becomes 1, the kind "bird"
// becomes "food", and entries without a name are dropped. Text before JSON that has no fence makes
// `JSON.parse` throw, and "null" parses but can't be destructured; both end in the `catch` and
// give null.
test.each([
  ['{"meal":" Lunch ","items":[{"name":" egg "}]}', { meal: 'Lunch', items: [egg] }],
  ['```json\n{"items":[{"name":"egg"}]}\n```', { meal: null, items: [egg] }],
  [
    '{"meal":"","items":[{"name":"egg","quantity":-2,"unit":"","kind":"bird"},null,{"name":""}]}',
    { meal: null, items: [egg] },
  ],
  [
    '{"items":[{"name":"egg","quantity":"1/2"}]}',
    { meal: null, items: [{ ...egg, quantity: 0.5 }] },
  ],
  ['{"items":[{"name":"egg","quantity":"2-3"}]}', { meal: null, items: [{ ...egg, quantity: 2 }] }],
  ['{"meal":"Lunch"}', { meal: 'Lunch', items: [] }],
  ['Here it is: {"items":[]}', null],
  ['null', null],
])('a model answers %s', (answer, expected) => {
  expect(readAnswer(answer)).toEqual(expected);
});

const usual = ['Breakfast', 'Lunch', 'Dinner', 'Snacks'];
// The number is a place in the list, counted from 0. "brunch" reaches Lunch by its synonyms.
// "Snack" is part of three names of equal length, and the stable sort leaves "Snack 1" in front,
// at place 3. "Late evening" doesn't start with a synonym of dinner, so only the last, loosest
// comparison finds it.
test.each([
  ['dinner', usual, 2],
  ['brunch', usual, 1],
  ['tea', usual, null],
  [null, usual, null],
  ['Snack', ['Breakfast', 'Lunch', 'Dinner', 'Snack 1', 'Snack 2', 'Snack 3'], 3],
  ['breakfast', ['Morning', 'Noon', 'Evening'], 0],
  ['dinner', ['Early', 'Late evening'], 1],
])('"%s" among %j', (word, names, place) => {
  expect(resolveMealSlot(word, names)).toBe(place);
});

const food = (name: string, more: Partial<FoodDraft> = {}) => ({ name, nutrition: {}, ...more });
const named = (found: readonly FoodDraft[]) => found.map(({ name }) => name);

test('foods that are eaten often are found first, and each spoken word has to match', () => {
  const often = food('Fjord Yogurt Natural', { usage_count: 5 });
  const brand = food('Natural', { brand: 'Yogurt Works' });
  const foods = [food('Frozen Yogurt'), food('Peas'), food('Yogurt'), often, brand];
  // Being eaten often outranks an exact name, so the food with 5 uses precedes "Yogurt". "Natural"
  // is here through its brand and precedes "Frozen Yogurt".
  expect(named(foodsSaid(foods, 'yogurt', 'en'))).toEqual([
    'Fjord Yogurt Natural',
    'Yogurt',
    'Natural',
    'Frozen Yogurt',
  ]);
  // The words may be spread over both texts: the second food has "Natural" in its name and
  // "Yogurt" in its brand.
  expect(named(foodsSaid(foods, 'yogurt natural', 'en'))).toEqual([
    'Fjord Yogurt Natural',
    'Natural',
  ]);
  expect(foodsSaid(foods, 'pear', 'en')).toEqual([]);
});

// The rows set a food apart from others that merely contain it or begin alike: "Salad with egg"
// and "Eggplant" aren't eggs. An adjective or a size such as "25 g" does no harm, and neither do
// inflected forms or another word order.
test.each([
  ['en', 'eggs', ['Egg, boiled', 'Egg noodles', 'Eggplant'], ['Egg, boiled']],
  ['en', 'eggs', ['Large Egg', 'Egg noodles', 'Salad with egg'], ['Large Egg']],
  ['en', 'almonds', ['Almond drink', 'Almond 25 g'], ['Almond 25 g']],
  ['de', 'Eier', ['Eis', 'Ei Größe M', 'Salat mit Ei', 'Brei'], ['Ei Größe M']],
  ['es', 'naranjas', ['Zumo de naranja', 'Naranja'], ['Naranja']],
  ['ru', 'ржаного хлеба', ['Хлеб', 'Хлеб ржаной', 'Сухари из хлеба'], ['Хлеб ржаной']],
  ['ru', 'творога', ['Пирог с творогом', 'Домашний творог 5%'], ['Домашний творог 5%']],
])('in "%s", somebody had "%s" and has %j', (language, said, names, found) => {
  const foods = names.map((name) => food(name));
  expect(named(foodsSaid(foods, said, language))).toEqual(found);
  // Foods and saved meals must agree. Each row leaves a single name, so their different rankings
  // play no part here.
  expect(named(mealsSaid(foods, said, language))).toEqual(found);
});

test('a whole word comes before parts of words, and letters within a word don’t count', () => {
  const foods = [food('Reis'), food('Haferbrei', { usage_count: 9 }), food('Ei'), food('Eier')];
  // "Haferbrei" has 9 uses and still comes last, because matches of whole words and of parts are
  // sorted separately and then joined. "Reis" has the letters only in its middle and is left out.
  expect(named(foodsSaid(foods, 'Ei', 'de'))).toEqual(['Ei', 'Eier', 'Haferbrei']);
  expect(named(mealsSaid(foods, 'Ei', 'de'))).toEqual(['Ei', 'Eier', 'Haferbrei']);
  expect(foodsSaid([food('Steak')], 'tea', 'en')).toEqual([]);
  // Chinese puts no spaces between words, so here a match in the middle of the text has to count.
  expect(foodsSaid([food('冰红茶拿铁')], '茶', 'en')).toHaveLength(1);
});

test('a saved meal is found without its accents, and an exact name comes first', () => {
  const meals = [food('Crème brûlée with tea'), food('Tea'), food('Crème')];
  expect(named(mealsSaid(meals, 'creme', 'en'))).toEqual(['Crème', 'Crème brûlée with tea']);
  // Without words the search has to stop early: `Math.min` of nothing is Infinity, which
  // `allSaidOf` would return for any meal.
  expect(mealsSaid(meals, ' ', 'en')).toEqual([]);
});

const bottle = (name: string, volumeMl: number) => ({ id: name, name, volumeMl });
/**
 * The container without a name must be skipped. An item without a unit has an empty measure, which
 * would equal that name, and 3 "sips" would be 3 ml instead of 3 × 250 = 750.
 */
const own = [bottle('Small Bottle', 250), bottle('Water Bottle', 750), bottle('', 1)];
// A measure wins over containers: 500 ml of water stays 500 although "Water Bottle" contains the
// word. The exception is a container with just that name, so two of one's own "Pint" are 2 × 500 =
// 1000, not 1136. Containers come next, where "bottle" takes the first that fits, and then the
// usual sizes, such as 240 for a glass.
test.each([
  [500, 'ml', 'water', own, 500],
  [2, 'Litres', 'water', [], 2000],
  [8, 'oz', 'water', own, 237],
  [2, 'pints', 'water', own, 1136],
  [300, 'мл', 'вода', [], 300],
  [1, 'litro', 'agua', [], 1000],
  [1, 'cup', 'tea', [bottle('Cup', 300)], 300],
  [1, null, 'pint', [], 568],
  [2, 'Pint', 'Pint', [bottle('Pint', 500)], 1000],
  [1, 'pinta', 'agua', [], 568],
  [1, 'glass', 'glass', own, 240],
  [2, null, 'bottle', own, 500],
  [1, 'bottle', 'water', [], 500],
  [3, null, 'sips', own, 750],
  [1, null, 'Flasche', [], 500],
  [1, 'glass', 'Wasser', [bottle('Glas', 300)], 300],
  [2, 'small bottle', 'drink', own, 500],
])('%d %s of "%s" is so much water', (quantity, unit, name, containers, ml) => {
  expect(waterSaid({ name, quantity, unit, kind: 'water' }, containers).ml).toBe(ml);
});

test('a pint is smaller in the US', () => {
  const pint = { name: 'water', quantity: 1, unit: 'pint', kind: 'water' } as const;
  const drunk = ['en-US', 'en-GB', 'de'].map((where) => waterSaid(pint, [], pintIn(where)).ml);
  expect(drunk).toEqual([473, 568, 568]);
});

const slices = [{ abbr: 'slice', grams: 40 }];
// The last column is in the unit that the food is kept in. The decimals depend on the size:
// 226.796 becomes 226.8 and 7.0548 becomes 7.05, while 0.005 keeps its three. Two slices use the
// food's own 40 g if it has them, else its portion, 2 × 30. Null means that the person has to
// enter the amount.
test.each<[number, string | null, Partial<FoodDraft>, number | null]>([
  [1, 'tbsp', { portion: 100, unit: 'g' }, 14.8],
  [8, 'oz', { portion: 100, unit: 'g' }, 226.8],
  [200, 'g', { portion: 4, unit: 'oz' }, 7.05],
  [5, 'g', { portion: 1, unit: 'kg' }, 0.005],
  [2, 'slices', { portion: 100, unit: 'g', alt_units: slices }, 80],
  [2, 'slice', { portion: 30, unit: 'g' }, 60],
  [2, 'can', { portion: 330, unit: 'ml' }, 660],
  [2, null, { portion: 50, unit: 'g' }, 100],
  [10, null, {}, null],
  [1, null, {}, null],
  [200, 'g', { portion: 1, unit: 'piece' }, null],
])('%d %s of a food that is kept as %j', (quantity, unit, kept, amount) => {
  expect(initialQuantity(food('It', kept), { quantity, unit })).toBe(amount);
});

// The columns are the sentence, the packet's serving text, that serving in g or ml, the amount as
// the model gives it, and the result. The count in the text divides the serving: one of "2
// biscuits (25 g)" is 12.5, and two of "3 lonchas (60 g)" are 40. If the packet counts something
// else, or nothing, the result is null rather than a guess.
test.each([
  ['33 cl Fanta', '33 cl', 330, { quantity: 33, unit: 'cl' }, 330],
  ['3 dl Fanta', '33 cl', 330, { quantity: 3, unit: 'dl' }, 300],
  ['ein Glas Fanta', '1 Glas (250 ml)', 250, { quantity: 1, unit: 'glass' }, 250],
  ['ein Glas Fanta', '33 cl', 330, { quantity: 1, unit: 'glass' }, 240],
  ['two biscuits', '2 biscuits (25 g)', 25, { quantity: 2, unit: null }, 25],
  ['two biscuits', '2 biscuits (25 g)', 25, { quantity: 2, unit: 'piece' }, 25],
  ['a biscuit', '2 biscuits (25 g)', 25, { quantity: 1, unit: null }, 12.5],
  ['zwei Scheiben Brot', '2 Scheiben (90 g)', 90, { quantity: 2, unit: 'slice' }, 90],
  ['a slice of Brot', '1 Portion (2 Scheiben, 50 g)', 50, { quantity: 1, unit: 'slice' }, 25],
  ['drei Falafel', '3 Stück (60 g)', 60, { quantity: 3, unit: null }, 60],
  ['ein Keks', 'ca. 4 Kekse (25 g)', 25, { quantity: 1, unit: null }, 6.25],
  ['dos lonchas de jamón', '3 lonchas (60 g)', 60, { quantity: 2, unit: 'slice' }, 40],
  ['una lata de atún', '1 lata (52 g)', 52, { quantity: 1, unit: 'can' }, 52],
  ['deux tranches de pain', '1 tranche de 30 g', 30, { quantity: 2, unit: 'slice' }, 60],
  ['trois carrés de chocolat', '1 carré (10 g)', 10, { quantity: 3, unit: 'carrés' }, 30],
  ['два ломтика хлеба', '1 ломтик (30 г)', 30, { quantity: 2, unit: 'slice' }, 60],
  ['пять печений', '1 печенье (12 г)', 12, { quantity: 5, unit: null }, 60],
  ['ложка творога', '2 ст. л. (50 г)', 50, { quantity: 1, unit: 'tbsp' }, 25],
  ['zwei Becher Joghurt', '1 Becher (150 g)', 150, { quantity: 2, unit: 'tub' }, 300],
  ['два батончика', '1 батончик (40 г)', 40, { quantity: 2, unit: 'bar' }, 80],
  ['ein Stück Brot', '2 Scheiben (90 g)', 90, { quantity: 1, unit: 'piece' }, null],
  ['two slices of bread', '100 g', 100, { quantity: 2, unit: 'slice' }, null],
])('%s, from a packet with "%s"', (said, serving_size, serving_quantity, amount, grams) => {
  const drink = { product_name: 'Fanta', nutrition_data_per: '100ml' };
  const product = said.endsWith('Fanta') ? drink : { product_name: 'Oat Biscuits' };
  const { food } = mapOffProduct(
    { ...product, serving_size, serving_quantity },
    { language: 'en', perServing: false },
  )!;
  // The last word of the sentence stands in for the name that the model would give, such as
  // "Falafel", which a serving text may be compared with.
  expect(initialQuantity(food, { ...amount, name: said.split(' ').at(-1)! })).toBe(grams);
});
