import { addDays, noonOf } from '../dates';
import { DAYS_A_WEEK } from '../lengths-of-time';
import type { DateKey } from '../records';
import { foldSearchText } from '../search';

/** The names of the weekdays in the languages of the app. The first is Sunday. */
const WEEKDAYS = [
  'sun(day)?|so(nntag)?|dom(ingo)?|dim(anche)?|вс|воскресенье',
  'mon(day)?|mo(ntag)?|lun(es|di)?|пн|понедельник',
  'tue(s|sday)?|di(enstag)?|mar(tes|di)?|вт|вторник',
  'wed(nesday)?|mi(ttwoch)?|mié(rcoles)?|mer(credi)?|ср|сред[ау]',
  'thu(rs?|rsday)?|do(nnerstag)?|jue(ves)?|jeu(di)?|чт|четверг',
  'fri(day)?|fr(eitag)?|vie(rnes)?|ven(dredi)?|пт|пятниц[ау]',
  'sat(urday)?|sa(mstag)?|sonnabend|sáb(ado)?|sam(edi)?|сб|суббот[ау]',
].map((names) => new RegExp(`^(${foldSearchText(names)})[.:]?$`));

/** Returns the number of a weekday by its name, or -1. */
export function weekdayCalled(name: string): number {
  // Most files have dates, which are many.
  if (/\d/.test(name)) return -1;
  const plain = foldSearchText(name).trim();
  return WEEKDAYS.findIndex((names) => names.test(plain));
}

const daysAfter = (first: number, weekday: number) => (weekday - first + DAYS_A_WEEK) % DAYS_A_WEEK;

/**
 * Returns a function that finds the date of a weekday in a table of one week, which ends with the last such
 * day until `today`. Of several weeks, nobody knows which one a Monday belongs to.
 */
export function weekdayReader(
  cells: Iterable<string>,
  today: DateKey,
): (name: string) => DateKey | undefined {
  const days: number[] = [];
  for (const cell of cells) {
    const weekday = weekdayCalled(cell);
    if (weekday < 0 || weekday === days.at(-1)) continue;
    const isLater = days.every((day) => daysAfter(days[0]!, day) < daysAfter(days[0]!, weekday));
    if (!isLater) return () => undefined;
    days.push(weekday);
  }
  const end = addDays(today, -daysAfter(days.at(-1) ?? 0, noonOf(today).getDay()));
  return (name) => {
    const weekday = weekdayCalled(name);
    return weekday < 0 ? undefined : addDays(end, -daysAfter(weekday, days.at(-1)!));
  };
}
