/*
 * Checks the way of a food into typed texts and back, and the edits in between: scaling to a new
 * portion, deriving salt and sodium, converting energy. The last tests find another food with the
 * same barcode and tell whether a returned food is the one that was sent.
 */
import { expect, test } from 'vitest';
import {
  findSameBarcode,
  foodOf,
  formOf,
  isAsSent,
  kcalText,
  kjText,
  scaleValues,
  typeNutrient,
} from './food-form';
import type { Food } from './records';

const food = {
  id: 7,
  name: 'Cola',
  brand: null,
  portion: 330,
  unit: 'ml',
  categories: ['Drinks'],
  favorite: 1,
  usage_count: 3,
  source_app: 'panvelo',
  nutrition: { calories: 139, salt: 0.05, sodium: 20, 'my-own': 4, _derived: { sodium: true } },
  nutrition_basis: 'ml',
  alt_units: [{ abbr: 'can', grams: 330 }],
  density_g_ml: 1.04,
} as unknown as Food;

test('a food that is opened and saved is the same food', () => {
  // Fields the form doesn't have, such as usage_count, survive because foodOf starts from the
  // original food. The null brand comes back as an empty text.
  expect(foodOf(formOf(food), food)).toMatchObject({ ...food, brand: '' });
});

test('only valid numbers and complete units are stored', () => {
  const form = formOf({});
  Object.assign(form, { name: ' Oats ', portion: '', density_g_ml: '1,03' });
  form.values = { calories: '12,5', fat: '0', fiber: 'abc', sugars: '' };
  form.derived = { salt: true, sodium: false };
  form.alt_units = [
    { abbr: ' slice ', grams: '35' },
    { abbr: 'cookie', grams: '' },
  ];
  expect(foodOf(form)).toMatchObject({
    name: 'Oats',
    portion: 100,
    density_g_ml: 1.03,
    nutrition: { calories: 12.5, fat: 0, _derived: { salt: true } },
    alt_units: [{ abbr: 'slice', grams: 35 }],
  });
  // toMatchObject ignores extra keys, so this list of keys is what proves that the unreadable
  // fiber and the empty sugars are left out.
  expect(Object.keys(foodOf(form).nutrition)).toEqual(['calories', 'fat', '_derived']);
});

test('a new portion scales values above 0, to four decimals', () => {
  // 3.3333 × 0.33 is 1.099989, which becomes 1.1 at four decimals.
  expect(scaleValues({ fat: '3.3333', proteins: '', salt: '0' }, 100, 33)).toEqual({ fat: '1.1' });
});

test('salt is calculated from sodium and sodium from salt, but typed values stay', () => {
  let typed = typeNutrient({ values: {}, derived: {} }, 'sodium', '500');
  expect([typed.values.salt, typed.derived]).toEqual(['1.25', { salt: true, sodium: false }]);
  typed = typeNutrient(typed, 'salt', '2');
  expect([typed.values.sodium, typed.derived]).toEqual(['800', { salt: false, sodium: true }]);
  // A sodium of 0 derives no salt, so the 2 typed before stays.
  typed = typeNutrient(typed, 'sodium', '0');
  expect(typed.values).toEqual({ sodium: '0', salt: '2' });
});

test('energy in kJ is stored in kcal, without rounding', () => {
  expect([kjText('100'), kjText(''), kjText('0')]).toEqual(['418', '', '']);
  expect([kcalText('1000'), kcalText('x')]).toEqual(['239.0057361376673', '']);
});

test('spaces and leading zeros don’t make another barcode', () => {
  const foods = [{ id: 1 }, { id: 2, barcode: '12345' }] as Food[];
  const find = (barcode: string, id?: number) =>
    findSameBarcode(foods, { barcode, id: id as Food['id'] })?.id;
  // Food 2 is not its own duplicate, and a blank barcode doesn't match food 1, which has none.
  expect([find(' 0012345'), find('12345', 2), find('  '), find('999')]).toEqual([
    2,
    undefined,
    undefined,
    undefined,
  ]);
});

test('a food whose values have changed is sent again', () => {
  const sent = foodOf(formOf(food));
  // The favorite mark isn't compared, only the name and the nutrients that were sent.
  expect(isAsSent({ ...food, id: food.id, favorite: 0 }, sent)).toBe(true);
  expect(isAsSent({ ...food, nutrition: { calories: 42 } }, sent)).toBe(false);
  expect(isAsSent({ ...food, name: 'Cola Zero' }, sent)).toBe(false);
});
