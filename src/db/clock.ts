import { hearServerTime, useDifference } from '@/platform/server-clock';
import type { Sql } from '@/platform/sqlite';

const DATED = ['foods', 'meals', 'diary', 'activity_log', 'fasts', 'user_settings'];
const PENDING = DATED.map(
  (table) => `SELECT max(updated_at) AS at FROM ${table}
    WHERE sync_status = 'pending' AND updated_at LIKE '%+00:00'`,
);

/**
 * Tells the clock what this phone knew about the server's time when it was last used. Call this before
 * anything is written. Changes that wait here may be later than the last time from the server.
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

/** How far the server's clock is ahead of this phone's, in milliseconds. Null until it is known. */
let offset: number | null = null;
export const dbClockOffset = () => offset;

/** Returns whether the number can be used. */
export function useClockOffset(measured: number): boolean {
  if (!Number.isFinite(measured)) return false;
  offset = Math.round(measured);
  // If the server's clock is ahead, the time that it has told is enough. Any more might be in the future.
  useDifference(Math.min(offset, 0));
  return true;
}

/** Converts a time of this device's clock to the server's. */
export const asServerTime = (time: string) =>
  offset === null || !time.endsWith('Z')
    ? time
    : new Date(Date.parse(time) + offset).toISOString().replace('Z', '+00:00');
