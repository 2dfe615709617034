import { fromStore } from 'svelte/store';
import { dateToText } from '@/domain/date-text';
import { addDays, noonOf } from '@/domain/dates';
import type { DateKey } from '@/domain/records';
import { dateWords, type Lookup } from '@/i18n';
import { today } from '@/platform/today';

/** These are read while something is drawn, so that it changes with the language and at midnight. */
const words = fromStore(dateWords);
const day = fromStore(today);

/** Returns "Today", "Yesterday" or a date such as "Wed, May 1". */
export function dayLabel(date: DateKey, t: Lookup): string {
  if (date === day.current) return t('diary.day_complete.status.today');
  if (date === addDays(day.current, -1)) return t('diary.day_complete.status.yesterday');
  return words.current(noonOf(date), {
    weekday: 'short',
    month: 'short',
    day: 'numeric',
  });
}

/** Returns the date in the person's format. */
export const dateLine = (date: DateKey, format: string): string =>
  format === 'natural'
    ? words.current(noonOf(date), {
        day: 'numeric',
        month: 'short',
        year: 'numeric',
      })
    : dateToText(date, format);
