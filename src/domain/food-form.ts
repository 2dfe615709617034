import { portionOf } from './amount';
import { parseDecimal, positiveOr, readNumber, roundTo } from './arithmetic';
import { Nutrition, portionNutrition } from './nutrition';
import type { Food, FoodDraft, NutritionMap } from './records';

/** A food while it is edited. Its numbers are typed texts. */
export interface FoodForm {
  name: string;
  brand: string;
  barcode: string;
  notes: string;
  imgUrl: string;
  favorite: boolean;
  categories: string[];
  portion: string;
  unit: string;
  /** The values of one portion, by nutrient. Energy is in kcal. */
  values: Record<string, string>;
  /** Which of them were computed from another one. */
  derived: Record<string, boolean>;
  nutrition_basis: 'g' | 'ml' | null;
  alt_units: { abbr: string; grams: string }[];
  density_g_ml: string;
}

/** Returns the text of a number for a field, with as many decimals as people type. */
export const fieldText = (value: unknown) => {
  const number = parseDecimal(value);
  return Number.isFinite(number) ? String(roundTo(number, 4)) : '';
};

/** Converts energy that is stored in kcal into the text in kJ. */
export function kjText(kcal: string): string {
  const number = readNumber(kcal);
  return number > 0 ? String(Math.round(Nutrition.kcalToKj(number))) : '';
}
export function kcalText(kj: string): string {
  const number = readNumber(kj);
  return Number.isFinite(number) ? String(Nutrition.kjToKcal(number)) : '';
}

const mapValues = <Value, Result>(
  values: Record<string, Value>,
  change: (value: Value, id: string) => Result,
) => Object.fromEntries(Object.entries(values).map(([id, value]) => [id, change(value, id)]));

export function formOf(food: Partial<FoodDraft>): FoodForm {
  const { _derived = {}, ...nutrition } = portionNutrition(food);
  return {
    name: food.name ?? '',
    brand: food.brand ?? '',
    barcode: food.barcode ?? '',
    notes: food.notes ?? '',
    imgUrl: food.imgUrl ?? '',
    favorite: !!food.favorite,
    categories: food.categories ?? [],
    portion: fieldText(portionOf(food)),
    unit: food.unit || 'g',
    values: mapValues(nutrition, fieldText),
    derived: _derived,
    nutrition_basis: food.nutrition_basis ?? null,
    alt_units: (food.alt_units ?? []).map(({ abbr, grams }) => ({ abbr, grams: String(grams) })),
    density_g_ml: fieldText(food.density_g_ml),
  };
}

/**
 * Returns the typed portion. If nobody has changed it, the stored one stays, because the field
 * shows fewer decimals.
 */
function portionTyped({ portion, unit }: FoodForm, food: Partial<FoodDraft>): number {
  const isSame = unit === food.unit && portion === fieldText(portionOf(food));
  return isSame ? positiveOr(100, food.portion) : positiveOr(100, readNumber(portion));
}

/** Turns a form into a food. Fields that the form doesn't have come from the original food. */
export function foodOf(form: FoodForm, food: Partial<FoodDraft> = {}): FoodDraft {
  const amounts = Object.entries(form.values)
    .map(([id, text]) => [id, readNumber(text)] as const)
    .filter(([, amount]) => Number.isFinite(amount));
  const nutrition: NutritionMap = Object.fromEntries(amounts);
  const derived = Object.entries(form.derived).filter(([, is]) => is);
  if (derived.length) nutrition._derived = Object.fromEntries(derived);
  const density = readNumber(form.density_g_ml);
  return {
    ...food,
    name: form.name.trim(),
    brand: form.brand.trim(),
    barcode: form.barcode.trim(),
    notes: form.notes,
    imgUrl: form.imgUrl,
    favorite: form.favorite ? 1 : 0,
    categories: form.categories,
    portion: portionTyped(form, food),
    unit: form.unit || 'g',
    nutrition,
    nutrition_basis: form.nutrition_basis,
    alt_units: form.alt_units
      .map(({ abbr, grams }) => ({ abbr: abbr.trim(), grams: readNumber(grams) }))
      .filter(({ abbr, grams }) => abbr && grams > 0),
    density_g_ml: Number.isFinite(density) ? density : null,
  };
}

/** Whether a food can have this density in g/ml. Popcorn has 0.04 and salt 2.2. */
export function isDensity(text: string): boolean {
  const density = readNumber(text);
  return !density || (density > 0.01 && density <= 3);
}

/** Converts the values of one portion to another one. Values that are not above 0 are left out. */
export const scaleValues = (values: FoodForm['values'], from: number, to: number) =>
  Object.fromEntries(
    Object.entries(values)
      .map(([id, text]) => [id, readNumber(text) * (to / from)] as const)
      .filter(([, amount]) => amount > 0)
      .map(([id, amount]) => [id, fieldText(amount)]),
  );

/** Changes the value of one nutrient. Sodium also changes salt, and salt sodium. */
export function typeNutrient(
  { values, derived }: Pick<FoodForm, 'values' | 'derived'>,
  id: string,
  text: string,
) {
  const { _derived, ...made } = Nutrition.deriveSodiumSalt<NutritionMap>({
    [id]: readNumber(text),
  });
  return {
    values: { ...values, ...mapValues(made, fieldText), [id]: text },
    derived: { ...derived, ..._derived, [id]: false },
  };
}

const code = (barcode: unknown) =>
  String(barcode ?? '')
    .trim()
    .replace(/^0+/, '');

type Coded = Pick<FoodDraft, 'barcode' | 'id'>;
/** Finds another food with the same barcode. */
export function findSameBarcode<One extends Coded>(
  foods: readonly One[],
  { barcode, id }: Coded,
): One | undefined {
  const wanted = code(barcode);
  return wanted ? foods.find((food) => food.id !== id && code(food.barcode) === wanted) : undefined;
}

/**
 * Whether the server has stored the food that was sent. If it knows the barcode, it returns the
 * existing food instead.
 */
export const isAsSent = (food: Food, sent: FoodDraft) =>
  food.name.trim() === sent.name &&
  Object.entries(sent.nutrition).every(
    ([id, amount]) => id === '_derived' || food.nutrition[id] === amount,
  );
