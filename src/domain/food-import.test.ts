/*
 * Feeds JSON and CSV texts to the two food parsers and checks the foods, the errors with their
 * rows, and the titles left unused. Both parsers return the same shape of result, so the cases can
 * swap one for the other, and previewFoods takes that result to set apart foods whose barcode is
 * known.
 */
import { expect, test } from 'vitest';
import { translate } from '@/i18n';
import {
  foodImportCsvTemplate,
  foodImportJsonTemplate,
  parseFoodsCsv,
  parseFoodsJson,
  previewFoods,
} from './food-import';

const oats = { name: 'Oats', calories: 370 };
/**
 * Row 0 in these texts stands for a problem with the whole input, not with one food.
 */
const complaints = (text: string, parse = parseFoodsJson) =>
  parse(text, translate).errors.map(({ row, message }) => `${row}: ${message}`);

test('both templates for imports can be imported', () => {
  const food = { name: 'Example Food', brand: 'Example Brand', barcode: null, portion: 100 };
  for (const { valid, errors } of [
    parseFoodsJson(foodImportJsonTemplate(), translate),
    parseFoodsCsv(foodImportCsvTemplate(), translate),
  ]) {
    expect(errors).toEqual([]);
    expect(valid).toMatchObject([{ ...food, nutrition: { calories: 200, proteins: 5 } }]);
  }
});

test.each([
  [['0x10', '250 kcal', ''], ['1', '2', '3'].map((n) => `${n}: Missing or invalid calories`)],
  [[' ', '250', 1e3, '.5', '2,5'], []],
])('calories %j', (calories, expected) => {
  // The calories of 1 beside the nested ones don't stand in for an invalid nested value.
  const rows = calories.map((value) => ({
    name: 'x',
    nutrition: { calories: value },
    calories: 1,
  }));
  expect(complaints(JSON.stringify(rows))).toEqual(expected);
});

// JSON rows count from 1. An empty array passes as an object and fails for its missing name.
test.each([
  ['{', /^0: Invalid JSON: /],
  ['{"foods":{}}', '0: Expected an array of foods or { foods: [...] }'],
  ['[null,[]]', '1: Row is not an object;2: Missing required field: name'],
  ['[{"name":"Oats","nutrition":{"calories":null},"calories":3}]', ''],
])('%s', (text, expected) => {
  expect(complaints(text).join(';')).toMatch(expected);
});

test('errors name the lines as a spreadsheet counts them, and columns may be anywhere', () => {
  const text = 'calories,note,name,fiber\n250,mine,"Bread, dark",\n ,,Water\nx,,Tea';
  const { valid, errors } = parseFoodsCsv(text, translate);
  expect(valid.map(({ name, nutrition }) => [name, nutrition])).toEqual([
    ['Bread, dark', { calories: 250 }],
    ['Water', { calories: 0 }],
  ]);
  expect(errors).toMatchObject([{ row: 4, message: 'Missing or invalid calories' }]);
  expect(complaints('name,fat\nx,1', parseFoodsCsv)).toEqual([
    '0: CSV header must include "name" and "calories" (got: name, fat)',
  ]);
});

test('a table with decimal commas is read, and cells that are no numbers are reported', () => {
  // The header and the empty row are counted too, so Soup is row 6, though the empty row gives no
  // error. The barcode 4,00054E+12 becomes null, and the n/a portion of Oil becomes 100.
  const text = [
    'name;portion;calories;fat;barcode',
    'Tea;62,5;"0,2";;4000540000000',
    'Cake;100;1 250;7,2;4,00054E+12',
    'Oil;n/a;1.250,5;99,9;',
    ';;;;',
    'Soup;one;abc;;',
    'Stew;one;90;much;',
  ].join('\r\n');
  const { valid, errors } = parseFoodsCsv(text, translate);
  expect(valid).toMatchObject([
    { portion: 62.5, barcode: '4000540000000', nutrition: { calories: 0.2 } },
    { portion: 100, barcode: null, nutrition: { calories: 1250, fat: 7.2 } },
    { portion: 100, nutrition: { calories: 1250.5, fat: 99.9 } },
  ]);
  // Soup's bad portion isn't reported beside its calories, while Stew's two bad cells share one
  // message.
  expect(errors).toMatchObject([
    { row: 6, message: 'Missing or invalid calories' },
    { row: 7, message: 'Not a number: portion "one", fat "much"' },
  ]);
});

