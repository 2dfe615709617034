import { addDays } from '../dates';
import { dayIn, readingOf, type Readings } from '../readings';
import type { DateKey } from '../records';
import { datesBetween } from '../series';

/**
 * Values that count more if they come from the maker itself, because the server may have computed
 * its own.
 */
const SAID = ['sleep_score', 'readiness_score', 'stress_score', 'sleep_duration_min'];

/** Returns a day's values for the cards of activity, sleep and heart. */
export function cardValuesOn(readings: Readings, date: DateKey): Record<string, number> {
  const day = dayIn('card', readings, date);
  const { sleep_score } = dayIn('sleepScoreCard', readings, date);
  if (sleep_score !== undefined) day.sleep_score = sleep_score;
  for (const metric of SAID) {
    const said = day[`${metric}_actual`];
    if (said !== undefined) day[metric] = said;
  }
  return day;
}

/** Returns a day's values for the cards of the body. */
export const bodyValuesOn = (readings: Readings, date: DateKey) =>
  dayIn('bodyCard', readings, date);

/** Returns a day's values for everything that looks back over weeks. */
export function pastDay(readings: Readings, date: DateKey): Record<string, number> {
  const known = Object.values(readings).flatMap((days) => Object.keys(days[date] ?? {}));
  return Object.fromEntries(known.map((metric) => [metric, readingOf(readings, date, metric)!]));
}

/**
 * Returns the values of the last days up to a date, the oldest first. Days without readings are
 * empty.
 */
export const pastDays = (readings: Readings, last: DateKey, count: number) =>
  datesBetween(addDays(last, 1 - count), last).map((date) => pastDay(readings, date));
