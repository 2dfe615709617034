/*
 * Reads and writes diary days in the phone's database, and strips the sync's mark from each day
 * before it is returned. Both phone backends spread these methods, but the one with a server
 * replaces the three that write, so that the server hears of the changes.
 */
import { dbSetDiaryCompletion, dbSetMealCompletion } from '@/db';
import { dbGetAllDiary, dbGetDiaryDate, dbSaveDiaryDate, type LocalDay } from '@/db';
import type { DiaryDay } from '@/domain/records';
import { dayFromWire } from '@/domain/wire';
import type { ZvApi } from '../contract';

/** Removes what concerns only the sync, which is no part of a day. */
export const shownDay = ({ unsent: _unsent, ...day }: LocalDay): DiaryDay => day;

export const phoneDays = {
  async getDiaryDate(date) {
    const day = await dbGetDiaryDate(date);
    // A date without a row gives a day built from the date alone, so callers don't get null.
    return day ? shownDay(day) : dayFromWire({ date });
  },
  saveDiaryDate: async (date, day) => shownDay(await dbSaveDiaryDate(date, day)),
  getAllDiary: async () => (await dbGetAllDiary()).map(shownDay),
  setDiaryCompletion: async (date, completed) => ({
    completed_at: await dbSetDiaryCompletion(date, completed),
  }),
  setDiaryMealCompletion: async (date, slot, completed) => ({
    completed_meals: await dbSetMealCompletion(date, slot, completed),
  }),
} satisfies Partial<ZvApi>;
