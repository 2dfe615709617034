/*
 * Stores readings and workouts that come from the server and deletes those that it has deleted.
 * Each exported function works in one transaction and does nothing once `current()` is false.
 * Incoming rows aren't held back for local changes, so `unsent` is always empty and only rows
 * without a full key are reported, as `unfit`.
 */
import type { ServerId } from '@/domain/ids';
import type { DateKey } from '@/domain/records';
import {
  WELLNESS_COLUMNS,
  WORKOUT_COLUMNS,
  toJson,
  wellnessColumns,
  workoutColumns,
  type WireWellness,
  type WireWorkout,
} from '@/domain/wire';
import { serverNowIso } from '@/platform/server-clock';
import { always, transaction, type Current } from './connection';
import type { Applied } from './pulled';
import { listed, writer } from './rows';

const takeReadings = writer('wellness_data', 'user_id, date, source, metric_type', [
  'user_id',
  ...WELLNESS_COLUMNS,
  'synced_at',
  'sync_status',
]);

/** Stores readings from the server. They replace those that wait to be sent. */
export const dbUpsertWellnessFromServer = (
  readings: WireWellness[],
  current: Current = always,
): Promise<Applied<WireWellness>> =>
  transaction(async (sql) => {
    if (!current()) return { unsent: [], unfit: [] };
    // Stands in for a missing `synced_at`, which serves as the time of change in this table.
    const now = serverNowIso();
    const fits = (reading: WireWellness) =>
      !!(reading.date && reading.source && reading.metric_type);
    await sql.runAll([
      takeReadings(
        readings.filter(fits).map((reading) => ({
          user_id: 1,
          ...wellnessColumns(reading),
          synced_at: reading.synced_at ?? now,
          sync_status: 'synced',
        })),
      ),
    ]);
    return { unsent: [], unfit: readings.filter((reading) => !fits(reading)) };
  });

/**
 * Makes two writers that differ only in the `gps_data` column. A row without a route goes through
 * the one that doesn't name the column, so its null never reaches the stored route.
 */
const workoutWriter = (...track: string[]) =>
  writer<string>(
    'workouts',
    'user_id, source, source_id',
    ['user_id', ...WORKOUT_COLUMNS, ...track, 'server_id', 'updated_at', 'sync_status'],
    { once: ['date'] },
  );
const takeWorkouts = workoutWriter();
const takeTracks = workoutWriter('gps_data');

/**
 * Workouts that have no server id yet are never hit, because NULL is not in any list.
 */
const deleteWorkouts = (ids: unknown[]) => ({
  statement: 'DELETE FROM workouts WHERE server_id IN (SELECT value FROM json_each(?))',
  values: [listed(ids)],
});

/** Stores workouts from the server. If one comes without its route, the stored route stays. */
export const dbUpsertWorkoutFromServer = (
  workouts: WireWorkout[],
  current: Current = always,
): Promise<Applied<WireWorkout>> =>
  transaction(async (sql) => {
    if (!current()) return { unsent: [], unfit: [] };
    const live = workouts.filter((workout) => !workout.deleted_at);
    const fits = ({ source, source_id, date }: WireWorkout) => !!(source && source_id && date);
    const rows = live.filter(fits).map((workout) => ({
      user_id: 1,
      ...workoutColumns(workout),
      gps_data: workout.gps_data ? toJson(workout.gps_data, {}) : null,
      server_id: workout.id ?? null,
      updated_at: workout.updated_at ?? null,
      sync_status: 'synced',
    }));
    // Deletions run first, so a workout that the batch both deletes and brings anew ends up
    // stored.
    await sql.runAll([
      deleteWorkouts(workouts.filter((one) => one.deleted_at).map(({ id }) => id)),
      takeWorkouts(rows.filter((row) => !row.gps_data)),
      takeTracks(rows.filter((row) => row.gps_data)),
    ]);
    // Deleted workouts are left out here, as their id is all that is needed to delete them.
    return { unsent: [], unfit: live.filter((workout) => !fits(workout)) };
  });

export interface ServerDeletions {
  workouts?: ServerId[];
  /**
   * Readings are named by these three values, not by a server id.
   */
  wellness?: { date: DateKey; source: string; metric_type: string }[];
}

/**
 * Deletes workouts and readings that were deleted on the server. Readings that were measured here
 * since then stay.
 */
export const dbApplyServerDeletions = (
  { workouts = [], wellness = [] }: ServerDeletions,
  current: Current = always,
) =>
  transaction(async (sql) => {
    if (!current()) return;
    // `IS NOT` also covers rows whose status is NULL, which `<>` would skip. With `CROSS JOIN`,
    // SQLite keeps the list as the outer loop and looks up readings for each entry in it. Empty
    // lists delete nothing.
    await sql.runAll([
      deleteWorkouts(workouts),
      {
        statement: `DELETE FROM wellness_data WHERE sync_status IS NOT 'pending' AND id IN (
          SELECT reading.id FROM json_each(?) AS gone CROSS JOIN wellness_data AS reading
          ON reading.user_id = 1 AND reading.date = gone.value ->> 0
            AND reading.source = gone.value ->> 1 AND reading.metric_type = gone.value ->> 2)`,
        values: [listed(wellness.map((one) => [one.date, one.source, one.metric_type]))],
      },
    ]);
  });
