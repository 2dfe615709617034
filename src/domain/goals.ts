import { parseDecimal, roundTo } from './arithmetic';
import { isDateKey, noonOf } from './dates';
import { NUTRIMENTS } from './nutrients';
import { Nutrition } from './nutrition';
import type { DateKey, Goal, Goals } from './records';

/** The energy of the nutrients whose goals can be percentages of the day's energy. */
export const KCAL_PER_GRAM: Readonly<Record<string, number>> = {
  fat: 9,
  'saturated-fat': 9,
  carbohydrates: 4,
  sugars: 4,
  proteins: 4,
};

const DEFAULT_CALORIES = 2000;

function read(value: unknown): number | null {
  const number = parseDecimal(value);
  return Number.isFinite(number) ? number : null;
}
const single = (goal: Goal) => read(goal.max) ?? read(goal.min);

/** Returns the goal for a day. Without a date it is the value that stands for all days. */
export function goalValueForDate(goal: Goal | null | undefined, date?: DateKey): number | null {
  if (!goal) return null;
  const perDay = goal.sharedGoal === false && goal.days?.length === 7 && isDateKey(date);
  return (perDay ? read(goal.days![noonOf(date).getDay()]) : null) ?? single(goal);
}

export function averageGoalValue(goal: Goal | null | undefined): number | null {
  if (!goal) return null;
  const days = goal.sharedGoal === false ? (goal.days ?? []).map((day) => read(day) ?? 0) : [];
  const set = days.filter((value) => value > 0);
  return set.length ? set.reduce((total, value) => total + value) / set.length : single(goal);
}

export function percentToGrams(
  percent: unknown,
  calories: unknown,
  kcalPerGram: unknown,
): number | null {
  const share = read(percent);
  const energy = read(calories);
  const density = read(kcalPerGram) ?? 0;
  return share === null || energy === null || density <= 0
    ? null
    : Math.round((energy * share) / 100 / density);
}

/** Returns the shortest percentage that results in the same whole grams. */
export function gramsToPercent(
  grams: unknown,
  calories: unknown,
  kcalPerGram: unknown,
): number | null {
  const amount = read(grams);
  const energy = read(calories) ?? 0;
  const density = read(kcalPerGram) ?? 0;
  if (amount === null || energy <= 0 || density <= 0) return null;
  const share = ((amount * density) / energy) * 100;
  const short = [0, 1]
    .map((decimals) => roundTo(share, decimals))
    .find((percent) => percentToGrams(percent, energy, density) === Math.round(amount));
  return short ?? roundTo(share, 2);
}

const inGrams = (goal: Goal, value: number, calories: number, kcalPerGram?: number) =>
  goal.isPercent && kcalPerGram ? (percentToGrams(value, calories, kcalPerGram) ?? value) : value;

export function resolveGoalGrams(
  goal: Goal | null | undefined,
  calories: number,
  kcalPerGram?: number,
): number | null {
  const value = goalValueForDate(goal);
  return goal && value !== null ? inGrams(goal, value, calories, kcalPerGram) : null;
}

/** The parts of a day's calorie goal. */
export interface DayEnergy {
  /** The energy that the person has chosen, or that follows from what they burn. */
  base: number;
  /** Exercise that may be eaten in addition. */
  earned: number;
  /** Whether the base follows the measurements of a watch. */
  isMeasured: boolean;
}

const MOVING = new Set(NUTRIMENTS.flatMap(({ id, category }) => (category === 'energy' ? [] : id)));

/** Whether a goal can follow the measurements of a watch. */
export const canFollowWatch = (id: string) => MOVING.has(id);

/**
 * Returns the goal of a nutrient for a day. A percentage is converted to grams of the day's energy.
 * A number that follows the watch changes in proportion to the calorie goal.
 */
export function nutrientGoal(
  goals: Goals,
  id: string,
  date: DateKey,
  { base, isMeasured }: Pick<DayEnergy, 'base' | 'isMeasured'>,
): number | null {
  const goal = goals[id];
  const value = goalValueForDate(goal, date);
  if (!goal || value === null) return null;
  const kcalPerGram = KCAL_PER_GRAM[id];
  const isShare = goal.isPercent && kcalPerGram;
  const fixed = fixedCalorieGoal(goals, date);
  if (isMeasured && goal.autoAdjust && !isShare && canFollowWatch(id) && fixed > 0)
    return roundTo((value * base) / fixed, 1);
  return inGrams(goal, value, base, kcalPerGram);
}

/** Whether more than a tenth above the calorie goal was eaten. A minimum can't be exceeded. */
export const isOverEating = (kcal: number, goal: number, isMin: boolean | undefined) =>
  !isMin && goal > 0 && kcal > goal * 1.1;

/**
 * Returns the calorie goal that the person has set. Without a date it is the value that stands for
 * all days.
 */
export const fixedCalorieGoal = (goals: Goals, date?: DateKey) =>
  goalValueForDate(goals.calories, date) ?? DEFAULT_CALORIES;

/**
 * Returns the calorie goal. A measured or estimated expenditure replaces the fixed goal once it is
 * known.
 */
export const effectiveCalorieGoal = (fixed: number, expenditure: number | null, factor: number) =>
  expenditure && expenditure > 0 ? Math.round(expenditure * factor) : fixed;

/** Returns how much of a goal was reached, in percent. Returns 0 if there is no goal. */
export const percentOfGoal = (value: number, goal: number | null) =>
  goal && goal > 0 ? (value / goal) * 100 : 0;

/** Energy has one goal, in kcal, whichever unit is shown. */
export const goalStorageKey = (id: string) => (id === 'kilojoules' ? 'calories' : id);

/** Converts goals of earlier versions, which had a separate one in kilojoules. */
export function migrateKilojouleGoal(goals: Goals): Goals {
  const { kilojoules: old, ...otherGoals } = goals;
  if (!old) return goals;
  const set = [single(old), ...(old.days ?? []).map(read)].some((value) => value && value > 0);
  if (otherGoals.calories || !set) return otherGoals;

  const toKcal = (value: number | null | undefined) => value && Nutrition.kjToKcal(value);
  const calories: Goal = { ...old, max: toKcal(old.max), min: toKcal(old.min) };
  if (old.days) calories.days = old.days.map((day) => toKcal(day) ?? null);
  for (const key of ['max', 'min'] as const) if (calories[key] == null) delete calories[key];
  return { ...otherGoals, calories };
}
