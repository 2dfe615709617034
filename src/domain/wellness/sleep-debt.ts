import { addDays } from '../dates';
import { averageGoalValue, goalValueForDate } from '../goals';
import { readingOf, type Readings } from '../readings';
import type { DateKey, Goals } from '../records';
import { datesBetween } from '../series';

/** In minutes. Used if the person has set no goal. */
export const USUAL_SLEEP = 480;

export const DEBT_WINDOWS = [7, 14, 30] as const;

export interface SleepDebt {
  /** In whole minutes. */
  debtMin: number;
  /** The number of nights with a known length. */
  nights: number;
  goalMin: number;
}

/**
 * Adds up how much sleep was missing to the goal in the last nights. A long night doesn't make up
 * for a short one.
 */
export function sleepDebt(
  readings: Readings,
  today: DateKey,
  window: number,
  goals: Goals,
): SleepDebt | null {
  const goal = goals.sleep_duration_min;
  const missing = datesBetween(addDays(today, 1 - window), today).flatMap((date) => {
    const slept = readingOf(readings, date, 'sleep_duration_min');
    if (slept === null) return [];
    return [Math.max(0, (goalValueForDate(goal, date) || USUAL_SLEEP) - slept)];
  });
  if (!missing.length) return null;
  return {
    debtMin: Math.round(missing.reduce((sum, minutes) => sum + minutes)),
    nights: missing.length,
    goalMin: Math.round(averageGoalValue(goal) || USUAL_SLEEP),
  };
}

/**
 * Returns the colour for a sleep debt. Two hours or more take over a week of regular nights to make
 * up for.
 */
export const debtTone = ({ debtMin }: SleepDebt) =>
  !debtMin ? 'good' : debtMin < 120 ? 'warning' : 'bad';
