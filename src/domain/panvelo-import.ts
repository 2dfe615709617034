import { positiveOr, toNumber } from './arithmetic';
import { findSameBarcode } from './food-form';
import { phonePicturesIn } from './item-image';
import { hasPositiveValue } from './nutrients';
import { scaleNutrition } from './nutrition';
import type { Food, FoodDraft, Ingredient, Meal, MealDraft, Source } from './records';
import { isUpload } from './upload-name';

/** The units that have a known weight, in grams. */
const WEIGHS: Record<string, number> = {
  g: 1,
  gram: 1,
  grams: 1,
  kg: 1000,
  oz: 28.3495,
  lb: 453.592,
};
const weightOf = ({ portion, unit, quantity }: Ingredient) =>
  toNumber(portion) * positiveOr(1, quantity) * (WEIGHS[(unit ?? '').toLowerCase()] ?? 0);

/**
 * Returns an imported recipe as it is stored: as one serving, by its weight. Before, `nutrition`
 * was that of the whole dish.
 */
export function importedRecipe(recipe: MealDraft): MealDraft {
  const total = Math.round(recipe.items.reduce((sum, item) => sum + weightOf(item), 0)) || 100;
  const servings = Math.max(1, positiveOr(1, recipe.servings));
  return {
    ...recipe,
    is_recipe: 1,
    servings,
    portion: total / servings,
    unit: 'g',
    nutrition: scaleNutrition(recipe.nutrition, 1 / servings),
  };
}

/** Whether two records come from the same one of another app. */
export const isFrom = (one: Source, other: Source) =>
  !!one.source_external_id &&
  one.source_app === other.source_app &&
  one.source_external_id === other.source_external_id;

export type OwnCopy<Own> = { known: Own } | { sameBarcode: Own } | null;

/** Finds out whether the person has a listed record already. */
export function ownCopyOf<Own extends Food | Meal>(
  record: FoodDraft | MealDraft,
  own: readonly Own[],
): OwnCopy<Own> {
  const known = own.find((one) => isFrom(one, record));
  if (known) return { known };
  const sameBarcode = findSameBarcode(own, record);
  return sameBarcode ? { sameBarcode } : null;
}

/**
 * Returns what a record of another app says. Blank fields say nothing, and neither does the portion
 * of a food without any value.
 */
export function stated<Draft extends object>(record: Draft): Partial<Draft> {
  const { items, nutrition } = record as Partial<MealDraft>;
  const hasValues = items?.length || Object.values(nutrition ?? {}).some(hasPositiveValue);
  const unknown = hasValues ? [] : ['nutrition', 'portion', 'unit'];
  const says = ([field, value]: [string, unknown]) =>
    !unknown.includes(field) && (Array.isArray(value) ? value.length : value);
  return Object.fromEntries(Object.entries(record).filter(says)) as Partial<Draft>;
}

/** Whether the person has added this picture, here or on a phone. Other apps keep theirs elsewhere. */
const isOwnPhoto = (address = '') =>
  isUpload(address.split('/').at(-1)!) || phonePicturesIn(address).length > 0;

/** Returns the new version of a known record. What the person has changed about it stays. */
export function renewed<Own extends Food | Meal>(own: Own, record: FoodDraft | MealDraft): Own {
  const { favorite, categories, notes, visibility, imgUrl } = own;
  const { alt_units, density_g_ml } = own as Partial<Food>;
  return {
    ...own,
    ...stated(record),
    ...{ favorite, categories, notes: notes || record.notes, visibility },
    ...(isOwnPhoto(imgUrl) && { imgUrl }),
    ...(alt_units?.length && { alt_units }),
    ...(density_g_ml && { density_g_ml }),
  };
}
