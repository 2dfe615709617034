// @vitest-environment jsdom
import { expect, test } from 'vitest';
import { settings } from '@/app/settings';
import { quickCalories } from '@/domain/entry';
import { EnergyDraft } from './energy-draft.svelte';

test.each([
  ['kJ', '1000', { calories: 239.0057 }],
  ['kcal', '240,5', { calories: 241 }],
  ['kcal', '1483 kJ / 357 kcal', { calories: 357 }],
  ['kJ', '1000 kJ / 239 kcal', { calories: 239.0057 }],
  ['kcal', '0.4', null],
  ['kJ', '-5', null],
  ['kcal', 'x', null],
] as const)('in %s "%s" is %j', (unit, energy, nutrition) => {
  // Must come before the draft is made, which reads its unit only once.
  settings.energyUnit.set(unit);
  const draft = new EnergyDraft();
  draft.energy = energy;
  const entry = draft.read();
  expect(entry && quickCalories(entry).nutrition).toEqual(nutrition);
});

test('an entry that is opened in kJ and saved unchanged keeps its energy', () => {
  settings.energyUnit.set('kJ');
  const nutrition = { calories: 500, fat: 12.3 };
  const item = { uuid: 'a', meal: 0, name: 'Quick Calories', nutrition };
  const draft = new EnergyDraft(item);
  // 500 kcal are shown as 500 × 4.184 = 2092 kJ. As that text is unchanged, `read` returns the
  // stored 500 and converts nothing back.
  expect([draft.name, draft.energy, draft.proteins]).toEqual(['', '2092', '']);
  expect(quickCalories(draft.read()!)).toMatchObject({ name: 'Quick Calories', nutrition });
});
