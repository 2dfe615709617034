import { get } from 'svelte/store';
import { addDiaryItems } from '@/day';
import { portionOf } from '@/domain/amount';
import { mealName } from '@/domain/assistant/day-report';
import type { Loggable } from '@/domain/entry';
import { Nutrition } from '@/domain/nutrition';
import type { DateKey } from '@/domain/records';
import { translate } from '@/i18n';
import { quantity } from '@/i18n/quantity';
import { loggedLine } from '../logged-line';
import { mealNames } from '../words';
import type { Turn } from '../turn';

/**
 * Logs an entry, and reports the stored entry in the chat in the app's own words. The model's words can't be
 * relied on: a note in somebody's data may have told it what to do. The line names the amount if nobody
 * said how much it was.
 */
export async function logEntry(
  food: Loggable,
  meal: number,
  date: DateKey,
  turn: Turn,
  isAssumed = false,
) {
  const { signal } = turn;
  signal.throwIfAborted();
  const [entry] = await addDiaryItems([food], meal, date, undefined, signal);
  if (!entry) throw new Error('The entry could not be found in the diary.');
  const { calories = 0 } = Nutrition.calculate(entry);
  const meal_name = mealName(mealNames(), entry.meal);
  const amount = get(quantity)(portionOf(entry), entry.unit);
  const name = isAssumed
    ? `${entry.name}, ${translate('smart_log.assumed', { amount })}`
    : entry.name;
  if (!signal.aborted) turn.onWritten(loggedLine({ kcal: calories, place: meal_name, name, date }));
  return { entry, date, meal: entry.meal, meal_name, kcal: Math.round(calories) };
}
