import { localId, type LocalId, type ServerId } from '@/domain/ids';
import { inParts } from '@/domain/parts';
import { knownAgain, type Marks, replacesExisting } from '@/domain/restore';
import {
  foodToWire,
  mealToWire,
  toJson,
  WELLNESS_COLUMNS,
  wellnessColumns,
  WORKOUT_COLUMNS,
  workoutColumns,
  type WireWellness,
  type WireWorkout,
} from '@/domain/wire';
import { translate } from '@/i18n';
import { madeNow, serverNowIso } from '@/platform/server-clock';
import type { SqlValue } from '@/platform/sqlite';
import { read, transaction, type Reader } from './connection';
import { forgetFoods } from './foods';
import { pulledTables, type KnownRow, type PulledTable } from './pulled';
import { readMany, writer } from './rows';

/** The ids that a record of a backup has on this phone. */
export interface RowIds {
  id: LocalId;
  server_id: ServerId | null;
}
/** A record in the form of the screens, or in that of an earlier version. */
export type Exported = Marks & Record<string, unknown>;
type StoredRow = KnownRow & Marks;

const same = (row: Exported) => row;
const toWire = { foods: foodToWire, meals: mealToWire, activity_log: same, fasts: same };

const CALLED = {
  foods: 'name, brand',
  meals: 'name',
  activity_log: 'name, date',
  fasts: 'start_at',
};

async function findAgain(sql: Reader, table: PulledTable) {
  const there = await readMany<StoredRow & { needed: unknown }>(sql, {
    table,
    columns: [
      'id, server_id, created_at, updated_at, deleted_at, sync_status',
      CALLED[table],
      `${pulledTables[table].needs} AS needed`,
      ...pulledTables[table].known,
    ].join(', '),
    long: [],
    where: 'user_id = 1',
  });
  // A record that was deleted for good must not come back under its old id.
  return { find: knownAgain(there.filter(({ needed }) => needed !== '')), there };
}

/** Returns the records of a backup that this phone lacks, or has only in an earlier version. */
export const dbWantedRows = (table: PulledTable, rows: Exported[]) =>
  read(async (sql) => {
    const { find } = await findAgain(sql, table);
    return rows.filter((row) => replacesExisting(row, find(row)));
  });

/**
 * Returns the records of an export. Those that are on this phone already get the id and the time of
 * creation that the server has for them. Rejects if one of them still waits to be sent, because
 * then the server would have it twice.
 */
export const dbAsServerKnows = (table: PulledTable, rows: Exported[]) =>
  read(async (sql) => {
    const { find } = await findAgain(sql, table);
    return rows.map((row) => {
      const there = find(row);
      if (there && !there.server_id && !there.deleted_at)
        throw new Error(translate('errors.sync_first'));
      if (!there?.server_id) return row;
      const { server_id, created_at } = there;
      return { ...row, server_id, created_at };
    });
  });

const AT_ONCE = 500;

/**
 * Restores records of a backup, all of them or none. Returns the ids that each of them has on this
 * phone. A new record keeps its old id if no other record ever had it, so that it is recognised
 * even after it was renamed.
 */
export const dbRestoreRows = (table: PulledTable, rows: Exported[]): Promise<RowIds[]> =>
  transaction(async (sql) => {
    if (table === 'foods') forgetFoods();
    const { write, cells } = pulledTables[table];
    const { find, there } = await findAgain(sql, table);
    const [last] = await sql.query<{ seq: number }>(
      'SELECT seq FROM sqlite_sequence WHERE name = ?',
      [table],
    );
    const used = last?.seq ?? 0;
    let highest = rows.reduce((most, { id }) => Math.max(most, Number(id) || 0), used);
    const taken = new Set<number>();
    const servers = new Set(there.map(({ server_id }) => server_id));
    function newId(id: number): LocalId {
      const isFree = Number.isInteger(id) && id > used && !taken.has(id);
      taken.add(isFree ? id : ++highest);
      return localId(isFree ? id : highest);
    }

    const here: RowIds[] = [];
    let changes: Parameters<typeof write>[0] = [];
    function restore(row: Exported): RowIds {
      const known = find(row);
      if (known && !replacesExisting(row, known)) return known;
      const server = row.server_id as ServerId | null | undefined;
      const is = known ?? {
        id: newId(Number(row.id)),
        server_id: server && !servers.has(server) ? server : null,
      };
      const updated_at = known?.deleted_at ? null : row.updated_at;
      const content: Record<string, SqlValue> = cells(toWire[table](row as never) as never, known);
      const state = {
        id: is.id,
        server_id: is.server_id,
        created_at: String(row.created_at || madeNow()),
        updated_at: String(updated_at || serverNowIso()),
        deleted_at: null,
        sync_status: 'pending',
      };
      changes.push(Object.assign(content, state));
      return is;
    }
    for (const part of inParts(rows, AT_ONCE)) {
      changes = [];
      here.push(...part.map(restore));
      if (changes.length) await sql.runAll([write(changes)]);
    }
    return here;
  });

/** A backup doesn't say when something was measured, so existing values may be newer and stay. */
const unless = 'true';
const addReadings = writer(
  'wellness_data',
  'user_id, date, source, metric_type',
  ['user_id', ...WELLNESS_COLUMNS, 'synced_at', 'sync_status'],
  { unless },
);
const addWorkouts = writer(
  'workouts',
  'user_id, source, source_id',
  ['user_id', ...WORKOUT_COLUMNS, 'gps_data', 'updated_at', 'sync_status'],
  { unless },
);

export const dbRestoreReadings = (readings: WireWellness[]) =>
  transaction((sql) => {
    const synced_at = serverNowIso();
    const state = { user_id: 1, synced_at, sync_status: 'pending' };
    return sql.runAll([
      addReadings(readings.map((one) => ({ ...wellnessColumns(one), ...state }))),
    ]);
  });

export const dbRestoreWorkouts = (workouts: WireWorkout[]) =>
  transaction((sql) => {
    const updated_at = serverNowIso();
    const state = { user_id: 1, updated_at, sync_status: 'pending' };
    const rows = workouts.map((one) => ({
      ...workoutColumns(one),
      gps_data: one.gps_data ? toJson(one.gps_data, {}) : null,
      ...state,
    }));
    return sql.runAll([addWorkouts(rows)]);
  });
