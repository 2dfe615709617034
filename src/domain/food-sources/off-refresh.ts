import { parseDecimal, positiveOr, readNumber, roundTo } from '../arithmetic';
import { fieldText, type FoodForm } from '../food-form';
import type { FoodDraft, NutritionMap } from '../records';
import { altUnitGrams, unitGrams } from '../units';
import type { OffNutritionInfo } from './off-product';

/* Updates a food that is being edited with the data that Open Food Facts has for its barcode. */

export interface Refresh {
  form: FoodForm;
  /** How many values have changed. */
  changed: number;
  reason: 'updated' | 'up_to_date' | 'units_differ' | 'prepared_only' | 'no_nutrition';
}
/** The new data, and the nutrients that have a value in it. */
export interface RefreshSource extends Pick<
  FoodDraft,
  'name' | 'brand' | 'imgUrl' | 'portion' | 'unit' | 'nutrition'
> {
  present: readonly string[];
  preparedOnly?: boolean;
}

type Amount = [portion: unknown, unit: string | null | undefined];

/** Returns how many times the second amount fits into the first, or null if they can't be compared. */
export function offPortionRatio(
  [portion, unit]: Amount,
  [otherPortion, otherUnit]: Amount,
): number | null {
  const [one, other] = [parseDecimal(portion), parseDecimal(otherPortion)];
  if (!(one > 0 && other > 0)) return null;
  const [name, otherName] = [unit, otherUnit].map(
    (text) => (text ?? '').trim().toLowerCase() || 'g',
  );
  const [size, otherSize] = [unitGrams(name), unitGrams(otherName)];
  if (size && otherSize) return (one * size) / (other * otherSize);
  return name === otherName ? one / other : null;
}

export const sameNutrientValue = (text: unknown, value: number) =>
  Math.abs(parseDecimal(text) - value) <= Math.max(0.005, Math.abs(value) * 1e-9);

/** Applies the new data. Values that it lacks stay as the person has entered them. */
export function applyOffRefresh(form: FoodForm, product: RefreshSource): Refresh {
  const isNew = !(parseDecimal(form.portion) > 0);
  const next: FoodForm = {
    ...form,
    name: form.name || product.name,
    brand: form.brand || product.brand || '',
    imgUrl: form.imgUrl || product.imgUrl || '',
  };
  const { present, preparedOnly, nutrition } = product;
  if (!present.length)
    return { form: next, changed: 0, reason: preparedOnly ? 'prepared_only' : 'no_nutrition' };
  if (isNew) {
    next.portion = fieldText(positiveOr(100, product.portion));
    next.unit = product.unit || 'g';
  }
  // Of a food with a cup of its own, one cup weighs what the food says.
  const own = altUnitGrams(
    next.alt_units.map(({ abbr, grams }) => ({ abbr, grams: readNumber(grams) })),
    next.unit,
  );
  const kept: Amount = own ? [readNumber(next.portion) * own, 'g'] : [next.portion, next.unit];
  const ratio = offPortionRatio(kept, [product.portion, product.unit]);
  if (ratio === null) return { form: next, changed: 0, reason: 'units_differ' };

  const fresh = present.flatMap((id) => {
    const amount = Number(nutrition[id]);
    const value = ratio === 1 ? amount : roundTo(amount * ratio, 2);
    const isKnown = !Number.isFinite(amount) || sameNutrientValue(form.values[id], value);
    return isKnown ? [] : [[id, fieldText(value)] as const];
  });
  next.values = { ...form.values, ...Object.fromEntries(fresh) };
  if (present.includes('salt') || present.includes('sodium')) {
    const { salt = false, sodium = false } = nutrition._derived ?? {};
    next.derived = { ...form.derived, salt, sodium };
  }
  return { form: next, changed: fresh.length, reason: fresh.length ? 'updated' : 'up_to_date' };
}

/** No prepared food contains more energy than this. */
const PREPARED_KCAL_LIMIT = 900;

/** Returns whether the nutrition of a product that isn't in the catalogue yet can be used. */
export function offNutritionStatus(
  food: (Pick<FoodDraft, 'id' | 'barcode'> & { nutrition?: NutritionMap }) | null | undefined,
  info: OffNutritionInfo | null | undefined,
): 'ok' | 'prepared' | 'implausible' | 'none' {
  if (!food || typeof food.id === 'number' || !food.barcode || !info) return 'ok';
  if (Number(food.nutrition?.calories) > 0 || info.present.length) return 'ok';
  if (!info.prepared?.present.length) return 'none';
  return (info.prepared.nutrition.calories ?? 0) > PREPARED_KCAL_LIMIT ? 'implausible' : 'prepared';
}

/** Uses the values of the prepared food, and mentions it in the notes. */
export function applyPreparedValues(
  form: FoodForm,
  { prepared }: OffNutritionInfo,
  note = '',
): Refresh {
  const { portion = 100, unit = 'g', nutrition = {}, present = [] } = prepared ?? {};
  const result = applyOffRefresh(form, { name: '', portion, unit, nutrition, present });
  const isUsed = result.reason === 'updated' || result.reason === 'up_to_date';
  if (!isUsed || !note || form.notes.includes(note)) return result;
  const notes = [form.notes.trim(), note].filter(Boolean).join('\n');
  return { ...result, form: { ...result.form, notes } };
}

/** Whether this comes from a search only, so that the whole record may contain more. */
export const isPartialOffInfo = (info: OffNutritionInfo | null | undefined) =>
  !!info && !info.full && !info.present.length;
