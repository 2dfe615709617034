/*
 * Builds the fixed table of nutrients once, when the module is loaded, and derives from it which
 * ones are shown by default. An id from this table is also the key of that nutrient in nutrition
 * values and goals, so changing one cuts it off from stored records. The order matters too: lists
 * of nutrients and the diary's bar filter the table and keep its order. The functions below the
 * table hold no state and work on a single value, nutrient or unit.
 */
import type { NutrientDef, NutritionMap } from './records';
import type { TextKey } from './text-key';

export interface BuiltInNutrient extends NutrientDef {
  /**
   * Narrowed to a translation key. A person's own nutrient has the text that they typed here.
   */
  label: TextKey;
  /** The nutrient's name in exported files, in every language. */
  english: string;
}

/** The macros share their names with the diary's figures; the others are named in `nutrients`. */
const LABELS: Record<string, TextKey> = {
  fat: 'diary_deep.fat',
  carbohydrates: 'diary_deep.carbs',
  proteins: 'diary_deep.protein',
};
/**
 * `more` can't contain a label, because the label always follows from the id.
 */
const nutrient = (
  id: string,
  english: string,
  unit: string,
  category: string,
  more: Partial<Omit<NutrientDef, 'label'>> = {},
): BuiltInNutrient => {
  // 'saturated-fat' becomes 'nutrients.saturated_fat', while 'fat' is found in `LABELS`. The cast
  // keeps the compiler from checking the key, so a new nutrient needs a text under exactly that
  // key.
  const label = LABELS[id] ?? (`nutrients.${id.replaceAll('-', '_')}` as TextKey);
  return { id, label, english, unit, category, ...more };
};

/** The built-in nutrients in the order in which they are shown. */
export const NUTRIMENTS: readonly BuiltInNutrient[] = [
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

/** The nutrients that are shown until a person chooses their own. */
export const DEFAULT_NUTRIMENT_IDS: readonly string[] = NUTRIMENTS.filter((one) => one.default).map(
  ({ id }) => id,
);

/**
 * Null and an empty string count as 0, and undefined or text that is no number as NaN, so all of
 * them give false. "2.5" gives true.
 */
export const hasPositiveValue = (value: unknown) => Number(value) > 0;

/** Returns the whole percentage of the daily value, or null for nutrients without one. */
export function percentDailyValue(
  nutrient: Pick<NutrientDef, 'dv'> | null | undefined,
  amount: number | string | null | undefined,
): number | null {
  // `Number` turns null and an empty string into 0, so without this check an unknown amount would
  // be shown as 0%.
  const known = amount == null || amount === '' ? NaN : Number(amount);
  // 39 g of fat with a daily value of 78 are 50%. The result isn't capped: 100 g are 128%. A daily
  // value of 0 counts as none, which also avoids a division by zero.
  return nutrient?.dv && Number.isFinite(known) ? Math.round((known / nutrient.dv) * 100) : null;
}

/** Whether a value was computed: salt from sodium, or sodium from salt. */
export const isDerivedNutrient = (nutrition: NutritionMap | null | undefined, id: string) =>
  !!nutrition?._derived?.[id];

/**
 * Any unit other than exactly 'kJ' counts as calories, here and in `energyUnitLabel`, so that the
 * name and the unit always agree.
 */
export const energyLabel = (unit: string): TextKey =>
  unit === 'kJ' ? 'nutrients.energy' : 'nutrients.calories';
export const energyUnitLabel = (unit: string) => (unit === 'kJ' ? 'kJ' : 'kcal');
