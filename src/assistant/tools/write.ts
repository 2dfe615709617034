import { addDiaryItems } from '@/day';
import { mealName } from '@/domain/assistant/day-report';
import type { Loggable } from '@/domain/entry';
import { Nutrition } from '@/domain/nutrition';
import type { DateKey } from '@/domain/records';
import { loggedLine } from '../logged-line';
import { mealNames } from '../words';
import type { Turn } from '../turn';

/**
 * Logs an entry, and reports the stored entry in the chat in the app's own words. The model's words can't be
 * relied on: a note in somebody's data may have told it what to do.
 */
export async function logEntry(food: Loggable, meal: number, date: DateKey, turn: Turn) {
  const { signal } = turn;
  signal.throwIfAborted();
  const [entry] = await addDiaryItems([food], meal, date, undefined, signal);
  if (!entry) throw new Error('The entry could not be found in the diary.');
  const { calories = 0 } = Nutrition.calculate(entry);
  const meal_name = mealName(mealNames(), entry.meal);
  if (!signal.aborted)
    turn.onWritten(loggedLine({ kcal: calories, place: meal_name, name: entry.name, date }));
  return { entry, date, meal: entry.meal, meal_name, kcal: Math.round(calories) };
}
