/*
 * Checks how a goal is set beside the value of one day: which number is shown, in which unit, how
 * full its bar is and whether it counts as exceeded. A fixed Monday supplies food totals, body
 * measurements and readings, and its variants replace only energy or units. Most cases go through
 * a helper that finds a field by its id and passes it to goalRow with a single goal. The last two
 * tests cover the whole list of fields, first its order and dates, then its links to trends.
 */
import { expect, test } from 'vitest';
import { translate } from '@/i18n';
import { goalFields, goalRow, type DayValues } from './goal-fields';
import type { Goal, Goals } from './records';

const MONDAY = '2026-03-02';
/**
 * The measurements must stay newest first, because the search stops at the first entry that has
 * the value. Two sources report steps and two report weight_kg, so those cases also fix which
 * reading wins: 12,000 and 80.5.
 */
const day: DayValues = {
  date: MONDAY,
  totals: { calories: 500, sugars: 30.04, salt: 1.25 },
  measured: [
    { date: MONDAY, body_stats: { weight: 80, weight_unit: 'kg' } },
    { date: '2026-02-27', body_stats: { weight: 90, waist: 100, lengths_unit: 'cm' } },
  ],
  readings: {
    garmin: { [MONDAY]: { steps: 12_000 } },
    fitbit: { [MONDAY]: { steps: 100, calories_out: 2000, weight_kg: 79 } },
    withings: { [MONDAY]: { weight_kg: 80.5 } },
  },
  energy: { base: 2000, earned: 0, isMeasured: false },
  isLearnt: false,
  units: { energyUnit: 'kcal', weightUnit: 'kg', lengthUnit: 'cm' },
};
const inKj = { ...day, units: { ...day.units, energyUnit: 'kJ' } };
const learnt = {
  ...day,
  energy: { base: 2600, earned: 0, isMeasured: true },
  isLearnt: true,
};
/**
 * Only the base changes, so earned stays 0 and the tolerance of a tenth applies to the base alone.
 */
const eating = (base: number) => ({ ...day, energy: { ...day.energy, base } });
const active = { ...day, energy: { ...day.energy, base: 450, earned: 50 } };

/**
 * Uses the energy unit of the values for the list of fields too, since the id 'calories' belongs
 * to whichever energy unit is listed. The results come back in the order of the table's last
 * column.
 */
function row(id: string, goal: Goal, values: DayValues) {
  const field = goalFields(values.units.energyUnit, true).find((one) => one.id === id)!;
  const { value, goal: target, unit, percent, over } = goalRow(field, { [id]: goal }, values);
  return [value, target, unit, percent, over];
}

// Eating 500 kcal is within a base of 455, whose limit is 500.5, but above a base of 450, whose
// limit is 495. With 50 kcal earned the limit rises to 550, although the goal shown remains 450. A
// learnt base of 2600 replaces the stored 2000, and 30% of it is 780 kcal, or 195 g of protein.
test.each<[string, string, Goal, DayValues, unknown[]]>([
  ['energy in kJ', 'calories', { max: 2000 }, inKj, [2092, 8368, 'kJ', 25, false]],
  ['energy typed in kJ', 'calories', { max: 8786 / 4.184 }, day, [500, 2100, 'kcal', 24, false]],
  ['a tenth too much', 'calories', { max: 455 }, eating(455), [500, 455, 'kcal', 100, false]],
  ['too much energy', 'calories', { max: 450 }, eating(450), [500, 450, 'kcal', 100, true]],
  ['a minimum', 'calories', { min: 300, isMin: true }, eating(300), [500, 300, 'kcal', 100, false]],
  ['too much, but for exercise', 'calories', { max: 450 }, active, [500, 450, 'kcal', 100, false]],
  ['energy that is learnt', 'calories', { max: 2000 }, learnt, [500, 2600, 'kcal', 19, false]],
  ['a percentage', 'proteins', { max: 30, isPercent: true }, learnt, [null, 195, 'g', 0, false]],
  ['more than a maximum', 'sugars', { max: 25 }, day, [30, 25, 'g', 100, true]],
  ['less than a minimum', 'sugars', { min: 60, isMin: true }, day, [30, 60, 'g', 50, false]],
  ['a goal with decimals', 'salt', { max: 1.25 }, day, [1.25, 1.25, 'g', 100, false]],
  ['no value yet', 'sugars', { max: null }, day, [30, null, 'g', 0, false]],
  ['more steps than meant', 'steps', { max: 10_000 }, day, [12_000, 10_000, 'steps', 100, false]],
  ['a burn in kJ', 'calories_out', { max: 2500 }, inKj, [8368, 10_460, 'kJ', 80, false]],
  ['a scale beside a watch', 'weight_kg', { max: 161 }, day, [80.5, 161, 'kg', 50, false]],
])('a goal beside its day: %s', (_, id, goal, values, shown) =>
  expect(row(id, goal, values)).toEqual(shown),
);

test('goals can differ by weekday, and old measurements show their age', () => {
  // Index 0 is Sunday, so Monday takes 2000 from index 1. The maximum of 2500 would count only if
  // that weekday had no number.
  const weekend: Goal = {
    sharedGoal: false,
    max: 2500,
    days: [2500, ...Array(5).fill(2000), 2500],
  };
  const goals: Goals = { calories: weekend, weight: { max: 75 }, waist: { max: 90 } };
  const rows = goalFields('kcal', false)
    .map((field) => goalRow(field, goals, day))
    .filter(({ isSet }) => isSet);
  // The order is that of the fields, not of the goals object. Monday's entry has no waist, so the
  // value comes from 27 February and carries that date.
  expect(rows.map(({ field, value, goal, asOf }) => [field.id, value, goal, asOf])).toEqual([
    ['weight', 80, 75, null],
    ['waist', 100, 90, '2026-02-27'],
    ['calories', 500, 2000, null],
  ]);
});

test('only goals that the statistics know link to their trend', () => {
  // Keyed by translated label, so the test covers the names that people see along with the trends.
  const trends = new Map(
    goalFields('kJ', true).map(({ label, trend }) => [translate(label), trend]),
  );
  const some = ['Kilojoules', 'Magnesium', 'Weight', 'Body Fat', 'Daily Steps', 'Target Weight'];
  expect(some.map((label) => trends.get(label))).toEqual([
    'calories',
    undefined,
    'weight',
    'body_fat',
    'hv_steps',
    undefined,
  ]);
  expect(trends.has('Calories')).toBe(false);
});
