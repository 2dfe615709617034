import type { DateKey } from '@/domain/records';
import type { WorkoutDraft } from '@/domain/wire/workouts';
import { ZvApi } from './index';

interface CaloriesOut {
  calories_out: number | null;
  source: string | null;
  date: DateKey;
}

/** What the day before took, which is over. */
export const getCaloriesOut = (date: DateKey) =>
  ZvApi.get<CaloriesOut>(`/api/wellness/calories-out?date=${date}`);

/** The latest first. */
export const getWorkouts = (from: DateKey, to: DateKey) =>
  ZvApi.get<WorkoutDraft[]>(`/api/wellness/fitbit/workouts?from=${from}&to=${to}`);
