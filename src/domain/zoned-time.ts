import type { DateKey } from './records';

/** Kept, for making one takes a hundred times as long as using it, and years have many moments. */
let last: { timezone: string; format: Intl.DateTimeFormat } | undefined;

/** "2026-03-05 08:30:00", as clocks in a time zone show a moment. */
function shownIn(timezone: string, moment: number): string {
  if (last?.timezone !== timezone) {
    const style = { dateStyle: 'short', timeStyle: 'medium' } as const;
    last = { timezone, format: new Intl.DateTimeFormat('sv', { timeZone: timezone, ...style }) };
  }
  return last.format.format(moment);
}

/** How far the clocks of a time zone are ahead of UTC at a moment, in milliseconds. */
const aheadAt = (timezone: string, moment: number): number =>
  Date.parse(`${shownIn(timezone, moment).replace(' ', 'T')}Z`) - moment;

/** The day of a moment in a time zone. */
export const dateIn = (timezone: string, moment: number): DateKey =>
  shownIn(timezone, moment).slice(0, 10);

/** The moment at which clocks in a time zone show "08:30" on a day; undefined for a zone that is none. */
export function momentIn(timezone: string, date: DateKey, time: string): string | undefined {
  const shown = Date.parse(`${date}T${time}:00Z`);
  try {
    const near = shown - aheadAt(timezone, shown);
    return new Date(shown - aheadAt(timezone, near)).toISOString();
  } catch {
    return undefined;
  }
}
