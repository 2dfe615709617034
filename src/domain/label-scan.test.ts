/*
 * Checks the way from a model's answer to a filled form. `readLabel` finds the JSON object in the
 * text, and `applyLabel` merges it into a copy of the form, so all cases can share one food.
 */
import { expect, test } from 'vitest';
import { formOf } from './food-form';
import { applyLabel, readLabel } from './label-scan';

test.each([
  ['```json\n{"calories": 120}\n```', { calories: 120 }],
  ['Here it is: {"proteins": 5.5}. Enjoy!', { proteins: 5.5 }],
  ['I see no label.', null],
  ['', null],
  ['[1]', null],
])('the answer %j says %j', (reply, label) => expect(readLabel(reply)).toEqual(label));

const food = formOf({
  name: 'Bar',
  portion: 50,
  unit: 'g',
  nutrition: { calories: 90, salt: 1, sodium: 400, _derived: { salt: true } } as never,
});

test.each([
  ['values per 100 g are for 100 g', { portion: 30, per_serving: false }, '100', 'g'],
  ['and of a drink for 100 ml', { portion: 1, unit: 'cup', per_serving: false }, '100', 'ml'],
  ['a serving is a serving', { portion: '30g', unit: ' each ' }, '30', 'each'],
  ['what is left out stays', { name: ' ', per_serving: true, portion: 0 }, '50', 'g'],
])('%s', (_, label, portion, unit) =>
  expect(applyLabel(food, label)).toEqual({ ...food, portion, unit }),
);

// The food's salt is derived from its sodium. A label with 200 mg of sodium alone therefore
// replaces both, as 200 mg × 2.5 is 0.5 g of salt. If the label has both, each stays as it was
// read, even where 790 mg don't quite fit 2 g.
test.each([
  [{ sodium: 200 }, '200', '0.5', true],
  [{ sodium: 0 }, '0', undefined, true],
  [{ salt: 2 }, '800', '2', false],
  [{ salt: 2, sodium: 790 }, '790', '2', false],
])('salt and sodium are those of one label: %j', (label, sodium, salt, isDerived) => {
  const { values, derived } = applyLabel(food, label);
  expect([values.sodium, values.salt, derived.salt]).toEqual([sodium, salt, isDerived]);
});

// 1046 kJ / 4.184 is 250 kcal. This is used only because the label has no calories.
test('energy in kilojoules is read from a label, too', () =>
  expect(applyLabel(food, { kilojoules: 1046 }).values.calories).toBe('250'));

test('values that are typed while a label is read stay', () => {
  const typed = { ...food, name: 'My bar', values: { ...food.values, calories: '95' } };
  const label = { name: 'Bar No. 5', brand: 'Acme', calories: 100, fat: 3 };
  // The third argument is the form as it was when the photo was taken. Calories changed from 90 to
  // 95 since then, so they stay, while the untouched fat is filled in.
  expect(applyLabel(typed, label, food)).toMatchObject({
    name: 'My bar',
    brand: 'Acme',
    values: { calories: '95', fat: '3' },
  });
});
