import { fromStore } from 'svelte/store';
import { dateToText } from '@/domain/date-text';
import { addDays, localDateStr, noonOf } from '@/domain/dates';
import type { DateKey } from '@/domain/records';
import { dateWords, type Lookup } from '@/i18n';
import { now } from '@/platform/clock';

/** Read where something is drawn, it changes with the language. */
const words = fromStore(dateWords);

/** "Today", "Yesterday" or "Wed, May 1". */
export function dayLabel(date: DateKey, t: Lookup): string {
  const today = localDateStr(now());
  if (date === today) return t('diary.day_complete.status.today');
  if (date === addDays(today, -1)) return t('diary.day_complete.status.yesterday');
  return words.current(noonOf(date), {
    weekday: 'short',
    month: 'short',
    day: 'numeric',
  });
}

/** The date in the person's format. */
export const dateLine = (date: DateKey, format: string): string =>
  format === 'natural'
    ? words.current(noonOf(date), {
        day: 'numeric',
        month: 'short',
        year: 'numeric',
      })
    : dateToText(date, format);
