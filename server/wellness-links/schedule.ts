import { addDays } from '@/domain/dates';
import { DAY, MINUTE } from '@/domain/lengths-of-time';
import { dateIn, momentIn } from '@/domain/zoned-time';

/**
 * When somebody wants their readings to be fetched. The defaults are those that the settings show.
 */
export interface SyncSchedule {
  /** In minutes. */
  interval: number;
  start: string | null;
  end: string | null;
}

/** In minutes, as people choose an interval. */
const DAILY = DAY / MINUTE;
const USUAL_TIME = '14:00';

export function scheduleOf(settings: object, source: string): SyncSchedule {
  const chosen = (name: string) => (settings as Record<string, unknown>)[`${source}Sync${name}`];
  const time = (name: string) => {
    const value = String(chosen(name) ?? '');
    return /^([01]\d|2[0-3]):[0-5]\d$/.test(value) ? value : null;
  };
  return {
    interval: Math.max(1, Number(chosen('Interval') ?? DAILY) || DAILY),
    start: time('WindowStart'),
    end: time('WindowEnd'),
  };
}

/**
 * Returns the last time at which readings should have been fetched, or undefined outside of the
 * chosen hours. If the server was off at that time, the readings are fetched later.
 */
export function lastSyncTime(
  { interval, start, end }: SyncSchedule,
  timezone: string,
  now: number,
): number | undefined {
  const today = dateIn(timezone, now);
  const at = (days: number, time: string) =>
    Date.parse(momentIn(timezone, addDays(today, days), time)!);
  /** Hours that go over midnight may have begun yesterday. */
  const begin = (time: string) => (at(0, time) <= now ? 0 : -1);

  if (interval >= DAILY) {
    const time = start ?? USUAL_TIME;
    return at(begin(time), time);
  }
  const from = start ?? '00:00';
  const to = end ?? '00:00';
  const day = begin(from);
  const opened = at(day, from);
  if (now >= at(to > from ? day : day + 1, to)) return undefined;
  return opened + Math.floor((now - opened) / (interval * MINUTE)) * interval * MINUTE;
}
