import type { DateKey } from './records';

/** How far the clocks of a time zone are ahead of UTC at a moment, in milliseconds. */
function aheadAt(timezone: string, moment: number): number {
  const said = new Intl.DateTimeFormat('sv', {
    timeZone: timezone,
    dateStyle: 'short',
    timeStyle: 'medium',
  }).format(moment);
  return Date.parse(`${said.replace(' ', 'T')}Z`) - moment;
}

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
