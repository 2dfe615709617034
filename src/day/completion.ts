import { ZvApi } from '@/data/api';
import { markMeal } from '@/domain/day';
import type { DateKey, DiaryDay } from '@/domain/records';
import { nowIso } from '@/platform/clock';
import { inTurn } from './read-day';
import { tellSaved } from './saved';
import { endEdit, lastKnown, showEdit, type DayEdit } from './state';

/** Shows a mark at once, and undoes it if it fails. In the end the backend's answer is shown. */
function mark<Marks extends Partial<DiaryDay>>(
  date: DateKey,
  edit: DayEdit,
  write: () => Promise<Marks>,
): Promise<Marks> {
  const waiting = showEdit(date, edit);
  return inTurn(date, async () => {
    try {
      const marks = await write();
      endEdit(waiting, (day) => ({ ...day, ...marks }));
      return marks;
    } catch (error) {
      endEdit(waiting);
      throw error;
    }
  });
}

/** Returns when the day was completed, or null. */
export async function setDayCompletion(date: DateKey, completed: boolean): Promise<string | null> {
  const completed_at = completed ? nowIso() : null;
  const write = () => ZvApi.setDiaryCompletion(date, completed);
  const marks = await mark(date, (day) => ({ ...day, completed_at }), write);
  tellSaved(lastKnown(date));
  return marks.completed_at;
}

/** Returns the completed meals. */
export async function setMealCompletion(
  date: DateKey,
  slot: number,
  completed: boolean,
): Promise<number[]> {
  const write = () => ZvApi.setDiaryMealCompletion(date, slot, completed);
  const marks = await mark(date, (day) => markMeal(day, slot, completed), write);
  tellSaved(lastKnown(date));
  return marks.completed_meals;
}

/** Returns the dates of completed days. This reads the whole diary, so don't let anybody wait for it. */
export async function completedDates(): Promise<ReadonlySet<DateKey>> {
  const days = await ZvApi.getAllDiary();
  return new Set(days.flatMap(({ date, completed_at }) => (completed_at ? date : [])));
}
