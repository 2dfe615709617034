/*
 * Keeps exercise entries in the local table `activity_log` and works out the energy burned on a
 * day. Creating and changing an entry share one path: inside a transaction the row is written and
 * then read back, so callers get the values as stored, not as passed. Each write, deletion
 * included, marks its row 'pending'. Reads of entries skip rows that have a deletion time.
 */
import { localId, type LocalId } from '@/domain/ids';
import type { ActivityDraft, ActivityEntry, DateKey } from '@/domain/records';
import {
  ACTIVITY_COLUMNS,
  activityColumns,
  activityFromRow,
  type ActivityRow,
} from '@/domain/wire';
import { madeNow, serverNowIso } from '@/platform/server-clock';
import { read, transaction, type Reader, type Sql } from './connection';
import { writer } from './rows';

const COLUMNS = ['id', 'server_id', ...ACTIVITY_COLUMNS, 'created_at', 'updated_at'].join(', ');

/**
 * `save` passes a new `created_at` every time, but a row keeps its first one, because the column
 * is listed under `once`.
 */
const write = writer(
  'activity_log',
  'id',
  ['id', ...ACTIVITY_COLUMNS, 'created_at', 'updated_at', 'sync_status'],
  { once: ['created_at'] },
);

async function entryIn(sql: Reader, id: LocalId): Promise<ActivityEntry | null> {
  const [row] = await sql.query<ActivityRow>(
    `SELECT ${COLUMNS} FROM activity_log WHERE id = ? AND deleted_at IS NULL`,
    [id],
  );
  return row ? activityFromRow(row) : null;
}

async function save(
  sql: Sql,
  entry: ActivityDraft,
  id: LocalId | null,
  updated_at: string,
): Promise<ActivityEntry> {
  // The entry's own columns come first, so they can't replace the id, times or state set here.
  const { statement, values } = write([
    { ...activityColumns(entry), id, created_at: madeNow(), updated_at, sync_status: 'pending' },
  ]);
  const { lastId } = await sql.run(statement, values);
  // `lastId` is needed only for a new row. A changed one is read by the id that was given.
  return (await entryIn(sql, id ?? localId(lastId)))!;
}

export const dbGetActivityRange = (from: DateKey, to: DateKey): Promise<ActivityEntry[]> =>
  read(async (sql) =>
    (
      await sql.query<ActivityRow>(
        `SELECT ${COLUMNS} FROM activity_log
         WHERE user_id = 1 AND date BETWEEN ? AND ? AND deleted_at IS NULL ORDER BY date, id`,
        [from, to],
      )
    ).map(activityFromRow),
  );
export const dbGetActivity = (date: DateKey) => dbGetActivityRange(date, date);

/** Returns the energy that a day's exercise has burned, and the highest value of a wearable. */
export const dbActivityCalories = (date: DateKey): Promise<{ manual: number; wearable: number }> =>
  read(async (sql) => {
    // Several wearables may report the same day, so their highest value counts, not their sum:
    // 449.6 and 20 give 450. Without rows both results are null, which become 0 below.
    const [sums] = await sql.query<{ manual: number | null; wearable: number | null }>(
      `SELECT
         (SELECT sum(kcal) FROM activity_log
          WHERE user_id = 1 AND date = ?1 AND deleted_at IS NULL) AS manual,
         (SELECT max(value) FROM wellness_data
          WHERE user_id = 1 AND date = ?1 AND metric_type = 'active_calories') AS wearable`,
      [date],
    );
    const whole = (kcal?: number | null) => Math.max(0, Math.round(kcal ?? 0));
    return { manual: whole(sums?.manual), wearable: whole(sums?.wearable) };
  });

export const dbCreateActivity = (entry: ActivityDraft): Promise<ActivityEntry> =>
  transaction((sql) => save(sql, entry, null, serverNowIso()));

/** Changes an entry, but not its date. Returns null if there is no such entry. */
export const dbUpdateActivity = (
  id: LocalId,
  changes: Partial<ActivityDraft>,
): Promise<ActivityEntry | null> =>
  transaction(async (sql) => {
    const entry = await entryIn(sql, id);
    if (!entry) return null;
    // The stored date comes last, so it wins over a date in `changes`.
    return save(sql, { ...entry, ...changes, date: entry.date }, id, serverNowIso());
  });

/**
 * The row stays, as a deletion that is still to be sent needs a row that says so.
 */
export const dbDeleteActivity = (id: LocalId) =>
  transaction((sql) =>
    sql.run(
      `UPDATE activity_log SET deleted_at = ?1, updated_at = ?1, sync_status = 'pending'
       WHERE id = ?2`,
      [serverNowIso(), id],
    ),
  );
