import { get } from 'svelte/store';
import { explain } from '@/app/server/explain';
import { staysSilent } from '@/app/server/patience';
import { ServerError } from '@/app/server/request';
import { accountGeneration } from '@/app/session';
import { DayUnread, copiedDay, offlineState } from '@/data/offline';
import { addDays } from '@/domain/dates';
import { wholeDay } from '@/domain/day';
import type { DateKey, DiaryDay } from '@/domain/records';
import { isNative } from '@/platform/native';
import { when } from '@/platform/when';
import { forgetTurns, inTurn, readDay } from './read-day';
import {
  currentDate,
  diaryLoadError,
  diaryLoadErrorMsg,
  lastKnown,
  resetDay,
  showDay,
} from './state';

/** Moves the diary to a date. Returns its day, or null when it can not be read; never rejects. */
export function loadEntry(date: DateKey): Promise<DiaryDay | null> {
  const account = accountGeneration();
  if (date !== get(currentDate)) diaryLoadError.set(false);
  currentDate.set(date);
  return inTurn(date, async () => {
    try {
      const reading = readDay(date);
      void showCopy(date, reading, account);
      const day = await reading;
      if (accountGeneration() !== account) return null;
      showDay(day);
      return day;
    } catch (error) {
      if (accountGeneration() !== account) return null;
      console.error('[diary] loadEntry error:', error);
      if (get(currentDate) === date) showFailure(date, error);
      return null;
    }
  });
}

/**
 * Shows the browser's copy of a day if the server takes long, so that nobody looks at an empty
 * screen. The server's answer replaces it.
 */
async function showCopy(date: DateKey, reading: Promise<unknown>, account: number): Promise<void> {
  if (isNative || lastKnown(date) || !(await staysSilent(reading))) return;
  const day = await copiedDay(date);
  const isWanted = accountGeneration() === account && !lastKnown(date);
  if (day && isWanted) showDay(wholeDay(date, day));
}

/** A day that has been read before stays as it was. */
function showFailure(date: DateKey, error: unknown): void {
  const last = lastKnown(date);
  if (last && !last._unread) return;
  diaryLoadErrorMsg.set(explain(error));
  if (error instanceof DayUnread) showDay(wholeDay(date, error.written));
  else if (!last) diaryLoadError.set(true);
  if (get(diaryLoadError) && error instanceof ServerError && error.offline) void readAgain(date);
}

const PAUSE = 5000;
let pauses = 0;

/** Tries to read a day again: as soon as the server answers any request, and from time to time. */
async function readAgain(date: DateKey): Promise<void> {
  const pause = ++pauses;
  await when(offlineState, ({ online }) => online, PAUSE);
  if (pause === pauses && get(diaryLoadError) && get(currentDate) === date) void loadEntry(date);
}

let first: { date: DateKey; day: Promise<DiaryDay | null> } | undefined;

/** Asks for the first day before there is a screen, so that the screen finds it there or on its way. */
export function readFirstDay(): Promise<DiaryDay | null> {
  const date = get(currentDate);
  first = { date, day: loadEntry(date) };
  return first.day;
}
/** Returns the day with which the diary opens. */
export function openDay(date: DateKey): Promise<DiaryDay | null> {
  const asked = first;
  first = undefined;
  return asked?.date === date ? asked.day : loadEntry(date);
}

export const prevDay = () => void loadEntry(addDays(get(currentDate), -1));
export const nextDay = () => void loadEntry(addDays(get(currentDate), 1));

/** Goes back to today when somebody else signs in. They don't wait for work of the person before. */
export function resetDiaryState(): void {
  forgetTurns();
  first = undefined;
  resetDay();
}
