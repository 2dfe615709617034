import { toNumber } from '../arithmetic';
import type { FoodDraft } from '../records';

/** For each nutrient its name in Open Food Facts, and the factor that turns the app's unit into grams. */
const SENT: Record<string, [key: string, factor?: number]> = {
  calories: ['energy-kcal'],
  kilojoules: ['energy'],
  fat: ['fat'],
  'saturated-fat': ['saturated-fat'],
  carbohydrates: ['carbohydrates'],
  sugars: ['sugars'],
  fiber: ['fiber'],
  proteins: ['proteins'],
  salt: ['salt'],
  sodium: ['sodium', 1 / 1000],
};

/** Returns the fields of the form that adds a food. */
export function contributionOf(
  food: FoodDraft,
  country: string,
  language: string,
): Record<string, string> {
  const portion = toNumber(food.portion);
  const unit = food.unit || 'g';
  const isPer100 = portion === 100 && unit === 'g';
  const values = Object.entries(SENT).flatMap(([id, [key, factor = 1]]) => {
    const value = food.nutrition[id];
    return value == null || !Number.isFinite(Number(value))
      ? []
      : [[`nutriment_${key}`, String(Number(value) * factor)]];
  });
  return {
    code: food.barcode ?? '',
    lang: language,
    [`product_name_${language}`]: food.name,
    ...(food.brand && { brands: food.brand }),
    ...(isPer100
      ? { nutrition_data_per: '100g' }
      : { nutrition_data_per: 'serving', serving_size: `${portion} ${unit}` }),
    ...(country && country !== 'Auto' && { countries: country }),
    ...Object.fromEntries(values),
  };
}
