/*
 * Checks which nutrients a person's settings bring up and in which order, and how their own
 * nutrients are added.
 */
import { expect, test } from 'vitest';
import { addNutrient, listNutrients } from './nutrient-choice';

const custom = [{ id: 'my-own', label: 'My own', unit: 'g' }];
const ids = (...asked: Parameters<typeof listNutrients>) =>
  listNutrients(...asked).map(({ id }) => id);

test('people see the nutrients that they chose, in their order, and always their own ones', () => {
  const usual = ids({ visible: null, custom: [], order: [] });
  expect([usual.length, usual[0], usual.at(-1)]).toEqual([13, 'calories', 'potassium']);
  expect(ids({ visible: [], custom, order: [] })).toEqual(['my-own']);
  // All 34 built-in nutrients and the one of the person.
  expect(ids({ visible: [], custom, order: [] }, true)).toHaveLength(35);
  const ordered = ids({ visible: null, custom, order: ['proteins', 'my-own', 'calories'] });
  // Nutrients that the stored order doesn't name follow the named ones in their usual order.
  expect(ordered.slice(0, 4)).toEqual(['proteins', 'my-own', 'calories', 'fat']);
});

test('an own nutrient can’t be added twice, also with other capitals or spaces', () => {
  const omega = { id: 'custom_omega_3', label: 'Omega 3', unit: 'mg' };
  expect(addNutrient(custom, 'Omega 3', 'mg')).toEqual([...custom, omega]);
  // Both spellings give the id `custom_omega_3`. The entry that was there first stays with its
  // unit, mg.
  expect(addNutrient([omega], 'omega  3', 'g')).toEqual([omega]);
});
