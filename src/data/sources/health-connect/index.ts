import { logVerbose } from '@/app/diagnostics';
import { getSetting } from '@/app/settings';
import { dbGetReadings, dbSaveMeasured, getMeta, type Current } from '@/db';
import { addDays } from '@/domain/dates';
import type { DateKey } from '@/domain/records';
import { baselineOf } from '@/domain/wellness/readiness';
import { dayScores } from '@/domain/wellness/resilience';
import { pastDay } from '@/domain/wellness/whose';
import { translate } from '@/i18n';
import { readDay, readWorkouts } from './day';
import type { Values } from './record-types';

export { checkAvailability, getGrantedPermissions, requestPermissions } from './access';

/** The phone's shell reads them now and then while the app is closed, and notes when. */
export const lastBackgroundSync = () => getMeta('hc_last_bg_sync_at');

/** Milliseconds. A phone that doesn't answer must not keep the sync waiting, nor who signs out. */
const PATIENCE = 10_000;

/** Rejects when the work is no longer wanted, or has taken too long. */
function endOf(signal: AbortSignal): Promise<never> {
  const end = new Promise<never>((_, reject) => {
    const stop = () => reject(new Error(translate('errors.health_connect_silent')));
    if (signal.aborted) stop();
    signal.addEventListener('abort', stop);
    setTimeout(stop, PATIENCE);
  });
  // Most often all is read before.
  end.catch(() => {});
  return end;
}

/** Scores a day once all that it takes is known, from whatever source. */
async function snapshotScores(date: DateKey, current: Current): Promise<void> {
  const readings = await dbGetReadings(addDays(date, -30), date);
  const goal = getSetting('sleepGoalMin');
  const scores = dayScores(pastDay(readings, date), baselineOf(readings, date), goal);
  if (scores) await dbSaveMeasured(date, scores, [], current);
}

/**
 * Takes over what the phone's health data say of a day. Answers its values; they are kept together,
 * and only if they are still wanted by then.
 */
export async function syncHealthConnect(
  date: DateKey,
  work: { signal: AbortSignal; current: Current },
): Promise<Values> {
  const end = endOf(work.signal);
  const [values, workouts] = await Promise.all([readDay(date, end), readWorkouts(date, end)]);
  await dbSaveMeasured(date, values, workouts, work.current);
  await snapshotScores(date, work.current).catch((error: Error) =>
    logVerbose('[health-connect] snapshot failed:', error.message),
  );
  return values;
}
