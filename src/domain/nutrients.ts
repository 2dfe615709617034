import type { NutrientDef, NutritionMap } from './records';

const nutrient = (
  id: string,
  label: string,
  unit: string,
  category: string,
  more: Partial<NutrientDef> = {},
): NutrientDef => ({ id, label, unit, category, ...more });

/** The built-in nutrients in the order in which they are shown. */
export const NUTRIMENTS: readonly NutrientDef[] = [
  nutrient('calories', 'Calories', 'kcal', 'energy', { default: true, bold: true }),
  nutrient('kilojoules', 'Kilojoules', 'kJ', 'energy'),
  nutrient('fat', 'Fat', 'g', 'macro', { default: true, bold: true, dv: 78 }),
  nutrient('saturated-fat', 'Saturated Fat', 'g', 'macro', { default: true, dv: 20, subOf: 'fat' }),
  nutrient('trans-fat', 'Trans Fat', 'g', 'macro', { subOf: 'fat' }),
  nutrient('polyunsaturated-fat', 'Polyunsaturated Fat', 'g', 'macro', { subOf: 'fat' }),
  nutrient('monounsaturated-fat', 'Monounsaturated Fat', 'g', 'macro', { subOf: 'fat' }),
  nutrient('cholesterol', 'Cholesterol', 'mg', 'other', { bold: true, dv: 300 }),
  nutrient('sodium', 'Sodium', 'mg', 'mineral', { default: true, bold: true, dv: 2300 }),
  nutrient('salt', 'Salt', 'g', 'macro'),
  nutrient('carbohydrates', 'Carbs', 'g', 'macro', { default: true, bold: true, dv: 275 }),
  nutrient('fiber', 'Fiber', 'g', 'macro', { default: true, dv: 28, subOf: 'carbohydrates' }),
  nutrient('sugars', 'Sugars', 'g', 'macro', { default: true, subOf: 'carbohydrates' }),
  nutrient('added-sugars', 'Added Sugars', 'g', 'macro', {
    default: true,
    dv: 50,
    subOf: 'sugars',
  }),
  nutrient('proteins', 'Protein', 'g', 'macro', { default: true, bold: true, dv: 50 }),
  nutrient('vitamin-d', 'Vitamin D', 'mcg', 'vitamin', { default: true, dv: 20 }),
  nutrient('calcium', 'Calcium', 'mg', 'mineral', { default: true, dv: 1300 }),
  nutrient('iron', 'Iron', 'mg', 'mineral', { default: true, dv: 18 }),
  nutrient('potassium', 'Potassium', 'mg', 'mineral', { default: true, dv: 4700 }),
  nutrient('vitamin-a', 'Vitamin A', 'mcg', 'vitamin', { dv: 900 }),
  nutrient('vitamin-c', 'Vitamin C', 'mg', 'vitamin', { dv: 90 }),
  nutrient('vitamin-e', 'Vitamin E', 'mg', 'vitamin', { dv: 15 }),
  nutrient('vitamin-k', 'Vitamin K', 'mcg', 'vitamin', { dv: 120 }),
  nutrient('b1', 'Vitamin B1', 'mg', 'vitamin', { dv: 1.2 }),
  nutrient('b2', 'Vitamin B2', 'mg', 'vitamin', { dv: 1.3 }),
  nutrient('b3', 'Vitamin B3', 'mg', 'vitamin', { dv: 16 }),
  nutrient('b6', 'Vitamin B6', 'mg', 'vitamin', { dv: 1.7 }),
  nutrient('b9', 'Folate (B9)', 'mcg', 'vitamin', { dv: 400 }),
  nutrient('b12', 'Vitamin B12', 'mcg', 'vitamin', { dv: 2.4 }),
  nutrient('magnesium', 'Magnesium', 'mg', 'mineral', { dv: 420 }),
  nutrient('zinc', 'Zinc', 'mg', 'mineral', { dv: 11 }),
  nutrient('phosphorus', 'Phosphorus', 'mg', 'mineral', { dv: 1250 }),
  nutrient('caffeine', 'Caffeine', 'mg', 'other'),
  nutrient('alcohol', 'Alcohol', 'g', 'other'),
];

/** Shown while the person has chosen none. */
export const DEFAULT_NUTRIMENT_IDS: readonly string[] = NUTRIMENTS.filter((one) => one.default).map(
  ({ id }) => id,
);

export const hasPositiveValue = (value: unknown) => Number(value) > 0;

/** Whole percent of the daily value, or null where there is none to speak of. */
export function percentDailyValue(
  nutrient: Pick<NutrientDef, 'dv'> | null | undefined,
  amount: number | string | null | undefined,
): number | null {
  const given = amount == null || amount === '' ? NaN : Number(amount);
  return nutrient?.dv && Number.isFinite(given) ? Math.round((given / nutrient.dv) * 100) : null;
}

/** Salt worked out from sodium, or sodium from salt. */
export const isDerivedNutrient = (nutrition: NutritionMap | null | undefined, id: string) =>
  !!nutrition?._derived?.[id];

export const energyLabel = (unit: string) => (unit === 'kJ' ? 'Energy' : 'Calories');
export const energyUnitLabel = (unit: string) => (unit === 'kJ' ? 'kJ' : 'kcal');
