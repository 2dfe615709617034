import type { DateKey } from './records';

/** Values by date and metric. */
export type WellnessByDate = Record<DateKey, Record<string, number>>;

/**
 * The makers of watches and scales. Measurements of the phone itself are stored under the first
 * one, whose own values count more.
 */
export const READING_SOURCES = ['fitbit', 'garmin', 'withings'] as const;
export type ReadingSource = (typeof READING_SOURCES)[number];
/** The readings of each source. If a source is missing, it could not be asked. */
export type Readings = Partial<Record<ReadingSource, WellnessByDate>>;

/**
 * Stored with the values of a night that isn't over. They are shown, but nobody is warned because of
 * them.
 */
export const OPEN_NIGHT = { open_night: true };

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

/** Which source counts if several have a value. The first one in the list that has a value does. */
const WHOSE = {
  /** For goals, statistics, and everything that looks back. */
  watched: ['garmin', 'fitbit', 'withings'],
  weighed: ['withings', 'fitbit', 'garmin'],
  /** For the cards of a day. */
  card: ['fitbit', 'garmin'],
  sleepScoreCard: ['garmin', 'fitbit'],
  bodyCard: ['withings', 'fitbit'],
} satisfies Record<string, readonly ReadingSource[]>;

/** Returns all values of a day, as they count in one of these places. */
export const dayIn = (place: keyof typeof WHOSE, readings: Readings, date: DateKey) =>
  WHOSE[place].reduceRight<Record<string, number>>(
    (day, source) => ({ ...day, ...readings[source]?.[date] }),
    {},
  );

/** Metrics that scales measure best. For all others watches count more. */
const WEIGHED = ['weight_kg', 'body_fat_pct', 'body_water_pct', 'muscle_mass_kg'];

/** Returns a day's value of a metric, from the source that counts for it. */
export function readingOf(readings: Readings, date: DateKey, metric: string): number | null {
  const order = WHOSE[WEIGHED.includes(metric) ? 'weighed' : 'watched'];
  const source = order.find((one) => readings[one]?.[date]?.[metric] !== undefined);
  return source ? readings[source]![date]![metric]! : null;
}
