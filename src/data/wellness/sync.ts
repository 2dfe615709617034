import { get } from 'svelte/store';
import { showError, showSuccess } from '@/app/notices';
import { isNative } from '@/app/runtime';
import { explain } from '@/app/server/explain';
import type { ServerError } from '@/app/server/request';
import { settings } from '@/app/settings';
import { syncReadings, syncWorkouts, type DaySpan, type SyncAnswer } from '@/data/api/wellness';
import { fullSync, syncHealthConnect, syncState } from '@/data/sync';
import { addDays } from '@/domain/dates';
import { MINUTE } from '@/domain/lengths-of-time';
import { READING_SOURCES, type ReadingSource } from '@/domain/readings';
import type { DateKey } from '@/domain/records';
import { translate } from '@/i18n';
import { readsHealthData } from '@/platform/health-connect';
import { when } from '@/platform/when';
import { isDayFresh, noteDayFetched, noteSync } from './last-sync';
import { runAction, isConnected, links, readStatus } from './links';
import { WATCH_PROVIDERS } from './watch-providers';

/** Loads onto the phone what the server has fetched. This needs a sync that begins afterwards. */
export async function bringHere(): Promise<void> {
  if (!isNative) return;
  await when(syncState, ({ syncing }) => !syncing, MINUTE);
  await fullSync(true);
}

/**
 * Has the server fetch measurements, then reads the state of the link again, because the provider
 * may have ended it.
 */
async function sync(source: ReadingSource, work: () => Promise<SyncAnswer>) {
  return runAction(source, 'syncing', async () => {
    try {
      const answer = await work();
      await bringHere();
      noteSync(WATCH_PROVIDERS[source].name);
      return answer;
    } finally {
      await readStatus(source);
    }
  });
}

/** Whether measurements are fetched automatically. They are if the person hasn't chosen. */
const isAuto = (mode: unknown) => (mode ?? 'auto') === 'auto';

function synced(source: ReadingSource, { synced, dates, rateLimited, left }: SyncAnswer): string {
  const count = synced ?? dates ?? 0;
  if (left) return translate('wellness_page.sync.rest_follows', { count, total: count + left });
  const { name } = WATCH_PROVIDERS[source];
  if (source !== 'fitbit') return translate('wellness_sync.days_from', { count, name });
  return translate(rateLimited ? 'wellness_sync.rate_limited' : 'wellness_sync.days', { count });
}

const isLocked = (error: ServerError) =>
  error.status === 401 || /revoked|Not connected/.test(error.message);

export interface SyncResult {
  isDone: boolean;
  message: string;
}
function show(result: SyncResult): SyncResult {
  (result.isDone ? showSuccess : showError)(result.message);
  return result;
}

/**
 * Fetches a provider's measurements for as many days as the person has chosen, up to this one, and
 * shows the result. With `quiet` it fetches only this day and shows nothing.
 */
export async function syncDays(
  source: ReadingSource,
  date: DateKey,
  quiet = false,
): Promise<SyncResult | undefined> {
  const { name, path, olderPath, range } = WATCH_PROVIDERS[source];
  const count = quiet ? 1 : Number(range.get()) || 1;
  const isOneDay = source === 'fitbit' && count === 1;
  // Only Fitbit's older interface can be asked for several days.
  const span: DaySpan = isOneDay ? { date } : { from: addDays(date, 1 - count), to: date };
  try {
    const answer = await sync(source, () => syncReadings(olderPath ?? path, span));
    if (!answer) return undefined;
    if (source === 'fitbit') noteDayFetched(date);
    if (quiet) return undefined;
    const isWhole = isOneDay && !answer.rateLimited && !answer.left;
    return show({
      isDone: true,
      message: isWhole ? translate('sync.synced') : synced(source, answer),
    });
  } catch (error) {
    if (quiet) return undefined;
    return show({
      isDone: false,
      message: isLocked(error as ServerError)
        ? translate('wellness_sync.disconnected', { name })
        : translate('wellness_sync.failed', { name, error: explain(error) }),
    });
  }
}

/** Reads the phone's own health data of a day. This needs no server. */
export async function syncPhone(today: DateKey, quiet = false): Promise<void> {
  const name = 'Health Connect';
  try {
    await syncHealthConnect(today);
    noteSync(name);
    if (!quiet) showSuccess(translate('wellness_sync.done', { name }));
  } catch (error) {
    if (!quiet) showError(translate('wellness_sync.failed', { name, error: explain(error) }));
  }
}

/** Fetches measurements when the wellness screen opens on today. Providers don't wait for each other. */
export async function syncOnOpening(today: DateKey): Promise<void> {
  if (isDayFresh(today)) return;
  await Promise.all(
    READING_SOURCES.filter(
      (source) => isAuto(WATCH_PROVIDERS[source].mode.get()) && isConnected(get(links)[source]),
    ).map((source) => syncDays(source, today, true)),
  );
  const { healthConnectEnabled, healthConnectSyncMode } = settings;
  if (readsHealthData() && healthConnectEnabled.get() && healthConnectSyncMode.get() !== 'manual')
    await syncPhone(today, true);
}

/** Has the server fetch the workouts of as many days as the person has chosen, up to this one. */
export async function fetchWorkouts(date: DateKey): Promise<void> {
  const count = Number(settings.wellnessSyncRange.get()) || 7;
  await syncWorkouts({ from: addDays(date, 1 - count), to: date });
  await bringHere();
}
