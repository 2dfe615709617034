import type { Context } from 'hono';
import { MINUTE } from '@/domain/lengths-of-time';
import { refuse, timeOf } from './input';

const ZONED = /(?:Z|[+-]\d\d:\d\d)$/;

/**
 * Returns a time of this server as text. It ends in "+00:00", because a time that ends in "Z" was
 * read from a device's clock.
 */
export const stamp = (at: number) => new Date(at).toISOString().replace('Z', '+00:00');

/** Serves to convert the times of one request to the server's time. */
export interface Clock {
  now: number;
  /** How far the device's clock is behind the server's. */
  behind: number;
  /** When the person made the change, if what changes doesn't say it itself. */
  made?: number;
  /**
   * Only pages of earlier versions send this: the server's last time that the browser knew when somebody
   * changed a record in it. The change counts as later than that.
   */
  seen?: number;
}

/**
 * Makes the clock of a request from the device's time at which it was sent. A small difference is the time
 * that the request took: by it, changes would look later than those that followed them. Pages of earlier
 * versions say themselves how far the device's clock is behind.
 */
export function clockOf(now: number, clientNow?: unknown, clientBehind?: unknown): Clock {
  if (Number.isFinite(clientBehind)) return { now, behind: Number(clientBehind) };
  const behind = now - timeOf(clientNow);
  return { now, behind: Math.abs(behind) > MINUTE ? behind : 0 };
}

/**
 * Returns the clock for a request that changes something at once. A browser says in a header when its person
 * made the change, because the request may arrive after a later one.
 */
export function clockOfRequest(
  c: Context,
  now: number,
  { client_now, client_behind }: Record<string, unknown> = {},
): Required<Omit<Clock, 'seen'>> {
  const clock = clockOf(now, client_now ?? c.req.header('x-client-now'), client_behind);
  return { ...clock, made: serverTime(c.req.header('x-changed-at'), clock) };
}

/**
 * Returns when something was changed, by the server's clock. A time in the future counts as now.
 */
export function serverTime(text: unknown, { now, behind, made = now, seen = 0 }: Clock): number {
  if (!text) return made;
  if (typeof text !== 'string') return refuse('server.time_as_text');
  const zoned = ZONED.test(text) ? text : `${text.replace(' ', 'T')}Z`;
  const at = timeOf(zoned) + (zoned.endsWith('Z') ? behind : 0);
  return Number.isNaN(at) ? now : Math.min(Math.max(at, seen + 1), now);
}

/**
 * Prepares a request that changes one record. It counts as written now, unless it names the clock
 * of its device, by which its own time can be read. A request without a clock may have been under
 * way for long, so it can't bring back a deleted record.
 */
export const directChange = (body: Record<string, unknown>): Record<string, unknown> => ({
  ...body,
  updated_at: body.client_now ? body.updated_at : undefined,
  deleted_at: body.client_now ? null : undefined,
});
