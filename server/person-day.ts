import type { DateKey } from '@/domain/records';
import { dateIn } from '@/domain/zoned-time';
import type { Context } from './context';

/** Returns the time zone that somebody's devices have sent, or else the server's own. */
export function zoneOf({ settings }: Pick<Context, 'settings'>, owner: number): string {
  const { timeZone: own } = new Intl.DateTimeFormat().resolvedOptions();
  const chosen = String(settings.get(owner, 'timezone') || own);
  try {
    return new Intl.DateTimeFormat('en', { timeZone: chosen }).resolvedOptions().timeZone;
  } catch {
    return own;
  }
}

/** Returns today's date where somebody lives. */
export const today = (
  context: Pick<Context, 'settings'>,
  owner: number,
  now: number = Date.now(),
): DateKey => dateIn(zoneOf(context, owner), now);
