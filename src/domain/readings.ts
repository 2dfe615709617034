import type { DateKey } from './records';

/** Values by metric, by day. */
export type WellnessByDate = Record<DateKey, Record<string, number>>;

/** Who measures. What a phone has of its own goes with the first, and counts before it. */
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
    if (ofPhone || !(metric_type in day)) day[metric_type] = value;
  }
  return readings;
}

/** What a scale knows best; everything else is for a watch to say. */
const WEIGHED = ['weight_kg', 'body_fat_pct', 'body_water_pct', 'muscle_mass_kg'];
const WATCH_FIRST: readonly ReadingSource[] = ['garmin', 'fitbit', 'withings'];
const SCALE_FIRST: readonly ReadingSource[] = ['withings', 'fitbit', 'garmin'];

/** A day's value of a metric: of several sources one counts. */
export function readingOf(readings: Readings, date: DateKey, metric: string): number | null {
  const order = WEIGHED.includes(metric) ? SCALE_FIRST : WATCH_FIRST;
  const source = order.find((one) => readings[one]?.[date]?.[metric] !== undefined);
  return source ? readings[source]![date]![metric]! : null;
}
