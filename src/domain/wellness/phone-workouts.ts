import { localDateStr } from '../dates';
import { HOUR, MINUTE } from '../lengths-of-time';
import type { WorkoutDraft } from '../wire';
import { parseEnergyKcal, type PhoneRecord } from './phone-values';

/** A workout in the phone's health data, written by any app. */
export interface RawExercise {
  startTime?: string;
  endTime?: string;
  exerciseType?: string | null;
  exerciseTypeId?: number | null;
  title?: string | null;
  metadata?: { id?: string } | null;
}

/** Returns the length in milliseconds. It is negative or NaN if the times are wrong. */
const lengthOf = ({ startTime, endTime }: RawExercise) =>
  Date.parse(endTime ?? '') - Date.parse(startTime ?? '');

/** Returns the workouts with a valid start and end. */
export const timedExercises = (sessions: readonly RawExercise[]) =>
  sessions.filter((session) => lengthOf(session) >= 0);

export const activeMinutes = (sessions: readonly RawExercise[]) =>
  timedExercises(sessions).reduce(
    (sum, session) => sum + Math.round(lengthOf(session) / MINUTE),
    0,
  );

/** Matches times with an offset from UTC. Their date is the one at the place where the person was. */
const HAS_OFFSET = /T\d\d:\d\d:\d\d(\.\d+)?[+-]\d\d:?\d\d$/;
const dateOf = (start: string) =>
  HAS_OFFSET.test(start) ? start.slice(0, 10) : localDateStr(new Date(start));

/**
 * Returns the energy that a workout has burned. Some apps write one record for the whole day, which
 * is left out.
 */
function burned(session: RawExercise, records: readonly PhoneRecord[]): number | null {
  const longest = Math.min(4 * lengthOf(session), 6 * HOUR);
  const own = records.filter((record) => {
    const length = lengthOf(record as RawExercise);
    return length > 0 && length <= longest;
  });
  return Math.round(own.reduce((sum, one) => sum + (parseEnergyKcal(one) ?? 0), 0)) || null;
}

/**
 * Turns a record into a workout. `calories` are the phone's records of energy between its start and
 * end.
 */
export function workoutOf(session: RawExercise, calories: readonly PhoneRecord[]): WorkoutDraft {
  const { startTime = '', endTime, exerciseType, exerciseTypeId, title, metadata } = session;
  const type = exerciseType || exerciseTypeId?.toString();
  return {
    source: 'health_connect',
    source_id: metadata?.id || [startTime, endTime, exerciseTypeId ?? type ?? 'unknown'].join('|'),
    date: dateOf(startTime),
    activity_type: type,
    activity_name: title || exerciseType || 'Exercise',
    start_time: startTime,
    duration_ms: lengthOf(session),
    calories: burned(session, calories),
  };
}
