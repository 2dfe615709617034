import { settings } from '@/app/settings';
import { addDiaryItems } from '@/day';
import { mealName } from '@/domain/assistant/day-report';
import { loggedLine } from '@/domain/assistant/written';
import type { Loggable } from '@/domain/entry';
import { Nutrition } from '@/domain/nutrition';
import type { DateKey } from '@/domain/records';
import { mealNames, today } from '../today';
import type { Turn } from '../turn';

/**
 * Logs an entry and says so in the app's own words, from what was stored: the model may have been told
 * to by somebody's note. What it says itself may be anything.
 */
export async function logEntry(food: Loggable, meal: number, date: DateKey, turn: Turn) {
  const { signal } = turn;
  signal.throwIfAborted();
  const [entry] = await addDiaryItems([food], meal, date, undefined, signal);
  if (!entry) throw new Error('The entry could not be found in the diary.');
  const kcal = Math.round(Nutrition.calculate(entry).calories ?? 0);
  const meal_name = mealName(mealNames(), entry.meal);
  const written = { kcal, place: meal_name, name: entry.name, date, today: today() };
  if (!signal.aborted) turn.onWritten(loggedLine(written, settings.energyUnit.get()));
  return { entry, date, meal: entry.meal, meal_name, kcal };
}
