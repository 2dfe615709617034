import { accountGeneration } from '@/app/session';
import { addItems, addWater } from '@/domain/day';
import type { DateKey } from '@/domain/records';
import { changeDay } from './change-day';
import { countUses, newEntries, type Eaten } from './entries';
import { newWaterLog } from './journal';

/**
 * Logs entries for several meals and water in one edit of the day. The amounts of water are in
 * millilitres.
 */
export async function addMealsAndWater(
  eaten: readonly Eaten[],
  drunk: readonly number[],
  date: DateKey,
  account = accountGeneration(),
): Promise<void> {
  const entries = await newEntries(eaten);
  const water = drunk.map(newWaterLog);
  await changeDay(date, (day) => water.reduce(addWater, addItems(day, entries)), account);
  countUses(entries, date);
}
