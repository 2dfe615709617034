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
  /**
   * The server's last time that a browser knew when somebody changed a record in it. The change counts
   * as later than that, even if the browser's clock has been corrected since.
   */
  seen?: number;
}

/** Devices that have compared the clocks say how far theirs is behind. For others it is estimated. */
export function clockOf(now: number, clientNow?: unknown, clientBehind?: unknown): Clock {
  if (Number.isFinite(clientBehind)) return { now, behind: Number(clientBehind) };
  const device = timeOf(clientNow);
  return { now, behind: Number.isNaN(device) ? 0 : now - device };
}

/**
 * Returns when something was changed, by the server's clock. A time in the future counts as now.
 */
export function serverTime(text: unknown, { now, behind, seen = 0 }: Clock): number {
  if (!text) return now;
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
