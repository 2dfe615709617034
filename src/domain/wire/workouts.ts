import type { LocalId, ServerId } from '../ids';
import type { DateKey } from '../records';
import { zeroOrOne, jsonValue, textOrNull, type Cells } from './json';

export interface WorkoutDraft {
  source: string;
  source_id: string | number;
  date: DateKey;
  activity_type?: string | null;
  activity_name?: string | null;
  start_time?: string | null;
  duration_ms?: number | null;
  distance_km?: number | null;
  calories?: number | null;
  avg_hr?: number | null;
  max_hr?: number | null;
  steps?: number | null;
  has_gps?: boolean | number | null;
}
export interface WireWorkout extends WorkoutDraft {
  id?: ServerId;
  gps_data?: object | string | null;
  updated_at?: string;
  deleted_at?: string | null;
}
/** A point of a route. Latitude and longitude are in degrees. */
export interface RoutePoint {
  lat: number;
  lng: number;
  /** The heart rate at this point, in beats per minute. */
  hr?: number | null;
}
/** A workout as screens get it. The route is missing until it was loaded. */
export interface RecordedWorkout extends WorkoutDraft {
  gps_data?: object | string | null;
}
export interface Workout extends WorkoutDraft {
  id: LocalId;
  server_id: ServerId | null;
  has_gps: boolean;
  gps_data: object | null;
}

export const WORKOUT_COLUMNS = [
  'source',
  'source_id',
  'date',
  'activity_type',
  'activity_name',
  'start_time',
  'duration_ms',
  'distance_km',
  'calories',
  'avg_hr',
  'max_hr',
  'steps',
  'has_gps',
] as const;

export const workoutColumns = (workout: WorkoutDraft) =>
  ({
    source: workout.source,
    source_id: textOrNull(workout.source_id)!,
    date: workout.date,
    activity_type: workout.activity_type ?? null,
    activity_name: workout.activity_name ?? null,
    start_time: workout.start_time ?? null,
    duration_ms: workout.duration_ms ?? null,
    distance_km: workout.distance_km ?? null,
    calories: workout.calories ?? null,
    avg_hr: workout.avg_hr ?? null,
    max_hr: workout.max_hr ?? null,
    steps: workout.steps ?? null,
    has_gps: zeroOrOne(workout.has_gps),
  }) satisfies Cells<typeof WORKOUT_COLUMNS>;
export type WorkoutRow = ReturnType<typeof workoutColumns> & {
  id: LocalId;
  server_id: ServerId | null;
  gps_data: string | null;
  updated_at: string;
};

export function workoutFromRow(row: WorkoutRow): Workout {
  const track = jsonValue(row.gps_data);
  return {
    ...row,
    has_gps: row.has_gps === 1,
    gps_data: typeof track === 'object' ? track : null,
  };
}

/** The route is sent, too. It came from the server, but the server may have lost it. */
export const workoutToPush = (row: WorkoutRow) => ({
  client_id: row.id,
  ...workoutColumns(row),
  ...(row.gps_data && { gps_data: jsonValue(row.gps_data) }),
  updated_at: row.updated_at,
});
