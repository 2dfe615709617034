import type { DateKey } from './records';

const two = (n: number) => String(n).padStart(2, '0');

/** Returns the date of a moment in the local time zone. */
export function localDateStr(moment: Date): DateKey {
  return `${moment.getFullYear()}-${two(moment.getMonth() + 1)}-${two(moment.getDate())}`;
}

/** Returns noon of a day, which stays on the same date when the clocks change. */
export function noonOf(date: DateKey): Date {
  const [year, month, day] = date.split('-').map(Number);
  return new Date(year!, month! - 1, day!, 12);
}

export function addDays(date: DateKey, days: number): DateKey {
  const noon = noonOf(date);
  noon.setDate(noon.getDate() + days);
  return localDateStr(noon);
}

/** Returns a person's age in whole years, or null if the birthday isn't a date. */
export function ageOn(today: DateKey, birthDate: string): number | null {
  if (!isDateKey(birthDate)) return null;
  const years = Number(today.slice(0, 4)) - Number(birthDate.slice(0, 4));
  return today.slice(5) < birthDate.slice(5) ? years - 1 : years;
}

export const isDateKey = (text: unknown): text is DateKey =>
  typeof text === 'string' &&
  /^\d{4}-\d{2}-\d{2}$/.test(text) &&
  localDateStr(noonOf(text)) === text;
