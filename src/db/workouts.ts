/*
 * Reads workouts from the local table and saves them there. Rows pass through `workoutFromRow` on
 * the way out, drafts through `workoutColumns` on the way in, and both directions share
 * WORKOUT_COLUMNS. `upsertWorkout` merely builds a statement, so that a caller can run it in one
 * transaction with other writes.
 */
import type { LocalId } from '@/domain/ids';
import type { DateKey } from '@/domain/records';
import {
  WORKOUT_COLUMNS,
  workoutColumns,
  workoutFromRow,
  type Workout,
  type WorkoutDraft,
  type WorkoutRow,
} from '@/domain/wire';
import { serverNowIso } from '@/platform/server-clock';
import type { Statement } from '@/platform/sqlite';
import { read, transaction } from './connection';
import { readMany } from './rows';

const COLUMNS = ['id', 'server_id', ...WORKOUT_COLUMNS, 'gps_data', 'synced_at', 'updated_at'].join(
  ', ',
);

/** Returns the latest first. */
export const dbGetWorkouts = (from: DateKey, to: DateKey): Promise<Workout[]> =>
  read(async (sql) => {
    const rows = await readMany<WorkoutRow>(sql, {
      table: 'workouts',
      columns: COLUMNS,
      long: ['gps_data'],
      where: 'user_id = 1 AND date BETWEEN ? AND ?',
      values: [from, to],
    });
    // Without a start time this is the date and a space, which sorts before any time of that day,
    // so such a workout comes after the timed ones.
    const start = (row: WorkoutRow) => `${row.date} ${row.start_time ?? ''}`;
    return rows.sort((a, b) => (start(a) < start(b) ? 1 : -1)).map(workoutFromRow);
  });

export const dbGetWorkout = (id: LocalId): Promise<Workout | null> =>
  read(async (sql) => {
    const [row] = await sql.query<WorkoutRow>(`SELECT ${COLUMNS} FROM workouts WHERE id = ?`, [id]);
    return row ? workoutFromRow(row) : null;
  });

const list = WORKOUT_COLUMNS.join(', ');
const excluded = WORKOUT_COLUMNS.map((column) => `excluded.${column}`).join(', ');
/**
 * `IS NOT` treats null as equal to null. An unchanged workout therefore fails the condition and
 * keeps its `updated_at` and `sync_status`.
 */
const UPSERT = `INSERT INTO workouts (${list}, updated_at, sync_status)
  VALUES (${WORKOUT_COLUMNS.map(() => '?').join(', ')}, ?, 'pending')
  ON CONFLICT (user_id, source, source_id) DO UPDATE
  SET (${list}, updated_at, sync_status) = (${excluded}, excluded.updated_at, 'pending')
  WHERE (${WORKOUT_COLUMNS.map((column) => `workouts.${column}`).join(', ')}) IS NOT (${excluded})`;

/** Saves a workout. If it exists already, it is sent again only if it has changed. */
export function upsertWorkout(workout: WorkoutDraft): Statement {
  const columns = workoutColumns(workout);
  // Must keep the order of the placeholders in UPSERT: the columns, then `updated_at`.
  const values = [...WORKOUT_COLUMNS.map((column) => columns[column]), serverNowIso()];
  return { statement: UPSERT, values };
}

/** Saves a workout that this phone has measured. */
export const dbUpsertWorkoutLocal = (workout: WorkoutDraft) =>
  transaction((sql) => sql.runAll([upsertWorkout(workout)]));
