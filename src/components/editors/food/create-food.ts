import { ZvApi } from '@/data/api';
import { isAsSent } from '@/domain/food-form';
import type { Food, FoodDraft } from '@/domain/records';

interface Created {
  food: Food;
  /** Has the barcode, so the new one goes without. */
  holder?: Food;
}

/**
 * Makes a food of its own. A server answers a barcode that it knows with the food that it has, and a
 * second try, by its `key`, with what the first has made.
 */
export async function createFood(food: FoodDraft, key: string, holder?: Food): Promise<Created> {
  if (holder) return { ...(await createFood({ ...food, barcode: '' }, key)), holder };
  // What is answered to a key without a barcode is surely the person's own.
  const client_key = key + (food.barcode ?? '');
  const there = await ZvApi.createFood({ ...food, client_key });
  if (isAsSent(there, food)) return { food: there };
  if (food.barcode) return createFood(food, key, there);
  return { food: await ZvApi.updateFood(there.id, food) };
}
