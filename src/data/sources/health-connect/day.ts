import { logVerbose } from '@/app/diagnostics';
import { roundTo } from '@/domain/arithmetic';
import { addDays, noonOf } from '@/domain/dates';
import type { DateKey } from '@/domain/records';
import type { PhoneRecord } from '@/domain/wellness/phone-values';
import { timedExercises, workoutOf, type RawExercise } from '@/domain/wellness/phone-workouts';
import type { WorkoutDraft } from '@/domain/wire';
import { HealthConnect } from '@/platform/health-connect';
import { RECORD_TYPES, type RecordType, type MeasuredValues } from './record-types';

const midnight = (date: DateKey) => new Date(noonOf(date).setHours(0, 0, 0, 0)).toISOString();
/** Returns a time span of whole days, from midnight to midnight. */
const daysFrom = (first: DateKey, last: DateKey) => ({
  start: midnight(first),
  end: midnight(addDays(last, 1)),
});

async function recordsOf(type: string, span: { start: string; end: string }) {
  const { records } = await HealthConnect.readRecords({ type, ...span });
  return records ?? [];
}

async function measure(type: string, how: RecordType, date: DateKey): Promise<MeasuredValues> {
  if ('all' in how)
    return how.all(await recordsOf(type, daysFrom(addDays(date, -how.daysBefore), date)), date);

  const day = { type, ...daysFrom(date, date) };
  const found: Record<string, number | undefined | null> = {};
  if ('total' in how) {
    const { aggregates } = await HealthConnect.aggregateRecords({ ...day, groupBy: 'day' });
    found[how.total] = (aggregates?.[0]?.value ?? 0) * (how.factor ?? 1);
  } else {
    const last = (await recordsOf(type, day)).at(-1);
    if (last) for (const [metric, parse] of Object.entries(how.last)) found[metric] = parse(last);
  }
  // The phone reports 0 if nothing was measured, which would hide the value of another source.
  return Object.fromEntries(
    Object.entries(found).flatMap(([metric, value]) => {
      const rounded = roundTo(value ?? 0, how.decimals ?? 0);
      return rounded > 0 ? [[metric, rounded]] : [];
    }),
  );
}

/**
 * Reads all values of a day. `end` rejects when the time is up, and what was read by then counts. A
 * type that can't be read is left out. Rejects if none can.
 */
export async function readDay(date: DateKey, end: Promise<never>): Promise<MeasuredValues> {
  const answers = await Promise.allSettled(
    Object.entries(RECORD_TYPES).map(([type, how]) =>
      Promise.race([end, measure(type, how, date)]).catch((error: Error) => {
        logVerbose(`[health-connect] ${type} read failed:`, error.message);
        throw error;
      }),
    ),
  );
  const known = answers.flatMap((answer) => (answer.status === 'fulfilled' ? [answer.value] : []));
  const [first] = answers;
  if (!known.length && first?.status === 'rejected') throw first.reason;
  return Object.assign({}, ...known);
}

const inUtc = (time: string | undefined) => new Date(time!).toISOString();

async function caloriesOf({ startTime, endTime }: RawExercise): Promise<PhoneRecord[]> {
  const span = { start: inUtc(startTime), end: inUtc(endTime) };
  return recordsOf('TotalCaloriesBurned', span).catch(() => []);
}

/**
 * Reads the workouts of a day. Returns none if they can't be read, because the day's values count
 * all the same.
 */
export async function readWorkouts(date: DateKey, end: Promise<never>): Promise<WorkoutDraft[]> {
  const read = async () => {
    const sessions = await recordsOf('ExerciseSession', daysFrom(date, date));
    return Promise.all(
      timedExercises(sessions as RawExercise[]).map(async (session) =>
        workoutOf(session, await caloriesOf(session)),
      ),
    );
  };
  return Promise.race([end, read()]).catch((error: Error) => {
    logVerbose('[health-connect] workouts read failed:', error.message);
    return [];
  });
}
