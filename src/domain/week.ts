import { addDays, noonOf } from './dates';
import { DAYS_A_WEEK } from './lengths-of-time';
import type { DateKey } from './records';

/** The weekday on which a week begins. Sunday is 0. */
const FIRST_DAY = {
  /** The week that people see above the day in their diary, and in calendars. */
  diary: 0,
  /** The weeks for which Kivo reads means instead of single days. */
  means: 1,
};

/** Returns the date on which the week of a date begins. */
export function startOfWeek(date: DateKey, use: keyof typeof FIRST_DAY): DateKey {
  const passed = noonOf(date).getDay() - FIRST_DAY[use];
  return addDays(date, -((passed + DAYS_A_WEEK) % DAYS_A_WEEK));
}

/** Returns the seven dates of a week in the diary or in a calendar. */
export function datesOfWeek(date: DateKey): DateKey[] {
  const first = startOfWeek(date, 'diary');
  return Array.from({ length: DAYS_A_WEEK }, (_, day) => addDays(first, day));
}
