import {
  dbApplyServerDeletions,
  dbApplyServerTombstones,
  dbUpsertDiaryFromServer,
  dbUpsertFromServer,
  dbUpsertWellnessFromServer,
  dbUpsertWorkoutFromServer,
  type Applied,
  type ServerDeletions,
  type Tombstone,
} from '@/db';
import type {
  WireActivity,
  WireDay,
  WireFast,
  WireFood,
  WireMeal,
  WireSetting,
  WireWellness,
  WireWorkout,
} from '@/domain/wire';
import { takeSettings } from './settings';
import type { Task } from './task';

/** The key under which the phone stores up to when it has loaded all changes. */
export const PULLED_UP_TO = 'last_sync_at';

/** The changes in the server's answer. Any list may be missing. */
export interface Changes {
  foods?: WireFood[];
  meals?: WireMeal[];
  diary?: WireDay[];
  diary_tombstones?: Tombstone[];
  wellness?: WireWellness[];
  settings?: WireSetting[];
  workouts?: WireWorkout[];
  activity?: WireActivity[];
  deletedWorkouts?: ServerDeletions['workouts'];
  deletedReadings?: ServerDeletions['wellness'];
  fasts?: WireFast[];
}
type Take<Row> = (rows: Row[], task: Task) => Promise<Applied<Row> | void>;

/**
 * How the rows of each list are stored, in this order. Rows with changes that the server doesn't
 * have yet stay as they are.
 */
export const storeRows: { [List in keyof Changes]-?: Take<NonNullable<Changes[List]>[number]> } = {
  foods: (rows, { current }) => dbUpsertFromServer('foods', rows, current),
  meals: (rows, { current }) => dbUpsertFromServer('meals', rows, current),
  diary: (rows, { current }) => dbUpsertDiaryFromServer(rows, current),
  diary_tombstones: (rows, { current }) => dbApplyServerTombstones(rows, current),
  wellness: (rows, { current }) => dbUpsertWellnessFromServer(rows, current),
  settings: takeSettings,
  workouts: (rows, { current }) => dbUpsertWorkoutFromServer(rows, current),
  activity: (rows, { current }) => dbUpsertFromServer('activity_log', rows, current),
  deletedWorkouts: (workouts, { current }) => dbApplyServerDeletions({ workouts }, current),
  deletedReadings: (wellness, { current }) => dbApplyServerDeletions({ wellness }, current),
  fasts: (rows, { current }) => dbUpsertFromServer('fasts', rows, current),
};
