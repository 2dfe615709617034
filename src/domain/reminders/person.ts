import { bodyStatValue, convertWeight } from '../body-stats';
import { readingOf, type Readings } from '../readings';
import type { DateKey, DiaryDay, Fast, Goals } from '../records';
import type { Voice } from '../text-key';
import type { WaterUnit } from '../water';

/** What somebody wants to be told of, when, and in which units. */
export interface Wishes {
  notifWaterReminders: boolean;
  notifWaterInterval: number;
  notifMealReminders: boolean;
  notifMealTimes: readonly string[];
  notifWeighIn: boolean;
  notifWeighInTime: string;
  notifBedtime: boolean;
  notifBedtimeTime: string;
  notifBedtimeWindDown: boolean;
  notifBedtimeWindDownMin: number;
  notifBedtimeSmart: boolean;
  notifWeeklySummary: boolean;
  /** Sunday is 0. */
  weeklySummaryDay: number;
  weeklySummaryTime: string;
  fastingEnabled: boolean;
  fastingNotifyOnGoal: boolean;
  mealNames: readonly string[];
  goals: Goals;
  waterGoalMl: number;
  waterUnit: WaterUnit;
  energyUnit: string;
  weightUnit: string;
}

export type LoggedDay = Pick<
  DiaryDay,
  'date' | 'items' | 'water' | 'body_stats' | 'completed_at' | 'completed_meals'
>;

/** Whoever is to be reminded. What is known of them is read only if a reminder depends on it. */
export interface Person {
  wishes: Wishes;
  timezone: string;
  voice: Voice;
  day(date: DateKey): LoggedDay;
  /** Of the last days. */
  readings(): Readings;
  /** In kcal, with what was earned by moving. */
  calorieGoal(date: DateKey): number;
  /** Those that haven't ended. */
  fasts(): readonly Fast[];
}

/** The weight of a day in the person's unit, typed or measured; null without one. */
export function weightOn({ wishes, day, readings }: Person, date: DateKey): number | null {
  const { weightUnit } = wishes;
  const typed = bodyStatValue(day(date).body_stats, 'weight', weightUnit);
  if (typed) return typed;
  const measured = readingOf(readings(), date, 'weight_kg');
  return measured ? convertWeight(measured, 'kg', weightUnit) : null;
}
