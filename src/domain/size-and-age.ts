import { withDecimals } from './arithmetic';
import { DAY, HOUR, MINUTE, SECOND } from './lengths-of-time';
import type { Say } from './text-key';

const UNITS = [
  ['KB', 1],
  ['MB', 1],
  ['GB', 2],
] as const;

/**
 * Returns a size such as "1.5 KB" or "1.25 GB". `nameOf` returns a unit's name in the person's
 * language.
 */
export function formatBytes(bytes?: number | null, nameOf = (unit: string) => unit): string {
  if (!(bytes! >= 1024)) return `${bytes! > 0 ? bytes : 0} ${nameOf('B')}`;
  const power = Math.min(Math.floor(Math.log2(bytes!) / 10), UNITS.length);
  const [unit, decimals] = UNITS[power - 1]!;
  return `${withDecimals(bytes! / 1024 ** power, decimals)} ${nameOf(unit)}`;
}

const STEPS = [
  ['days', DAY],
  ['hours', HOUR],
  ['minutes', MINUTE],
  ['seconds', SECOND],
] as const;

export interface Age {
  unit: (typeof STEPS)[number][0];
  count: number;
}

/** Returns a length of time in its largest unit, rounded down. */
export function ageOf(milliseconds: number): Age {
  const [unit, length] = STEPS.find(([, one]) => milliseconds >= one) ?? STEPS[3];
  return { unit, count: Math.max(0, Math.floor(milliseconds / length)) };
}

/** Returns a text such as "45s ago" or "3h ago". */
export const agoText = ({ unit, count }: Age, say: Say) => say(`sync.time.${unit}_ago`, { count });

/** Returns how long ago a stored time was, such as "3h ago". Returns the empty text if there is none. */
export const formatAgo = (time: string | Date | null | undefined, now: Date, say: Say) =>
  time ? agoText(ageOf(now.getTime() - new Date(time).getTime()), say) : '';

/** Returns how long ago the last sync was, as the key of a text and its count. */
export function syncAge(time: string | null | undefined, now: Date) {
  if (!time) return { key: 'sync.time.never', count: 0 } as const;
  const { unit, count } = ageOf(now.getTime() - new Date(time).getTime());
  if (unit === 'seconds' && count < 10) return { key: 'sync.time.just_now', count: 0 } as const;
  return { key: `sync.time.${unit}_ago`, count } as const;
}
