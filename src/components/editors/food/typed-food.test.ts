/*
 * These tests drive `TypedFood` as the fields of the food editor would: text is typed, a field is
 * left, a unit is chosen or the link is toggled, and then the form is read back. Most expectations
 * rest on the base, the serving size and values from which scaled values are computed. Typing a
 * serving size leaves the base alone, whereas typing a nutrient or toggling the link renews it.
 */
import { expect, test } from 'vitest';
import { formOf } from '@/domain/food-form';
import { TypedFood } from './typed-food.svelte';

/**
 * The form already has values, so the constructor links them to the serving size of 100.
 */
const cookie = () =>
  new TypedFood(formOf({ portion: 100, nutrition: { calories: 250, fat: 3.3333 } }));
/**
 * Reads `whole`, so the first entry is the last valid serving size, even while the field holds
 * something else.
 */
const shown = ({ whole }: TypedFood) => [
  whole.portion,
  whole.values.calories,
  whole.values.fat,
  whole.values.proteins,
];

test('the nutrition follows a new serving size with each letter, and is rounded once', () => {
  const typed = cookie();
  // Every letter scales from the base of 100, not from the result before: at 150, fat is 3.3333 ×
  // 1.5 = 4.99995, shown as 5.
  for (const text of ['1', '15', '150']) typed.typePortion(text);
  expect(shown(typed)).toEqual(['150', '375', '5', undefined]);
  typed.typePortion('100/3');
  typed.typePortion('100');
  expect(shown(typed)).toEqual(['100', '250', '3.3333', undefined]);
});

test('an emptied serving size counts as the one before', () => {
  const typed = cookie();
  // Neither an empty text nor 0 is above zero, so both fall back to the size last settled, which
  // is still 100 and not the 10 or 1 typed in between.
  for (const text of ['10', '1', '', '0']) typed.typePortion(text);
  expect(shown(typed)).toEqual(['100', '250', '3.3333', undefined]);
  expect(typed.form.portion).toBe('0');
  typed.settlePortion();
  expect(typed.form.portion).toBe('100');
});

test('the next serving size starts from values that were corrected by hand', () => {
  const typed = cookie();
  typed.typePortion('200');
  // This makes 200 and 480 the new base, so going back to 100 gives 240 and not the original 250.
  typed.typeNutrient('calories', '480');
  typed.typePortion('100');
  expect(shown(typed)).toEqual(['100', '240', '3.3333', undefined]);
});

test('a restored draft links nutrition and serving size only if they were linked before', () => {
  const typed = new TypedFood(formOf({}));
  // Typing a nutrient doesn't set the link, so the draft carries `linked: false`. Without that
  // flag, `fill` would link the form because it has values, and 30 would scale the 120.
  typed.typeNutrient('calories', '120');
  const again = new TypedFood(formOf({}));
  again.fill(typed.forDraft);
  again.typePortion('30');
  expect(shown(again).slice(0, 2)).toEqual(['30', '120']);
  expect(again.whole).not.toHaveProperty('linked');
});

test('without the link each field changes alone, and a new link starts from the shown values', () => {
  const typed = cookie();
  typed.toggleLink();
  typed.typePortion('50');
  expect(shown(typed)).toEqual(['50', '250', '3.3333', undefined]);
  // Linking again takes 50 and 250 as the base, so 100 doubles the calories to 500.
  typed.toggleLink();
  typed.typePortion('100');
  expect(shown(typed).slice(0, 2)).toEqual(['100', '500']);
  expect(new TypedFood(formOf({})).linked).toBe(false);
});

test('a calculation becomes its result when the cursor leaves', () => {
  const typed = cookie();
  const typing = { fat: '1,5*2', proteins: 'x', calories: '239.00573613' };
  for (const [id, text] of Object.entries(typing)) {
    typed.typeNutrient(id, text);
    typed.settleNutrient(id);
  }
  expect(shown(typed)).toEqual(['100', '239.00573613', '3', '']);
});

// In the first row nothing is linked and the serving size is still the 100 filled in for a small
// unit, so the cup turns it into 1. In the second row the values belong to 100, so it stays.
test.each([
  [{ portion: undefined }, '1', '140'],
  [{ portion: 100, nutrition: { calories: 140 } }, '100', '140'],
])(
  'of %j, typed values and then a cup make one cup, and known ones stay',
  (food, portion, calories) => {
    const typed = new TypedFood(formOf(food));
    if (!food.portion) typed.typeNutrient('calories', '140');
    typed.chooseUnit('cup');
    expect(typed.whole).toMatchObject({ unit: 'cup', portion, values: { calories } });
  },
);
