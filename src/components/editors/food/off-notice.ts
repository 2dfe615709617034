import { offNutritionInfo } from '@/data/sources/open-food-facts';
import type { OffNutritionInfo } from '@/domain/food-sources/off-product';
import { offNutritionStatus } from '@/domain/food-sources/off-refresh';
import type { FoodDraft, NutritionMap } from '@/domain/records';

export interface NutritionNotice {
  status: 'prepared' | 'implausible' | 'none';
  kcal: number | null;
  unit: string;
  info: OffNutritionInfo;
}

/** Returns the notice for a product without values "as sold", or null if it has them. */
export function noticeOf(barcode: string): NutritionNotice | null {
  const info = offNutritionInfo(barcode);
  const status = offNutritionStatus({ barcode }, info);
  if (status === 'ok' || !info) return null;
  const { nutrition, unit = 'g' } = info.prepared ?? {};
  const kcal = nutrition?.calories;
  return { status, kcal: kcal === undefined ? null : Math.round(kcal), unit, info };
}

/** Open Food Facts returns 0 for values that nobody has entered. These are left out. */
export function withoutBlanks(food: Partial<FoodDraft>): Partial<FoodDraft> {
  const known = { nutrition: {}, ...food };
  if (offNutritionStatus(known, offNutritionInfo(food.barcode)) === 'ok') return food;
  const amounts = Object.entries(known.nutrition).filter(([, amount]) => amount);
  return { ...food, nutrition: Object.fromEntries(amounts) as NutritionMap };
}