const rice = { calories: 350, proteins: 7.5, carbohydrates: 78, 'saturated-fat': 0.2 };

// Values per 100 g are converted to the portion: 700 kcal with a portion of 50 g gives 350. The
// kcal column beats the one in kJ, whose 1 is ignored, and the line Vorrat before the titles is
// skipped.
test.each([
  ['Name,Calories,Protein,Carbs,Sat. Fat,Mood\nRice,350,7.5,78,0.2,3', 'Mood'],
  [
    'Produkt;Brennwert (kJ);kcal;EW;KH;ges. Fettsäuren;Fett (%)\nRice;1;350;7,5;78;0,2;9',
    'Fett (%)',
  ],
  [
    'Продукт;Ккал на 100 г;Порция (г);Белки, г;Углеводы;Насыщенные жиры\nRice;700;50;7,5;78;0,2',
    '',
  ],
  ['Vorrat\nEssen;Brennwert (kcal/100 g);EW;KH;ges. Fettsäuren\nRice;350;7,5;78;0,2', ''],
  ['Alimento;Ración;Energía;Proteínas;Hidratos;Saturadas\nRice;50 g;350;7,5;78;0,2', ''],
  [
    '[{"name":"Rice","nutrition":{"kcal":350,"protein":7.5,"carbs":78,"saturatedFat":0.2},"id":4}]',
    'id',
  ],
])('columns are known by what people call them: %s', (text, left) => {
  const parse = text.startsWith('[') ? parseFoodsJson : parseFoodsCsv;
  const { valid, errors, unused } = parse(text, translate);
  expect(errors).toEqual([]);
  expect(valid).toMatchObject([{ name: 'Rice', unit: 'g', nutrition: rice }]);
  expect(unused.join()).toBe(left);
});

// A size of 30 g stays 30 g beside 10 servings, but 1 g with a serving quantity of 150 gives 150
// g.
test.each([
  ['Serving Size,Qty', '150 g,1', '150 g'],
  ['Serving Size,Servings', '30 g,10', '30 g'],
  ['Serving Size,Serving Qty', '1 g,150', '150 g'],
  ['Servings', '2', '2 serving'],
])('foods with the columns %s and %s are for %s', (titles, cells, expected) => {
  const { valid } = parseFoodsCsv(`Name,Calories,${titles}\nRice,195,${cells}`, translate);
  expect(valid.map(({ portion, unit }) => `${portion} ${unit}`)).toEqual([expected]);
});

test('"1.483" kJ of a food are thousands where people write them so', () => {
  const table = 'Name,Brennwert (kJ),Fett\nReis,1.483,1.125';
  const energyIn = (language: string) =>
    parseFoodsCsv(table, translate, language).valid[0]!.nutrition.calories;
  // German reads 1.483 as 1483 kJ, and 1483 / 4.184 is 354.4455 kcal. English reads 1.483 kJ,
  // which is 0.3544 kcal.
  expect(['de', 'en'].map(energyIn)).toEqual([354.4455, 0.3544]);
});

test('foods whose barcode is there already are left out of an import', () => {
  // The first food has no barcode and 4711 isn't in the set, so both stay; " 12 " matches despite
  // its spaces.
  const text = JSON.stringify([oats, { ...oats, barcode: 4711 }, { ...oats, barcode: ' 12 ' }]);
  const { valid, duplicates } = previewFoods(parseFoodsJson(text, translate), new Set(['12']));
  expect([valid.length, duplicates.map(({ barcode }) => barcode)]).toEqual([2, ['12']]);
});
