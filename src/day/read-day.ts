import { ZvApi } from '@/data/api';
import { wholeDay } from '@/domain/day';
import { MINUTE } from '@/domain/lengths-of-time';
import { oneByOne } from '@/domain/one-by-one';
import type { DateKey, DiaryDay } from '@/domain/records';
import { isNative } from '@/platform/native';

const turns = new Map<DateKey, ReturnType<typeof oneByOne>>();

/** Runs all work on one date one after the other, including reads. */
export function inTurn<Result>(date: DateKey, work: () => Promise<Result>): Promise<Result> {
  const line = turns.get(date) ?? oneByOne();
  turns.set(date, line);
  return line(work);
}

const READ_FOR = MINUTE;
const ahead = new Map<DateKey, Promise<DiaryDay>>();

export async function readDay(date: DateKey): Promise<DiaryDay> {
  // What was read early is out of date now.
  ahead.delete(date);
  return wholeDay(date, await ZvApi.getDiaryDate(date));
}

/**
 * Reads a day early for an edit that will follow soon, so that the edit doesn't have to wait for
 * the answer.
 */
export function readDayAhead(date: DateKey): void {
  // A phone reads its own database, which takes no time.
  if (isNative) return;
  const read = readDay(date);
  const forget = () => ahead.get(date) === read && ahead.delete(date);
  ahead.set(date, read);
  read.catch(forget);
  setTimeout(forget, READ_FOR);
}

/** Returns the day that was read early, or else reads it now. */
export function takeDay(date: DateKey): Promise<DiaryDay> {
  const read = ahead.get(date);
  ahead.delete(date);
  return read?.catch(() => readDay(date)) ?? readDay(date);
}

/** Called when somebody else signs in, who must not wait for the work of the last person. */
export function forgetTurns(): void {
  turns.clear();
  ahead.clear();
}
