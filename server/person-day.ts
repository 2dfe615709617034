import type { DateKey } from '@/domain/records';
import { dateIn } from '@/domain/zoned-time';
import type { Context } from './context';

/** The time zone that somebody lives in, as their devices say it; else the server's own. */
export function zoneOf({ settings }: Pick<Context, 'settings'>, owner: number): string {
  const { timeZone: own } = new Intl.DateTimeFormat().resolvedOptions();
  const chosen = String(settings.get(owner, 'timezone') || own);
  try {
    return new Intl.DateTimeFormat('en', { timeZone: chosen }).resolvedOptions().timeZone;
  } catch {
    return own;
  }
}

/** The date that somebody's own calendar shows. */
export const today = (
  context: Pick<Context, 'settings'>,
  owner: number,
  now: number = Date.now(),
): DateKey => dateIn(zoneOf(context, owner), now);
