import type { LocalId, ServerId } from '@/domain/ids';
import { eachList, listOfTombstone, type DateKey, type DeletedUuids } from '@/domain/records';
import type {
  ActivityRow,
  DayRow,
  FastRow,
  FoodRow,
  MealRow,
  WellnessRow,
  WorkoutRow,
} from '@/domain/wire';
import { always, read, transaction, type Current, type Reader } from './connection';
import { DAYS } from './diary';
import { forgetFoods } from './foods';
import { listed, readMany } from './rows';
import { unsentWorkouts } from './schema';

interface Rows {
  foods: FoodRow;
  meals: MealRow;
  diary: DayRow;
  activity_log: ActivityRow;
  fasts: FastRow;
  wellness_data: WellnessRow;
  workouts: WorkoutRow;
}
export type PushedTable = keyof Rows;
export type PendingIds = Record<PushedTable, LocalId[]>;
export type PendingRows = { [Table in PushedTable]: Rows[Table][] } & {
  /** By date. A day may have deleted entries and no other change. */
  tombstones: Record<DateKey, DeletedUuids>;
};

/** How to find the rows that the server doesn't have yet, and which columns can be long. */
const pending = "sync_status = 'pending'";
const tables: Record<PushedTable, { where: string; long: string[] }> = {
  foods: { where: pending, long: ['nutrition', 'img_url', 'notes'] },
  meals: { where: pending, long: ['items', 'nutrition', 'img_url', 'notes'] },
  diary: { where: pending, long: DAYS.long },
  activity_log: { where: pending, long: [] },
  fasts: { where: pending, long: ['notes'] },
  wellness_data: { where: pending, long: ['metadata'] },
  workouts: { where: unsentWorkouts, long: ['gps_data'] },
};
const names = Object.keys(tables) as PushedTable[];

/**
 * Returns the ids of all rows that wait to be sent, including deleted ones. There may be too many
 * rows to read them all at once.
 */
export const dbGetPendingIds = (): Promise<PendingIds> =>
  read(async (sql) => {
    const lists = names.map(
      (table) =>
        `(SELECT json_group_array(id) FROM ${table} WHERE ${tables[table].where}) AS ${table}`,
    );
    const [row] = await sql.query<Record<PushedTable, string>>(`SELECT ${lists.join(', ')}`);
    return Object.fromEntries(names.map((table) => [table, JSON.parse(row![table])])) as PendingIds;
  });

/** Whether something that this phone has measured waits to be sent. */
export const dbHasUnsentReadings = (): Promise<boolean> =>
  read(async (sql) => {
    const exist = (['wellness_data', 'workouts'] as const).map(
      (table) => `EXISTS (SELECT 1 FROM ${table} WHERE ${tables[table].where})`,
    );
    const [row] = await sql.query<{ waits: number }>(`SELECT ${exist.join(' OR ')} AS waits`);
    return !!row?.waits;
  });

async function tombstonesByDate(sql: Reader): Promise<Record<DateKey, DeletedUuids>> {
  const rows = await sql.query<{ date: DateKey; kind: string; uuid: string }>(
    `SELECT date, kind, uuid FROM diary_tombstones WHERE sync_status = 'pending' ORDER BY date`,
  );
  const days: Record<DateKey, DeletedUuids> = {};
  for (const { date, kind, uuid } of rows) {
    const list = listOfTombstone(kind);
    if (list) (days[date] ??= eachList(() => []))[list].push(uuid);
  }
  return days;
}

/**
 * Returns these rows as they are now, and the deleted entries of days. `domain/wire` turns them
 * into the request of a push.
 */
