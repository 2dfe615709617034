import { accountGeneration } from '@/app/session';
import { ZvApi } from '@/data/api';
import { addMealsAndWater, type Eaten } from '@/day';
import type { DateKey } from '@/domain/records';
import type { ReviewRow } from './row.svelte';

/**
 * Logs all rows in one change of the day, or none of them. Returns the number of new entries. Foods
 * from outside sources are first saved as the person's own, so that a second try finds them there.
 */
export async function saveRows(rows: readonly ReviewRow[], date: DateKey): Promise<number> {
  const account = accountGeneration();
  const eaten: Eaten[] = [];
  const drunk: number[] = [];
  for (const { kind, chosen, meal } of rows) {
    const { foods = [], water = 0 } = await kind.log(chosen);
    eaten.push(...foods.map((food) => ({ food, meal })));
    if (water > 0) drunk.push(water);
  }
  await addMealsAndWater(eaten, drunk, date, account);
  for (const { kind, food } of rows)
    if (kind.parts && food?.id !== undefined) ZvApi.markMealUsed(food.id, date).catch(() => {});
  return eaten.length + drunk.length;
}
