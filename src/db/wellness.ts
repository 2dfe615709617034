import {
  OPEN_NIGHT,
  readingsBySource,
  type Readings,
  type WellnessByDate,
} from '@/domain/readings';
import type { DateKey, WellnessReading } from '@/domain/records';
import {
  WELLNESS_COLUMNS,
  fromJson,
  wellnessColumns,
  type WellnessRow,
  type WireWellness,
  type WorkoutDraft,
} from '@/domain/wire';
import { serverNowIso } from '@/platform/server-clock';
import { always, read, transaction, type Current, type Reader } from './connection';
import { readMany, writer } from './rows';
import { upsertWorkout } from './workouts';

/** The value of one metric on a day, from one source. */
export type WellnessValue = Omit<WellnessRow, 'metadata'> & { metadata: Record<string, unknown> };

export type { WellnessByDate };

const write = writer(
  'wellness_data',
  'user_id, date, source, metric_type',
  ['user_id', ...WELLNESS_COLUMNS, 'synced_at', 'sync_status'],
  {
    unless: `wellness_data.value IS excluded.value AND wellness_data.metadata IS excluded.metadata`,
  },
);

/** The name of one source or several. Without it, all sources count. */
type Sources = string | readonly string[];

async function rowsOf(sql: Reader, from: DateKey, to: DateKey, sources?: Sources) {
  const wanted = typeof sources === 'string' ? [sources] : sources;
  return readMany<WellnessRow>(sql, {
    table: 'wellness_data',
    columns: 'id, date, source, metric_type, value, metadata, synced_at AS updated_at',
    long: ['metadata'],
    where: `user_id = 1 AND date BETWEEN ? AND ?
      AND (? IS NULL OR source IN (SELECT value FROM json_each(?)))`,
    values: [from, to, ...(wanted ? [1, JSON.stringify(wanted)] : [null, '[]'])],
  });
}

export const dbGetWellness = (
  from: DateKey,
  to: DateKey,
  sources?: Sources,
): Promise<WellnessValue[]> =>
  read(async (sql) =>
    (await rowsOf(sql, from, to, sources)).map((row) => ({
      ...row,
      metadata: fromJson<Record<string, unknown>>(row.metadata, {}),
    })),
  );

/**
 * Returns the readings of each day. If several sources measured the same, the phone's own health
 * data counts first, then the source whose name comes last.
 */
export const dbGetWellnessGrouped = (
  from: DateKey,
  to: DateKey,
  sources?: Sources,
): Promise<WellnessByDate> =>
  read(async (sql) => {
    const own = (source: string) => (source === 'health_connect' ? 1 : 0);
    const rows = await rowsOf(sql, from, to, sources);
    rows.sort((a, b) => own(a.source) - own(b.source) || (a.source < b.source ? -1 : 1));
    const days: WellnessByDate = {};
    for (const { date, metric_type, value } of rows)
      if (value !== null) (days[date] ??= {})[metric_type] = value;
    return days;
  });

const valuesBetween = (from: DateKey, to: DateKey, metadata: string): Promise<Readings> =>
  read(async (sql) =>
    readingsBySource(
      await readMany(sql, {
        table: 'wellness_data',
        columns: 'date, source, metric_type, value',
        long: [],
        where: 'user_id = 1 AND date BETWEEN ? AND ? AND metadata IS NOT ?',
        values: [from, to, metadata],
      }),
    ),
  );

/** Returns only the values, for screens that show months of them. */
export const dbGetReadings = (from: DateKey, to: DateKey) => valuesBetween(from, to, '');
/** Returns the values without those of a night that isn't over. */
export const dbGetFinalReadings = (from: DateKey, to: DateKey) =>
  valuesBetween(from, to, JSON.stringify(OPEN_NIGHT));

export const dbGetWellnessByDate = (date: DateKey, sources?: Sources) =>
  dbGetWellnessGrouped(date, date, sources);

/** Returns the latest value of a metric that is above 0. */
export const dbGetLatestWellness = (metric: string): Promise<WellnessReading | null> =>
  read(async (sql) => {
    const [row] = await sql.query<WellnessReading>(
      `SELECT date, value, source FROM wellness_data
       WHERE user_id = 1 AND metric_type = ? AND value > 0 ORDER BY date DESC LIMIT 1`,
      [metric],
    );
    return row ?? null;
  });

const measured = (reading: WireWellness) => ({
  user_id: 1,
  ...wellnessColumns(reading),
  synced_at: serverNowIso(),
  sync_status: 'pending',
});

/**
 * Saves a value that was measured on this phone. The next push sends it, unless it has stayed the
 * same.
 */
export const dbUpsertWellness = (
  date: DateKey,
  source: string,
  metric_type: string,
  value: number,
  metadata: WireWellness['metadata'] = {},
) =>
  transaction((sql) =>
    sql.runAll([write([measured({ date, source, metric_type, value, metadata })])]),
  );

/** Saves the phone's own health data of a day, all of it or nothing. */
export const dbSaveMeasured = (
  date: DateKey,
  values: Record<string, number>,
  workouts: WorkoutDraft[],
  current: Current = always,
) =>
  transaction(async (sql) => {
    if (!current()) return;
    const readings = Object.entries(values).map(([metric_type, value]) =>
      measured({ date, source: 'health_connect', metric_type, value }),
    );
    await sql.runAll([write(readings), ...workouts.map(upsertWorkout)]);
  });
