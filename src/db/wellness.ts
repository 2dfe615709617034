import { readingsBySource, type Readings, type WellnessByDate } from '@/domain/readings';
import type { DateKey, WellnessReading } from '@/domain/records';
import {
  WELLNESS_COLUMNS,
  fromJson,
  wellnessColumns,
  type WellnessRow,
  type WireWellness,
} from '@/domain/wire';
import { deviceNowIso } from './clock';
import { read, transaction, type Reader } from './connection';
import { readMany, writer } from './rows';

/** A day's value of one metric from one source. */
export type WellnessValue = Omit<WellnessRow, 'metadata'> & { metadata: Record<string, unknown> };

export type { WellnessByDate };

const write = writer('wellness_data', 'user_id, date, source, metric_type', [
  'user_id',
  ...WELLNESS_COLUMNS,
  'synced_at',
  'sync_status',
]);

/** From one source, from several, or from all. */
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

/** Where several sources measured the same, the phone's own health data count, then the last by name. */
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

/** The values alone, for screens that show months of them. */
export const dbGetReadings = (from: DateKey, to: DateKey): Promise<Readings> =>
  read(async (sql) =>
    readingsBySource(
      await readMany(sql, {
        table: 'wellness_data',
        columns: 'date, source, metric_type, value',
        long: [],
        where: 'user_id = 1 AND date BETWEEN ? AND ?',
        values: [from, to],
      }),
    ),
  );

export const dbGetWellnessByDate = (date: DateKey, sources?: Sources) =>
  dbGetWellnessGrouped(date, date, sources);

/** The newest value above 0 of a metric. */
export const dbGetLatestWellness = (metric: string): Promise<WellnessReading | null> =>
  read(async (sql) => {
    const [row] = await sql.query<WellnessReading>(
      `SELECT date, value, source FROM wellness_data
       WHERE user_id = 1 AND metric_type = ? AND value > 0 ORDER BY date DESC LIMIT 1`,
      [metric],
    );
    return row ?? null;
  });

/** Only what was measured on this phone; the next push carries it. */
export const dbUpsertWellness = (
  date: DateKey,
  source: string,
  metric_type: string,
  value: number,
  metadata: WireWellness['metadata'] = {},
) =>
  transaction((sql) => {
    const columns = wellnessColumns({ date, source, metric_type, value, metadata });
    const synced_at = deviceNowIso();
    return sql.runAll([write([{ user_id: 1, ...columns, synced_at, sync_status: 'pending' }])]);
  });
