import { refuse, timeOf } from './input';

const ZONED = /(?:Z|[+-]\d\d:\d\d)$/;

/** What this server stamps ends in "+00:00"; a time that ends in "Z" was read off a device's clock. */
export const stamp = (at: number) => new Date(at).toISOString().replace('Z', '+00:00');

/** Turns the times of one request into the server's. */
export interface Clock {
  now: number;
  /** How far the device's clock is behind the server's. */
  behind: number;
}

export function clockOf(now: number, clientNow?: unknown): Clock {
  const device = timeOf(clientNow);
  return { now, behind: Number.isNaN(device) ? 0 : now - device };
}

/** When something was changed, by the server's clock. Nothing was changed in the future. */
export function serverTime(text: unknown, { now, behind }: Clock): number {
  if (!text) return now;
  if (typeof text !== 'string') return refuse('server.time_as_text');
  const zoned = ZONED.test(text) ? text : `${text.replace(' ', 'T')}Z`;
  const at = timeOf(zoned) + (zoned.endsWith('Z') ? behind : 0);
  return Number.isNaN(at) ? now : Math.min(at, now);
}

/**
 * A request for one record counts as written now, unless it names the clock that it was written by;
 * only then does the time that it carries say when. Without one it can't bring back what was deleted:
 * it may have been under way for long.
 */
export const direct = (body: Record<string, unknown>): Record<string, unknown> => ({
  ...body,
  updated_at: body.client_now ? body.updated_at : undefined,
  deleted_at: body.client_now ? null : undefined,
});
