/*
 * These tests build labels from small nutrition maps and compare the finished rows, so filtering,
 * order, rounding and indentation are checked together. Names go through the real translations,
 * which means that a changed English text can fail them too.
 */
import { expect, test } from 'vitest';
import { translate } from '@/i18n';
import { nutritionLabel, type LabelRow } from './nutrition-label';

/**
 * The row for added sugars has its amount inside the name, so the doubled blank is reduced to one.
 */
const said = ({ name, amount, percent, level }: LabelRow) =>
  [translate(name.key, name.values), amount, percent, level].join(' ').replace(/ +/g, ' ');

test('a nutrition label has the order of real packets, and shares of the daily values', () => {
  const nutrition = {
    calories: 145,
    fat: 7.5,
    sodium: 70,
    proteins: 13.5,
    fiber: 3.04,
    sugars: 5,
    'added-sugars': 5,
    carbohydrates: 0,
    iron: 1.8,
    'vitamin-c': 12,
  };
  const { calories, main, others } = nutritionLabel(nutrition, [])!;
  expect(calories).toBe(145);
  expect(main.map(said)).toEqual([
    'Fat 7.5g 10% 0',
    'Sodium 70mg 3% 0',
    'Fiber 3g 11% 1',
    'Sugars 5g 1',
    'Includes 5g Added Sugars 10% 2',
    'Protein 13.5g 27% 0',
  ]);
  expect(others.map(said)).toEqual(['Iron 1.8mg 10% 0']);
  // An empty list stands for the default nutrients, which leave out vitamin C, while 'all' brings
  // it back.
  expect(nutritionLabel(nutrition, 'all')!.others).toHaveLength(2);
});

test('a calculated value on a label says what it was calculated from', () => {
  const nutrition = { salt: 0.18, sodium: 70, _derived: { salt: true } } as never;
  expect(nutritionLabel(nutrition, 'all')!.main.map(({ derivedFrom }) => derivedFrom)).toEqual([
    undefined,
    'sodium',
  ]);
});

test('without any nutrition there is no label', () => {
  expect(nutritionLabel(null, null)).toBeNull();
  expect(nutritionLabel({ fat: 0, proteins: 'much' } as never, 'all')).toBeNull();
});