export const dbGetPendingChanges = (ids: Partial<PendingIds>): Promise<PendingRows> =>
  read(async (sql) => {
    const rows: Partial<PendingRows> = { tombstones: await tombstonesByDate(sql) };
    for (const table of names) {
      const { where, long } = tables[table];
      const wanted = ids[table] ?? [];
      rows[table] = (
        wanted.length
          ? await readMany(sql, {
              table,
              columns: table === 'wellness_data' ? '*, synced_at AS updated_at' : '*',
              long,
              where: `${where} AND id IN (SELECT value FROM json_each(?))`,
              values: [listed(wanted)],
            })
          : []
      ) as never;
    }
    return rows as PendingRows;
  });

/** A row as it was sent, with its server id if that is known by now. */
export interface SentRow {
  id: LocalId;
  updated_at: string;
  server_id?: ServerId | null;
  /**
   * The time under which the server has stored the row. It may differ from the row's own, because
   * the clocks are only roughly known.
   */
  dated?: string;
  /** For a day, the measurements that the server has now. */
  body_stats?: string;
}

const withServerId: PushedTable[] = [
  'foods',
  'meals',
  'diary',
  'activity_log',
  'fasts',
  'workouts',
];
const withDeletion: PushedTable[] = ['foods', 'meals', 'diary', 'activity_log', 'fasts'];
/** Rows of these tables have no key but the server id, so the same record may be there twice. */
const withoutKey: PushedTable[] = ['foods', 'meals', 'activity_log', 'fasts'];

/**
 * Notes that the server has these rows. Rows that were changed since they were read stay pending.
 * Rows that were deleted before the server knew them are removed.
 */
export const dbMarkSynced = (table: PushedTable, sent: SentRow[], current: Current = always) =>
  transaction(async (sql) => {
    if (!current() || !sent.length) return;
    if (table === 'foods') forgetFoods();
    const rows = listed(
      sent.map((row) => [
        row.id,
        row.updated_at,
        row.server_id,
        row.body_stats ?? null,
        row.dated ?? null,
      ]),
    );
    const time = table === 'wellness_data' ? 'synced_at' : 'updated_at';
    const unchanged = `${time} IS sent.value ->> 1`;
    const update = (change: string, condition: string) => ({
      statement: `UPDATE ${table} SET ${change} FROM json_each(?) AS sent
        WHERE ${table}.id = sent.value ->> 0 AND ${condition}`,
      values: [rows],
    });
    const remove = (condition: string) => ({
      statement: `DELETE FROM ${table} WHERE ${condition}`,
      values: [rows],
    });
    const ids = '(SELECT value ->> 0 FROM json_each(?1))';
    const serverIds = '(SELECT value ->> 2 FROM json_each(?1))';
    const state = [
      "sync_status = 'synced'",
      `${time} = coalesce(sent.value ->> 4, ${time})`,
      ...(table === 'diary' ? ['notes_dirty = 0'] : []),
    ];
    const statements = [update(state.join(', '), unchanged)];
    if (table === 'diary')
      statements.push(
        update('heard_body_stats = sent.value ->> 3', 'sent.value ->> 3 IS NOT NULL'),
      );
    if (withServerId.includes(table))
      statements.push(update('server_id = sent.value ->> 2', 'sent.value ->> 2 IS NOT NULL'));
    // The server never knew these rows, so it doesn't have to know that they were deleted.
    if (withDeletion.includes(table))
      statements.push(
        remove(`deleted_at IS NOT NULL AND sync_status = 'synced' AND server_id IS NULL
          AND id IN ${ids}`),
      );
    // A pull may have brought the same row before the push got its answer.
    if (withoutKey.includes(table))
      statements.push(remove(`server_id IN ${serverIds} AND id NOT IN ${ids}`));
    await sql.runAll(statements);
  });

export const dbMarkTombstonesSynced = (
  days: Record<DateKey, DeletedUuids>,
  current: Current = always,
) =>
  transaction(async (sql) => {
    if (!current()) return;
    await sql.run(
      `UPDATE diary_tombstones SET sync_status = 'synced'
       WHERE uuid IN (SELECT value FROM json_each(?))`,
      [listed(Object.values(days).flatMap((deleted) => Object.values(deleted).flat()))],
    );
  });
