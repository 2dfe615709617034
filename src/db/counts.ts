import { read } from './connection';
import { unsentWorkouts } from './schema';

const pending = "sync_status = 'pending'";
const alive = 'deleted_at IS NULL';

/** How to find and count the person's data of each kind, and which of it waits for the server. */
const KINDS = {
  foods: { table: 'foods', where: `${alive} AND visibility = 'private'`, waits: pending },
  meals: { table: 'meals', where: `${alive} AND NOT is_recipe`, waits: pending },
  recipes: { table: 'meals', where: `${alive} AND is_recipe`, waits: pending },
  diary: { table: 'diary', where: alive, waits: pending },
  activity: { table: 'activity_log', where: alive, waits: pending },
  fasts: { table: 'fasts', where: alive, waits: pending },
  wellness: { table: 'wellness_data', where: 'true', waits: pending },
  workouts: { table: 'workouts', where: 'true', waits: unsentWorkouts },
  settings: { table: 'user_settings', where: alive, waits: pending },
};
export type DataKind = keyof typeof KINDS;
export type DataCounts = Record<DataKind, number>;

/** Counts the data of each kind. With `waiting` it counts only what the server doesn't have yet. */
export const dbCountByKind = ({ waiting = false } = {}): Promise<DataCounts> =>
  read(async (sql) => {
    const counts = Object.entries(KINDS).map(
      ([kind, { table, where, waits }]) =>
        `(SELECT count(*) FROM ${table} WHERE user_id = 1 AND ${where}
          ${waiting ? `AND ${waits}` : ''}) AS ${kind}`,
    );
    const [row] = await sql.query<DataCounts>(`SELECT ${counts.join(', ')}`);
    return row!;
  });
