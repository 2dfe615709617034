import { madeAt } from '@/domain/made-at';
import { now } from '@/platform/clock';
import type { Sql } from '@/platform/sqlite';

/** How far the server's clock is ahead of this device's, in milliseconds; null while not known. */
let offset: number | null = null;
/** The latest time that this phone knows of, and when it heard it by the page's own clock: nobody sets that. */
let heard = { time: 0, at: 0 };
let last = 0;

const MINUTE = 60_000;
const SECOND = 1000;

const sinceHeard = () => heard.time + performance.now() - heard.at;

/**
 * The one clock for whatever is written here: the server's, as far as it is known; it ends in "+00:00"
 * then. A change is never dated before anything that this phone has seen, or it would lose to what it
 * replaces; nor in the future, or it would win over what others do later: somebody may have set this
 * device's clock right since it was compared. No time is given twice: a push tells by them whether a row
 * changed after it was read.
 */
export function serverNowIso(): string {
  const device = now().getTime() + Math.min(offset ?? 0, 0);
  const time = Math.floor(Math.max(sinceHeard(), device));
  // A clock that was set back by more than that is believed.
  last = time <= last && last - time < SECOND ? last + 1 : time;
  const text = new Date(last).toISOString();
  return offset === null ? text : text.replace('Z', '+00:00');
}

/** When a record is made. By that it is known again, wherever it goes. */
export const madeNow = () => madeAt(serverNowIso(), Math.random());

/** The server told its time: all that it sends along is older. One that was set back is believed. */
export function hearServerTime(told: number): void {
  const before = sinceHeard();
  heard = { time: told < before - MINUTE ? told : Math.max(told, before), at: performance.now() };
}

const DATED = ['foods', 'meals', 'diary', 'activity_log', 'fasts', 'user_settings'];
const PENDING = DATED.map(
  (table) => `SELECT max(updated_at) AS at FROM ${table}
    WHERE sync_status = 'pending' AND updated_at LIKE '%+00:00'`,
);

/** To be called before anything is written: what waits here may be later than what the server told last. */
export async function startClock(sql: Pick<Sql, 'query'>): Promise<void> {
  const [kept] = await sql.query<{ measured: string | null; told: string | null }>(
    `SELECT (SELECT value FROM sync_meta WHERE key = 'clock_offset_ms') AS measured,
       (SELECT value ->> 'heard' FROM sync_meta WHERE key = 'server_heard') AS told`,
  );
  // A phone alone goes by its own clock, and all that it has is pending.
  if (!kept?.measured) return;
  useClockOffset(Number(kept.measured));
  const [row] = await sql.query<{ latest: string | null }>(
    `SELECT max(at) AS latest FROM (${PENDING.join(' UNION ALL ')})`,
  );
  const seen = [kept.told, row?.latest].map((time) => Date.parse(time ?? '') || 0);
  hearServerTime(Math.max(...seen));
}

/** A time that was read off this device's clock, as the server's. */
export const asServerTime = (time: string) =>
  offset === null || !time.endsWith('Z')
    ? time
    : new Date(Date.parse(time) + offset).toISOString().replace('Z', '+00:00');

export const dbClockOffset = () => offset;

/** Answers whether it was a usable number. */
export function useClockOffset(measured: number): boolean {
  if (!Number.isFinite(measured)) return false;
  offset = Math.round(measured);
  return true;
}
