import { get } from 'svelte/store';
import { accountGeneration } from '@/app/session';
import { addDays } from '@/domain/dates';
import type { DateKey, DiaryDay } from '@/domain/records';
import { forgetTurns, inTurn, readDay } from './change-day';
import { currentDate, diaryLoadError, diaryLoadErrorMsg, resetDay, showDay } from './state';

/** Moves the diary to a date. Answers its day, or null when it cannot be had; never rejects. */
export function loadEntry(date: DateKey): Promise<DiaryDay | null> {
  const account = accountGeneration();
  currentDate.set(date);
  return inTurn(date, async () => {
    try {
      const day = await readDay(date);
      if (accountGeneration() !== account) return null;
      showDay(day);
      return day;
    } catch (error) {
      if (accountGeneration() !== account) return null;
      console.error('[diary] loadEntry error:', error);
      diaryLoadErrorMsg.set(error instanceof Error ? error.message : String(error));
      if (get(currentDate) === date) {
        showDay(null);
        diaryLoadError.set(true);
      }
      return null;
    }
  });
}

export const prevDay = () => void loadEntry(addDays(get(currentDate), -1));
export const nextDay = () => void loadEntry(addDays(get(currentDate), 1));

/** Back to today, and nobody waits for the work of who was here before. */
export function resetDiaryState(): void {
  forgetTurns();
  resetDay();
}
