import { derived, get, writable, type Readable } from 'svelte/store';
import { localDateStr } from '@/domain/dates';
import { wholeDay } from '@/domain/day';
import type { DateKey, DiaryDay } from '@/domain/records';
import { now } from '@/platform/clock';

/** The date that the diary shows. */
export const currentDate = writable<DateKey>(localDateStr(now()));
/**
 * Whether the date's day could not be read. It must not look empty then, and people can log on it
 * all the same.
 */
export const diaryLoadError = writable(false);
/** The reason, as a message for people. */
export const diaryLoadErrorMsg = writable('');

export type DayEdit = (day: DiaryDay) => DiaryDay;
export interface WaitingEdit {
  date: DateKey;
  edit: DayEdit;
}
/** An edit of a day, and whose it is. */
export interface DayChange extends WaitingEdit {
  /** Whether the person who made it is still the one signed in. */
  isSignedIn(): boolean;
  /** Throws if somebody else has signed in. */
  check(): void;
}

/** The day and the edits are in one store, so that an edit never shows twice or not at all. */
const known = writable<{ day: DiaryDay | null; waiting: WaitingEdit[] }>({
  day: null,
  waiting: [],
});

/** Tries an edit on the day shown. If it doesn't fit there, it may still fit the stored day. */
function attempt(day: DiaryDay, { edit }: WaitingEdit): DiaryDay {
  try {
    return edit(day);
  } catch {
    return day;
  }
}

const unread = (date: DateKey) => wholeDay(date, { _unread: true });

const withEdits = (day: DiaryDay, waiting: WaitingEdit[]) =>
  waiting.filter(({ date }) => date === day.date).reduce(attempt, day);

/**
 * The day of `currentDate` with every edit that is under way, or null while it isn't loaded. After a
 * failed load it is `_unread`, with what was written to it here, or null. Only `changeDay` changes it.
 */
export const currentEntry: Readable<DiaryDay | null> = derived(
  [currentDate, known, diaryLoadError],
  ([date, { day, waiting }, failed]) => {
    if (day?.date === date) return withEdits(day, waiting);
    // People see at once what they log on a day that can't be read, however long the server takes.
    const isWritten = failed && waiting.some((one) => one.date === date);
    return isWritten ? withEdits(unread(date), waiting) : null;
  },
);

/**
 * Returns the day of a date as it was last read or saved, without edits that are being saved.
 * Returns null if it isn't known.
 */
export function lastKnown(date: DateKey): DiaryDay | null {
  const { day } = get(known);
  return day?.date === date ? day : null;
}

/**
 * Returns the day of a date with all edits, including those that are still being saved. If the day
 * isn't known, it contains only the edits.
 */
export const expectedDay = (date: DateKey): DiaryDay =>
  withEdits(lastKnown(date) ?? unread(date), get(known).waiting);

/** Shows an edit until `showDay` or `endEdit` is called for it. */
export function showEdit(date: DateKey, edit: DayEdit): WaitingEdit {
  const waiting = { date, edit };
  known.update((was) => ({ ...was, waiting: [...was.waiting, waiting] }));
  return waiting;
}

/** Shows a day as it was read or saved, if its date still is the one shown. */
export function showDay(day: DiaryDay | null | undefined, done?: WaitingEdit): void {
  const isShown = day?.date === get(currentDate);
  known.update((was) => {
    // People may come back to the last day before another one has been read.
    const isNews = day === null || isShown || (day && day.date === was.day?.date);
    return {
      day: isNews ? day! : was.day,
      waiting: was.waiting.filter((one) => one !== done),
    };
  });
  if (isShown) diaryLoadError.set(!!day!._unread);
}

/** Ends an edit that was saved without its day. `outcome` changes the day shown accordingly. */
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
