/*
 * Each row gives valueIn a nutrient and a written text, with the text its field should show.
 */
import { expect, test } from 'vitest';
import { valueIn } from './figure-in-text';

// A lone 1046 kJ becomes 250 kcal (1046 / 4.184). In "5 + 3 g" the 5 has no unit, so the whole
// text stays.
test.each([
  ['calories', '1483 kJ / 357 kcal', '357'],
  ['calories', '357 kcal (1483 kJ)', '357'],
  ['calories', 'Energie pro 100 g: 1483 кДж/357 ккал', '357'],
  ['calories', '1046 kJ', '250'],
  ['kilojoules', '1483 kJ / 357 kcal', '1483'],
  ['fat', '7.2 g per 100 g', '7.2'],
  ['sodium', '0.3 g', '300'],
  ['sugars', '100 g', '100'],
  ['calories', '120 + 35', '120 + 35'],
  ['fat', '5 + 3 g', '5 + 3 g'],
  ['calories', '357', '357'],
  ['of-my-own', '3 g', '3 g'],
])('the field for %s shows "%s" as "%s"', (id, text, value) =>
  expect(valueIn(text, id)).toBe(value),
);
