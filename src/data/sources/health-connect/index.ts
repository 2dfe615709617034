import { logVerbose } from '@/app/diagnostics';
import { getSetting } from '@/app/settings';
import { dbGetReadings, dbSaveMeasured, getMeta, type Current } from '@/db';
import { addDays } from '@/domain/dates';
import type { DateKey } from '@/domain/records';
import { baselineOf } from '@/domain/wellness/readiness';
import { canBeScored, dayScores } from '@/domain/wellness/resilience';
import { pastDay } from '@/domain/wellness/day-values';
import { translate } from '@/i18n';
import { readDay, readWorkouts } from './day';
import type { MeasuredValues } from './record-types';

export { checkAvailability, getGrantedPermissions, requestPermissions } from './access';

/** Returns when the phone last read the health data while the app was closed. */
export const lastBackgroundSync = () => getMeta('hc_last_bg_sync_at');

/** In milliseconds. If the phone doesn't answer, neither the sync nor a sign-out may wait for it. */
const PATIENCE = 10_000;

/** Rejects when the work isn't wanted any more, or takes too long. */
function endOf(signal: AbortSignal): Promise<never> {
  const end = new Promise<never>((_, reject) => {
    const stop = () => reject(new Error(translate('errors.health_connect_silent')));
    if (signal.aborted) stop();
    signal.addEventListener('abort', stop);
    setTimeout(stop, PATIENCE);
  });
  // Most often everything is read before that, and nobody handles this error.
  end.catch(() => {});
  return end;
}

/** Stores the readiness score of a day, once everything that it is computed from is known. */
async function snapshotScores(date: DateKey, current: Current): Promise<void> {
  // Most often this day alone shows that there is nothing to compute.
  if (!canBeScored(pastDay(await dbGetReadings(date, date), date))) return;
  const readings = await dbGetReadings(addDays(date, -30), date);
  const goal = getSetting('sleepGoalMin');
  const scores = dayScores(pastDay(readings, date), baselineOf(readings, date), goal);
  if (scores) await dbSaveMeasured(date, scores, [], current);
}

/**
 * Reads the phone's health data of a day and stores it, if that is still wanted by then. Returns
 * the values.
 */
export async function syncHealthConnect(
  date: DateKey,
  work: { signal: AbortSignal; current: Current },
): Promise<MeasuredValues> {
  const end = endOf(work.signal);
  const [values, workouts] = await Promise.all([readDay(date, end), readWorkouts(date, end)]);
  await dbSaveMeasured(date, values, workouts, work.current);
  await snapshotScores(date, work.current).catch((error: Error) =>
    logVerbose('[health-connect] snapshot failed:', error.message),
  );
  return values;
}
