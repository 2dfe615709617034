import { addDays } from '../dates';
import { readingOf, type Readings, type ReadingSource, type WellnessByDate } from '../readings';
import type { DateKey } from '../records';
import { datesBetween } from '../series';

/** Each source apart. A server answers what a phone has of its own among Fitbit's. */
export interface SideBySide extends Readings {
  health_connect?: WellnessByDate;
}

/** The same as a server answers it: of one day, Fitbit's own word counts before the phone's. */
export function withPhone({ health_connect, ...readings }: SideBySide): Readings {
  if (!health_connect) return readings;
  const fitbit = { ...health_connect };
  for (const [date, day] of Object.entries(readings.fitbit ?? {}))
    fitbit[date] = { ...fitbit[date], ...day };
  return { ...readings, fitbit };
}

/** Whose value counts where: the first that has one. What looks back asks `readingOf`. */
const WHOSE = {
  card: ['fitbit', 'garmin'],
  sleepScore: ['garmin', 'fitbit'],
  body: ['withings', 'fitbit'],
} satisfies Record<string, readonly ReadingSource[]>;

const valuesOf = (readings: Readings, date: DateKey, place: keyof typeof WHOSE) =>
  WHOSE[place].reduceRight<Record<string, number>>(
    (day, source) => ({ ...day, ...readings[source]?.[date] }),
    {},
  );

/** What a maker says itself, beside what a server worked out. */
const SAID = ['sleep_score', 'readiness_score', 'stress_score', 'sleep_duration_min'];

/** A day as the cards of activity, sleep and heart show it. */
export function dayOf(readings: Readings, date: DateKey): Record<string, number> {
  const day = valuesOf(readings, date, 'card');
  const { sleep_score } = valuesOf(readings, date, 'sleepScore');
  if (sleep_score !== undefined) day.sleep_score = sleep_score;
  for (const metric of SAID) {
    const said = day[`${metric}_actual`];
    if (said !== undefined) day[metric] = said;
  }
  return day;
}

/** A day as the cards of the body show it. */
export const bodyOf = (readings: Readings, date: DateKey) => valuesOf(readings, date, 'body');

/** A day among others, as every look back over weeks takes it. */
export function pastDay(readings: Readings, date: DateKey): Record<string, number> {
  const known = Object.values(readings).flatMap((days) => Object.keys(days[date] ?? {}));
  return Object.fromEntries(known.map((metric) => [metric, readingOf(readings, date, metric)!]));
}

/** The last days up to a date, the oldest first; one without readings is empty. */
export const pastDays = (readings: Readings, last: DateKey, count: number) =>
  datesBetween(addDays(last, 1 - count), last).map((date) => pastDay(readings, date));
