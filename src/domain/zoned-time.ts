import { DAY, MINUTE } from './lengths-of-time';
import type { DateKey } from './records';

/** The last format is reused, because creating one takes a hundred times as long as using it. */
let last: { timezone: string; format: Intl.DateTimeFormat } | undefined;

/** Returns what clocks in a time zone show, such as "2026-03-05 08:30:00". */
function shownIn(timezone: string, moment: number): string {
  if (last?.timezone !== timezone) {
    const style = { dateStyle: 'short', timeStyle: 'medium' } as const;
    last = { timezone, format: new Intl.DateTimeFormat('sv', { timeZone: timezone, ...style }) };
  }
  return last.format.format(moment);
}

/** Returns how far the clocks of a time zone are ahead of UTC, in milliseconds. */
const aheadAt = (timezone: string, moment: number): number =>
  Date.parse(`${shownIn(timezone, moment).replace(' ', 'T')}Z`) - moment;

/** Returns the date of a moment in a time zone. */
export const dateIn = (timezone: string, moment: number): DateKey =>
  shownIn(timezone, moment).slice(0, 10);

/** Returns the hour that clocks in a time zone show. */
export const hourIn = (timezone: string, moment: number): number =>
  Number(shownIn(timezone, moment).slice(11, 13));

/** Finds the minute in which the clocks change between two moments. */
function changeBetween(timezone: string, early: number, late: number): number {
  const before = aheadAt(timezone, early);
  let [low, high] = [early, late];
  while (high - low > MINUTE) {
    const middle = low + Math.floor((high - low) / 2 / MINUTE) * MINUTE;
    if (aheadAt(timezone, middle) === before) low = middle;
    else high = middle;
  }
  return high;
}

/**
 * Returns the moment at which clocks in a time zone show a time such as "08:30". If they show it
 * twice, it is the first one, and if they skip it, the one right after. Returns undefined if the
 * time zone doesn't exist.
 */
export function momentIn(timezone: string, date: DateKey, time: string): string | undefined {
  const shown = Date.parse(`${date}T${time}:00Z`);
  try {
    const candidates = [shown - DAY, shown + DAY].map((near) => shown - aheadAt(timezone, near));
    const [early, late] = [Math.min(...candidates), Math.max(...candidates)];
    const found = [early, late].find((moment) => moment + aheadAt(timezone, moment) === shown);
    return new Date(found ?? changeBetween(timezone, early, late)).toISOString();
  } catch {
    return undefined;
  }
}
