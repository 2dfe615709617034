/*
 * Works out which months, days and years a calendar can show between two optional limits. Months
 * are compared and shifted as one running number, so the turn of a year needs no special case. An
 * empty limit means that there is none.
 */
import { localDateStr } from './dates';
import type { DateKey } from './records';

/** A page of the calendar; `month` counts from 0. */
export interface Month {
  year: number;
  month: number;
}

export const monthOf = (date: DateKey): Month => ({
  year: Number(date.slice(0, 4)),
  month: Number(date.slice(5, 7)) - 1,
});
const count = ({ year, month }: Month) => year * 12 + month;

/**
 * December 2025 is 24311, so one month more is 24312: year 2026, month 0. The second remainder
 * keeps the month from 0 to 11 even for a negative sum, because % keeps the sign.
 */
export const addMonths = (from: Month, months: number): Month => ({
  year: Math.floor((count(from) + months) / 12),
  month: (((count(from) + months) % 12) + 12) % 12,
});

/** People can go one page past each limit, to see that nothing can be chosen there. */
export const canGoBack = (shown: Month, min: DateKey) =>
  !min || count(shown) >= count(monthOf(min));
/**
 * With a limit in March, March still leads on to April, but April leads no further.
 */
export const canGoOn = (shown: Month, max: DateKey) => !max || count(shown) <= count(monthOf(max));

export function datesOfMonth({ year, month }: Month): DateKey[] {
  // Day 0 of the next month is the last day of this one, which also covers leap years.
  const length = new Date(year, month + 1, 0).getDate();
  // Noon is used because a clock change can skip midnight.
  return Array.from({ length }, (_, day) => localDateStr(new Date(year, month, day + 1, 12)));
}

export function yearsOffered(min: DateKey, max: DateKey, thisYear: number): number[] {
  const [first, last] = [min, max].map((date) => date && monthOf(date).year);
  // With only a maximum in 2026 the years are 1926 to 2030, and with only a minimum in 2020 they
  // are 2020 to 2124.
  const [from, to] =
    first && last
      ? [first, last]
      : last
        ? [last - 100, last + 4]
        : first
          ? [first, first + 104]
          : [thisYear - 10, thisYear + 11];
  return Array.from({ length: Math.max(0, to - from + 1) }, (_, place) => from + place);
}
