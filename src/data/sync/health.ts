import { settings } from '@/app/settings';
import { syncHealthConnect as takeOver } from '@/data/sources/health-connect';
import { dbGetWellnessGrouped, dbHasUnsentReadings, getMeta, setMeta } from '@/db';
import { addDays, localDateStr } from '@/domain/dates';
import { SECOND } from '@/domain/lengths-of-time';
import type { DateKey } from '@/domain/records';
import { datesBetween } from '@/domain/series';
import { now } from '@/platform/clock';
import { readsHealthData } from '@/platform/health-connect';
import { onResume } from '@/platform/lifecycle';
import { noteNews, tellScreens } from './news';
import { inTask, type Task } from './task';

/** Android lets an app read at most 30 days from before it got the permission. */
const DAYS = 30;
const lastDays = () => {
  const today = localDateStr(now());
  return { today, days: datesBetween(addDays(today, -DAYS), today) };
};

const READ_ON = 'health_read_on';

/**
 * In milliseconds. On some days a value changes all the time, and each change is sent and shown. So every
 * second sync leaves the health data alone, unless the person waits for it.
 */
const REST = 45 * SECOND;
let readAt = -Infinity;

/**
 * Reads the phone's health data since the last time. That day is read again, because it wasn't
 * over. Never rejects.
 */
export async function readHealth(task: Task): Promise<void> {
  if (!readsHealthData()) return;
  const { today, days } = lastDays();
  readAt = performance.now();
  try {
    const last = (await getMeta(READ_ON)) ?? addDays(today, -1);
    for (const date of days) if (date >= last || date === today) await takeOver(date, task);
    // Most often nothing has changed since the last sync. Then the screens have nothing new to read.
    if (await dbHasUnsentReadings()) noteNews('health', [{ date: today }]);
    if (last !== today && task.current()) await setMeta(READ_ON, today);
  } catch (error) {
    console.warn('[sync] Health Connect read failed:', (error as Error).message);
  }
}

/**
 * Reads a day because the person has asked for it. Returns its values, and rejects if none can be
 * read.
 */
export async function syncHealthConnect(date: DateKey): Promise<Record<string, number>> {
  const values = await inTask((task) => takeOver(date, task));
  tellScreens(true);
  return values;
}

/**
 * Reads what was measured before the person switched this source on. Days that are known already
 * stay as they are.
 */
export async function fetchPastHealth(): Promise<void> {
  const { today, days } = lastDays();
  const known = await dbGetWellnessGrouped(days[0]!, today, 'health_connect');
  await inTask(async (task) => {
    for (const date of days)
      if (settings.healthConnectEnabled.get() && (date === today || !known[date]))
        await takeOver(date, task);
  }).finally(() => tellScreens(true));
}

/** Whether the health data is read without a tap. */
const readsHealthByItself = () =>
  settings.healthConnectEnabled.get() && settings.healthConnectSyncMode.get() !== 'manual';

export const isHealthDue = (isAsked: boolean) =>
  readsHealthByItself() && (isAsked || performance.now() - readAt >= REST);

/** Reads the health data on a phone alone, where no sync does it. */
export function followHealth(): void {
  const read = () => {
    if (readsHealthByItself()) void inTask(readHealth).then(() => tellScreens());
  };
  read();
  void onResume(read);
}
