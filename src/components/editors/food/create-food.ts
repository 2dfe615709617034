import { ZvApi } from '@/data/api';
import { isAsSent } from '@/domain/food-form';
import type { Food, FoodDraft } from '@/domain/records';

interface Created {
  food: Food;
  /** The food that has the barcode already. The new one is saved without it. */
  holder?: Food;
}

/**
 * Creates a new food. For a barcode that it knows a server returns the food that has it, and for a second
 * try with the same `key` the food that the first one has created.
 */
export async function createFood(food: FoodDraft, key: string, holder?: Food): Promise<Created> {
  if (holder) return { ...(await createFood({ ...food, barcode: '' }, key)), holder };
  // With the barcode in the key, a try without it creates a new food instead of returning the holder
  // of the barcode.
  const client_key = key + (food.barcode ?? '');
  const there = await ZvApi.createFood({ ...food, client_key });
  if (isAsSent(there, food)) return { food: there };
  if (food.barcode) return createFood(food, key, there);
  return { food: await ZvApi.updateFood(there.id, food) };
}
