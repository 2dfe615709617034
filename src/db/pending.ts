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
  /** By day, also of days that have no other change. */
  tombstones: Record<DateKey, DeletedUuids>;
};

/** How to find what the server has not heard of, and the columns that make a row long. */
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

/** Every row that waits to be sent, deleted ones too. Their number may be large, their ids are not. */
export const dbGetPendingIds = (): Promise<PendingIds> =>
  read(async (sql) => {
    const lists = names.map(
      (table) =>
        `(SELECT json_group_array(id) FROM ${table} WHERE ${tables[table].where}) AS ${table}`,
    );
    const [row] = await sql.query<Record<PushedTable, string>>(`SELECT ${lists.join(', ')}`);
    return Object.fromEntries(names.map((table) => [table, JSON.parse(row![table])])) as PendingIds;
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
 * These rows as they are now, with the deletions of entries as of the same moment. `domain/wire`
 * makes of them what a push sends.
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

/** A row as it was sent, with the server's id for it once that is known. */
export interface SentRow {
  id: LocalId;
  updated_at: string;
  server_id?: ServerId | null;
  /** Of a day: what the server has heard now. */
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
/** Nothing but the server's id tells that two of their rows are one. */
const withoutKey: PushedTable[] = ['foods', 'meals', 'activity_log', 'fasts'];

/**
 * The server has these rows. One that was changed since it was read stays pending; one that was
 * deleted here is now gone for good.
 */
export const dbMarkSynced = (table: PushedTable, sent: SentRow[], current: Current = always) =>
  transaction(async (sql) => {
    if (!current() || !sent.length) return;
    if (table === 'foods') forgetFoods();
    const rows = listed(
      sent.map((row) => [row.id, row.updated_at, row.server_id, row.body_stats ?? null]),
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
    const statements = [update("sync_status = 'synced'", unchanged)];
    if (table === 'diary')
      statements.push(
        update('notes_dirty = 0', unchanged),
        update('heard_body_stats = sent.value ->> 3', 'sent.value ->> 3 IS NOT NULL'),
      );
    if (withServerId.includes(table))
      statements.push(update('server_id = sent.value ->> 2', 'sent.value ->> 2 IS NOT NULL'));
    // No server has ever heard of these, and none has to hear that they are gone.
    if (withDeletion.includes(table))
      statements.push(
        remove(`deleted_at IS NOT NULL AND sync_status = 'synced' AND server_id IS NULL
          AND id IN ${ids}`),
      );
    // A pull may have brought a row back before the answer to its push was read.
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
