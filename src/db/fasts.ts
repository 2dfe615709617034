/*
 * Stores fasts and their changes on this phone and marks each changed row as pending for the sync.
 * Reads go through `find`, which leaves out deleted fasts. Starting and editing go through `save`,
 * while ending and deleting update the row directly. Each change runs in one transaction, so what
 * it checks first still holds when it writes.
 */
import { localId, type LocalId } from '@/domain/ids';
import type { Fast } from '@/domain/records';
import { nowIso } from '@/platform/clock';
import { FAST_COLUMNS, fastColumns, fastFromRow, type FastRow } from '@/domain/wire';
import { translate } from '@/i18n';
import { madeNow, serverNowIso } from '@/platform/server-clock';
import { read, transaction, type Reader, type Sql } from './connection';
import { writer } from './rows';

const COLUMNS = ['id', 'server_id', ...FAST_COLUMNS, 'created_at', 'updated_at'].join(', ');

/**
 * `save` passes a new `created_at` for existing fasts too, which is why that column is listed
 * under `once`.
 */
const write = writer(
  'fasts',
  'id',
  ['id', ...FAST_COLUMNS, 'created_at', 'updated_at', 'sync_status'],
  { once: ['created_at'] },
);

/**
 * `rest` becomes part of the statement, so it must be fixed text with exactly one placeholder, for
 * `value`. User input belongs in `value`.
 */
async function find(sql: Reader, rest: string, value: number): Promise<Fast[]> {
  const rows = await sql.query<FastRow>(
    `SELECT ${COLUMNS} FROM fasts WHERE deleted_at IS NULL AND ${rest}`,
    [value],
  );
  return rows.map(fastFromRow);
}
const fastIn = async (sql: Reader, id: LocalId) => (await find(sql, 'id = ?', id))[0] ?? null;

/** Two fasts can be running if one came from the server. The later one counts. */
const activeIn = async (sql: Reader) =>
  (await find(sql, 'user_id = 1 AND end_at IS NULL ORDER BY start_at DESC LIMIT ?', 1))[0] ?? null;

export const dbGetActiveFast = () => read(activeIn);

/** Returns the latest fasts first. */
export const dbGetFasts = (limit = 60) =>
  read((sql) => find(sql, 'user_id = 1 ORDER BY start_at DESC LIMIT ?', limit));

async function save(
  sql: Sql,
  fast: Omit<Fast, 'id'>,
  id: LocalId | null,
  updated_at: string,
): Promise<Fast> {
  const { statement, values } = write([
    { ...fastColumns(fast), id, created_at: madeNow(), updated_at, sync_status: 'pending' },
  ]);
  // A new fast has a null id and gets one from SQLite. An existing fast is read by its own id,
  // because the last inserted id only describes inserts.
  const { lastId } = await sql.run(statement, values);
  return (await fastIn(sql, id ?? localId(lastId)))!;
}

export const dbStartFast = (goal_hours?: number | null, start_at?: string | null): Promise<Fast> =>
  transaction(async (sql) => {
    // The check shares the transaction with the write, so of two quick starts the second one sees
    // the first and fails.
    if (await activeIn(sql)) throw new Error(translate('fasting.in_progress'));
    const fast = {
      start_at: start_at || nowIso(),
      end_at: null,
      goal_hours: goal_hours ?? 0,
    };
    return save(sql, fast, null, serverNowIso());
  });

/** Ends a fast. If it has ended already, its end doesn't change. */
export const dbEndFast = (id: LocalId): Promise<Fast | null> =>
  transaction(async (sql) => {
    // For a fast that has ended no row matches, so it isn't marked for sending again either. An
    // unknown or deleted id gives null below.
    await sql.run(
      `UPDATE fasts SET end_at = ?, updated_at = ?, sync_status = 'pending'
       WHERE id = ? AND end_at IS NULL`,
      [nowIso(), serverNowIso(), id],
    );
    return fastIn(sql, id);
  });

export type FastChanges = Partial<Pick<Fast, 'start_at' | 'end_at' | 'goal_hours' | 'notes'>>;

export const dbUpdateFast = (id: LocalId, changes: FastChanges): Promise<Fast | null> =>
  transaction(async (sql) => {
    const fast = await fastIn(sql, id);
    // Undefined means unchanged, but null is a value: `{ end_at: null }` makes an ended fast run
    // again. Without any change nothing is written or marked as pending.
    const changed = FAST_COLUMNS.filter((column) => changes[column] !== undefined);
    if (!fast || !changed.length) return fast;
    const next = {
      ...fast,
      ...Object.fromEntries(changed.map((column) => [column, changes[column]])),
    };
    return save(sql, next, id, serverNowIso());
  });

/**
 * The row stays and becomes pending, so the deletion can still be sent. `?1` gives both columns
 * the same time.
 */
export const dbDeleteFast = (id: LocalId) =>
  transaction((sql) =>
    sql.run(
      `UPDATE fasts SET deleted_at = ?1, updated_at = ?1, sync_status = 'pending' WHERE id = ?2`,
      [serverNowIso(), id],
    ),
  );
