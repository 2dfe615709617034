import { addDays } from '../dates';
import { dayIn, readingOf, type Readings } from '../readings';
import type { DateKey } from '../records';
import { datesBetween } from '../series';

/** What a maker says itself, beside what a server worked out. */
const SAID = ['sleep_score', 'readiness_score', 'stress_score', 'sleep_duration_min'];

/** A day as the cards of activity, sleep and heart show it. */
export function dayOf(readings: Readings, date: DateKey): Record<string, number> {
  const day = dayIn('card', readings, date);
  const { sleep_score } = dayIn('sleepScoreCard', readings, date);
  if (sleep_score !== undefined) day.sleep_score = sleep_score;
  for (const metric of SAID) {
    const said = day[`${metric}_actual`];
    if (said !== undefined) day[metric] = said;
  }
  return day;
}

/** A day as the cards of the body show it. */
export const bodyOf = (readings: Readings, date: DateKey) => dayIn('bodyCard', readings, date);

/** A day among others, as every look back over weeks takes it. */
export function pastDay(readings: Readings, date: DateKey): Record<string, number> {
  const known = Object.values(readings).flatMap((days) => Object.keys(days[date] ?? {}));
  return Object.fromEntries(known.map((metric) => [metric, readingOf(readings, date, metric)!]));
}

/** The last days up to a date, the oldest first; one without readings is empty. */
export const pastDays = (readings: Readings, last: DateKey, count: number) =>
  datesBetween(addDays(last, 1 - count), last).map((date) => pastDay(readings, date));
