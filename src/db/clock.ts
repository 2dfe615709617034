import { MINUTE, SECOND } from '@/domain/lengths-of-time';
import { madeAt } from '@/domain/made-at';
import { now } from '@/platform/clock';
import type { Sql } from '@/platform/sqlite';

/** How far the server's clock is ahead of this device's, in milliseconds. Null until it is known. */
let offset: number | null = null;
/**
 * The latest time that this phone knows, and when it learnt it by `performance.now()`, which nobody
 * can set.
 */
let heard = { time: 0, at: 0 };
let last = 0;

const sinceHeard = () => heard.time + performance.now() - heard.at;

/**
 * Returns the time for a change that is written here, by the server's clock if its offset is known;
 * then it ends in "+00:00". It is later than everything that this phone has seen, because otherwise
 * the change would lose against what it replaces. It is never in the future, because then it would
 * win against later changes of others. And no time is returned twice, because a push tells by it
 * whether a row was changed after it was read.
 */
export function serverNowIso(): string {
  const device = now().getTime() + Math.min(offset ?? 0, 0);
  const time = Math.floor(Math.max(sinceHeard(), device));
  // If somebody has set the clock back further than that, the new time counts.
  last = time <= last && last - time < SECOND ? last + 1 : time;
  const text = new Date(last).toISOString();
  return offset === null ? text : text.replace('Z', '+00:00');
}

/** Returns the time for a new record. The record is recognised by it wherever it goes. */
export const madeNow = () => madeAt(serverNowIso(), Math.random());

/**
 * Learns the server's time from an answer. Everything in the answer is older. If the time went back
 * by much, somebody has set the server's clock, and the new time counts.
 */
export function hearServerTime(told: number): void {
  const before = sinceHeard();
  heard = { time: told < before - MINUTE ? told : Math.max(told, before), at: performance.now() };
}

const DATED = ['foods', 'meals', 'diary', 'activity_log', 'fasts', 'user_settings'];
const PENDING = DATED.map(
  (table) => `SELECT max(updated_at) AS at FROM ${table}
    WHERE sync_status = 'pending' AND updated_at LIKE '%+00:00'`,
);

/**
 * Call this before anything is written. Changes that wait here may be later than the last time from
 * the server.
 */
export async function startClock(sql: Pick<Sql, 'query'>): Promise<void> {
  const [stored] = await sql.query<{ measured: string | null; told: string | null }>(
    `SELECT (SELECT value FROM sync_meta WHERE key = 'clock_offset_ms') AS measured,
       (SELECT value ->> 'heard' FROM sync_meta WHERE key = 'server_heard') AS told`,
  );
  // A phone alone uses its own clock.
  if (!stored?.measured) return;
  useClockOffset(Number(stored.measured));
  const [row] = await sql.query<{ latest: string | null }>(
    `SELECT max(at) AS latest FROM (${PENDING.join(' UNION ALL ')})`,
  );
  const seen = [stored.told, row?.latest].map((time) => Date.parse(time ?? '') || 0);
  hearServerTime(Math.max(...seen));
}

/** Converts a time of this device's clock to the server's. */
export const asServerTime = (time: string) =>
  offset === null || !time.endsWith('Z')
    ? time
    : new Date(Date.parse(time) + offset).toISOString().replace('Z', '+00:00');

export const dbClockOffset = () => offset;

/** Returns whether the number can be used. */
export function useClockOffset(measured: number): boolean {
  if (!Number.isFinite(measured)) return false;
  offset = Math.round(measured);
  return true;
}
