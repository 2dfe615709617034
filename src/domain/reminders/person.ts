import { bodyStatValue, convertWeight } from '../body-stats';
import { readingOf, type Readings } from '../readings';
import type { DateKey, DayListName, DiaryDay, Fast, Goals } from '../records';
import type { Voice } from '../text-key';
import type { WaterUnit } from '../water';

/** The person's settings: what to remind them of, when, and in which units. */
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
  'date' | DayListName | 'body_stats' | 'completed_at' | 'completed_meals'
>;

/** Everything that reminders depend on. The functions read it only if a reminder needs it. */
export interface RemindedPerson {
  wishes: Wishes;
  timezone: string;
  voice: Voice;
  day(date: DateKey): LoggedDay;
  /** The readings of the last days. */
  readings(): Readings;
  /** The day's calorie goal in kcal, with what was earned by exercise. */
  calorieGoal(date: DateKey): number;
  /** The fasts that are running. */
  fasts(): readonly Fast[];
}

/** Returns a day's weight in the person's unit, typed or measured, or null. */
export function weightOn({ wishes, day, readings }: RemindedPerson, date: DateKey): number | null {
  const { weightUnit } = wishes;
  const typed = bodyStatValue(day(date).body_stats, 'weight', weightUnit);
  if (typed) return typed;
  const measured = readingOf(readings(), date, 'weight_kg');
  return measured ? convertWeight(measured, 'kg', weightUnit) : null;
}
