import { DAY } from './lengths-of-time';

/** Dates with more than four digits in the year can't be read back. */
const LAST = Date.parse('9999-12-31');

/**
 * Returns the date some days from now as "2027-01-02 22:00:00" in UTC. Returns null, which means
 * never, if `days` isn't a usable number.
 */
export function expiryAfter(days: string | number, now: Date): string | null {
  const count = Number(days);
  const at = now.getTime() + count * DAY;
  if (!(count > 0) || at > LAST) return null;
  return new Date(at).toISOString().slice(0, 19).replace('T', ' ');
}
