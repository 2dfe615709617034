import type { DateKey } from './records';

/** Values by metric, by day. */
export type WellnessByDate = Record<DateKey, Record<string, number>>;

/**
 * The makers of watches and scales. Readings from the phone itself are stored under the first one, whose
 * own readings take precedence.
 */
export const READING_SOURCES = ['fitbit', 'garmin', 'withings'] as const;
export type ReadingSource = (typeof READING_SOURCES)[number];
/** What each of them has measured. One that is missing could not be asked. */
export type Readings = Partial<Record<ReadingSource, WellnessByDate>>;

interface Row {
  date: DateKey;
  source: string;
  metric_type: string;
  value: number | null;
}

export function readingsBySource(rows: readonly Row[]): Required<Readings> {
  const readings: Required<Readings> = { fitbit: {}, garmin: {}, withings: {} };
  for (const { date, source, metric_type, value } of rows) {
    const ofPhone = source === 'health_connect';
    const known = READING_SOURCES.find((one) => one === (ofPhone ? 'fitbit' : source));
    if (!known || value === null) continue;
    const day = (readings[known][date] ??= {});
    if (!ofPhone || !(metric_type in day)) day[metric_type] = value;
  }
  return readings;
}

/** Which source is used where several have a value: the first in the list that has one. */
const WHOSE = {
  /** In goals and statistics, and wherever days are looked back on. */
  watched: ['garmin', 'fitbit', 'withings'],
  weighed: ['withings', 'fitbit', 'garmin'],
  /** On the cards of a day. */
  card: ['fitbit', 'garmin'],
  sleepScoreCard: ['garmin', 'fitbit'],
  bodyCard: ['withings', 'fitbit'],
} satisfies Record<string, readonly ReadingSource[]>;

/** All that is known of a day, as it counts in a place. */
export const dayIn = (place: keyof typeof WHOSE, readings: Readings, date: DateKey) =>
  WHOSE[place].reduceRight<Record<string, number>>(
    (day, source) => ({ ...day, ...readings[source]?.[date] }),
    {},
  );

/** Metrics that scales measure best. For all others watches come first. */
const WEIGHED = ['weight_kg', 'body_fat_pct', 'body_water_pct', 'muscle_mass_kg'];

/** A day's value of a metric, from the source that counts for it. */
export function readingOf(readings: Readings, date: DateKey, metric: string): number | null {
  const order = WHOSE[WEIGHED.includes(metric) ? 'weighed' : 'watched'];
  const source = order.find((one) => readings[one]?.[date]?.[metric] !== undefined);
  return source ? readings[source]![date]![metric]! : null;
}
