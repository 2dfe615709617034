import { derived, get, writable, type Readable } from 'svelte/store';
import { localDateStr } from '@/domain/dates';
import type { DateKey, DiaryDay } from '@/domain/records';
import { now } from '@/platform/clock';

/** The date that the diary shows. */
export const currentDate = writable<DateKey>(localDateStr(now()));
/** The last load of that date failed. */
export const diaryLoadError = writable(false);
export const diaryLoadErrorMsg = writable('');

export type DayEdit = (day: DiaryDay) => DiaryDay;
export interface WaitingEdit {
  date: DateKey;
  edit: DayEdit;
}

/** One store for both, so that at no moment an edit shows twice or not at all. */
const known = writable<{ day: DiaryDay | null; waiting: WaitingEdit[] }>({
  day: null,
  waiting: [],
});

/** An edit that finds nothing to change here may still find it in the day as it is stored. */
function attempt(day: DiaryDay, { edit }: WaitingEdit): DiaryDay {
  try {
    return edit(day);
  } catch {
    return day;
  }
}

/**
 * The day of `currentDate` with every edit that is under way, or null while it isn't loaded or after
 * a failed load. Only `changeDay` changes it.
 */
export const currentEntry: Readable<DiaryDay | null> = derived(
  [currentDate, known],
  ([date, { day, waiting }]) =>
    day?.date === date ? waiting.filter((one) => one.date === date).reduce(attempt, day) : null,
);

/** The day of a date as it was read or saved last, without the edits under way; else null. */
export function lastKnown(date: DateKey): DiaryDay | null {
  const { day } = get(known);
  return day?.date === date ? day : null;
}

/** Shows an edit until `showDay` or `endEdit` is told that it is done. */
export function showEdit(date: DateKey, edit: DayEdit): WaitingEdit {
  const waiting = { date, edit };
  known.update((was) => ({ ...was, waiting: [...was.waiting, waiting] }));
  return waiting;
}

/** Shows a day as it was read or saved, if its date still is the one shown. */
export function showDay(day: DiaryDay | null | undefined, done?: WaitingEdit): void {
  const isShown = day !== undefined && (!day || day.date === get(currentDate));
  known.update((was) => ({
    day: isShown ? day : was.day,
    waiting: was.waiting.filter((one) => one !== done),
  }));
  if (isShown && day) diaryLoadError.set(false);
}

/** Ends an edit that was written apart from its day; `outcome` is what became of it. */
export function endEdit(done: WaitingEdit, outcome: DayEdit = (day) => day): void {
  known.update((was) => {
    if (!was.waiting.includes(done)) return was;
    const isShown = was.day?.date === done.date;
    return {
      day: was.day && isShown ? outcome(was.day) : was.day,
      waiting: was.waiting.filter((one) => one !== done),
    };
  });
}

export function resetDay(): void {
  known.set({ day: null, waiting: [] });
  currentDate.set(localDateStr(now()));
  diaryLoadError.set(false);
  diaryLoadErrorMsg.set('');
}
