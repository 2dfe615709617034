/*
 * Checks the arithmetic of goals: choosing the value for a date, averaging weekdays, converting
 * between percent and grams, and following measured energy. Later tests combine these steps, since
 * a nutrient's goal can depend on the calorie goal of the same day. The last one runs them through
 * the rows of the nutrition bar.
 */
import { expect, test } from 'vitest';
import {
  averageGoalValue,
  effectiveCalorieGoal,
  fixedCalorieGoal,
  goalValueForDate,
  gramsToPercent,
  migrateKilojouleGoal,
  nutrientGoal,
  percentOfGoal,
  percentToGrams,
  resolveGoalGrams,
} from './goals';
import { nutritionBar } from './nutrition-bar';

const SUNDAY = '2024-03-31';
const days = [10, null, 30, 40, 50, 60, 70];

// Weekdays count only if sharedGoal is false and there are exactly seven. Otherwise, or if that
// weekday is empty, the maximum is used, then the minimum.
test.each([
  ['shared', { max: null, min: 50 }, 50],
  ['that is the same every day again', { sharedGoal: true, days, max: 70 }, 70],
  ['of that weekday', { sharedGoal: false, days, max: 70 }, 10],
  ['that weekday lacks', { sharedGoal: false, days: [null, ...days.slice(1)], max: 70 }, 70],
  ['with too few days', { sharedGoal: false, days: days.slice(1), min: 5 }, 5],
  ['that is no number', { max: 'much' as unknown as number }, null],
  ['that is missing', undefined, null],
])('a goal %s', (_, goal, value) => expect(goalValueForDate(goal, SUNDAY)).toBe(value));

test('an average leaves out days without a goal', () => {
  // Six of the seven days have a goal, so the sum is divided by 6. A 0 counts as no goal, and if
  // no day is left the single value is used.
  expect(averageGoalValue({ sharedGoal: false, days, max: 1 })).toBeCloseTo(260 / 6);
  expect(averageGoalValue({ sharedGoal: false, days: [0, null], max: 1 })).toBe(1);
  expect(averageGoalValue({ days, max: 2 })).toBe(2);
});

test.each([
  [30, 2000, 9, 67],
  [30, 0, 9, 0],
  [30, 2000, 0, null],
  ['', 2000, 4, null],
])('%s %% of %d kcal at %d kcal a gram', (percent, calories, density, grams) =>
  expect(percentToGrams(percent, calories, density)).toBe(grams),
);

// Whole percentages are tried first. 67 g are 30.15%, but 30% already gives 67 g again. For 101 g,
// 20% would give 100 g, so 20.2 is needed.
test.each([
  [150, 2000, 4, 30],
  [67, 2000, 9, 30],
  [101, 2000, 4, 20.2],
  [100, 0, 4, null],
])('%d g of %d kcal at %d kcal a gram', (grams, calories, density, percent) =>
  expect(gramsToPercent(grams, calories, density)).toBe(percent),
);

test('only nutrients with energy can have goals in percent of the energy', () => {
  const goals = {
    carbohydrates: { isPercent: true, max: 50 },
    sodium: { isPercent: true, max: 50 },
  };
  const energy = { base: 2000, isMeasured: false };
  expect(nutrientGoal(goals, 'carbohydrates', SUNDAY, energy)).toBe(250);
  // Sodium has no energy per gram, so its 50 is returned unchanged despite isPercent.
  expect(nutrientGoal(goals, 'sodium', SUNDAY, energy)).toBe(50);
  expect(nutrientGoal(goals, 'fat', SUNDAY, energy)).toBeNull();
  expect(resolveGoalGrams(goals.carbohydrates, 2000, 4)).toBe(250);
});

test('the calorie goal follows the burned energy once that is known', () => {
  expect(effectiveCalorieGoal(1800, 2500, 0.8)).toBe(2000);
  expect(effectiveCalorieGoal(1800, 0, 0.8)).toBe(1800);
  expect(effectiveCalorieGoal(1800, null, 0.8)).toBe(1800);
  expect(fixedCalorieGoal({})).toBe(2000);
  expect(percentOfGoal(500, 0)).toBe(0);
});

test('a goal in kilojoules is stored as the calorie goal', () => {
  const shared = { sharedGoal: true, max: 8368, showInStats: false };
  const fat = { max: 1 };
  expect(migrateKilojouleGoal({ fat, kilojoules: shared })).toEqual({
    fat,
    calories: { sharedGoal: true, max: 2000, showInStats: false },
  });
  // One positive weekday is enough for the goal to be kept. The minimum of 0 stays 0, and the
  // absent maximum must not appear as a key.
  expect(migrateKilojouleGoal({ kilojoules: { min: 0, days: [4184, null] } })).toEqual({
    calories: { min: 0, days: [1000, null] },
  });
  expect(migrateKilojouleGoal({ kilojoules: { max: 0 } })).toEqual({});
  // An existing calorie goal wins, and the one in kilojoules is dropped.
  expect(migrateKilojouleGoal({ calories: fat, kilojoules: shared })).toEqual({ calories: fat });
  const goals = { fat };
  // With nothing to convert, the same object is returned, not a copy.
  expect(migrateKilojouleGoal(goals)).toBe(goals);
});

test('goals that follow the watch change only with the calorie goal', () => {
  const moving = { autoAdjust: true, max: 100 };
  const goals = {
    calories: { max: 2000 },
    fiber: moving,
    sodium: { max: 100 },
    steps: moving,
    proteins: { ...moving, isPercent: true, max: 20 },
  };
  const all = (isMeasured: boolean) =>
    ['fiber', 'sodium', 'steps', 'proteins'].map((id) =>
      nutrientGoal(goals, id, SUNDAY, { base: 2500, isMeasured }),
    );
  // Fibre grows by 2500 / 2000, from 100 to 125. Sodium lacks autoAdjust, and steps aren't a
  // nutrient. Protein is 20% of 2500 kcal, or 125 g, with or without a watch, because a percentage
  // already follows the base.
  expect(all(true)).toEqual([125, 100, 100, 125]);
  expect(all(false)).toEqual([100, 100, 100, 125]);
});

test('the day’s nutrients are listed with their goals', () => {
  const goals = {
    proteins: { isPercent: true, isMin: true, min: 10 },
    calories: { max: 1000 },
    sodium: { max: 0 },
    iron: { max: 18, showInDiary: false },
    zinc: { max: 11 },
  };
  const totals = { calories: 1500.1, proteins: 30, sodium: 5 };
  const rows = nutritionBar(totals, goals, SUNDAY, 'kJ');
  // Calories exceed 1000 by more than a tenth. Protein passes its 25 g, which are 10% of 1000
  // kcal, but a minimum can't be exceeded. A goal of 0 gives 0 percent and still counts as
  // exceeded.
  expect(rows.map(({ id, cur, tgt, rem, pct, over }) => [id, cur, tgt, rem, pct, over])).toEqual([
    ['calories', 6276, 4184, 0, 100, true],
    ['sodium', 5, 0, 0, 0, true],
    ['proteins', 30, 25, 0, 100, false],
  ]);
  expect(rows[0]!.unit).toBe('kJ');
});
