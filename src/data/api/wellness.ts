import type { DateKey } from '@/domain/records';
import { ZvApi } from './index';

interface CaloriesOut {
  calories_out: number | null;
  source: string | null;
  date: DateKey;
}

/** What the day before took, which is over. */
export const getCaloriesOut = (date: DateKey) =>
  ZvApi.get<CaloriesOut>(`/api/wellness/calories-out?date=${date}`);
