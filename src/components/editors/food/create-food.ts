import { ZvApi } from '@/data/api';
import { isAsSent } from '@/domain/food-form';
import type { Food, FoodDraft } from '@/domain/records';

interface Created {
  food: Food;
  /** The food that has the barcode already. The new one is saved without a barcode. */
  holder?: Food;
}

/**
 * Creates a new food. If a server knows the barcode it returns the food that has it, and at a
 * second try with the same `key` the food that was created at the first one.
 */
export async function createFood(food: FoodDraft, key: string, holder?: Food): Promise<Created> {
  if (holder) return { ...(await createFood({ ...food, barcode: '' }, key)), holder };
  // The barcode is part of the key. Otherwise a second try without the barcode would return the
  // food that has it, and not create a new one.
  const client_key = key + (food.barcode ?? '');
  const returned = await ZvApi.createFood({ ...food, client_key });
  if (isAsSent(returned, food)) return { food: returned };
  if (food.barcode) return createFood(food, key, returned);
  return { food: await ZvApi.updateFood(returned.id, food) };
}
