import { parseExpression, roundTo, toNumber } from './arithmetic';
import { hasPositiveValue, NUTRIMENTS } from './nutrients';
import type { NutrientDef, NutritionMap } from './records';
import { wholePercents } from './whole-percents';

/** Anything with nutrition: an entry, an ingredient, a food. */
export interface Nourishing {
  nutrition?: NutritionMap | null;
  quantity?: number | string | null;
  _splitItems?: readonly Nourishing[];
}

const SODIUM_MG_PER_SALT_G = 400;
const KJ_PER_KCAL = 4.184;

/** Returns the keys of all values except `_derived`, which isn't a nutrient. */
const nutrientsOf = (nutrition: NutritionMap) =>
  Object.keys(nutrition).filter((id) => id !== '_derived');

const multiply = (nutrition: NutritionMap, factor: number): NutritionMap =>
  Object.fromEntries(nutrientsOf(nutrition).map((id) => [id, toNumber(nutrition[id]) * factor]));

/** Returns the nutrition for another amount. */
export function scaleNutrition(nutrition: NutritionMap, factor: number): NutritionMap {
  const scaled = multiply(nutrition, factor);
  if (nutrition._derived) scaled._derived = nutrition._derived;
  return scaled;
}

/**
 * Computes salt from sodium, or sodium from salt, if one of them is missing. Changes the given
 * object.
 */
function deriveSodiumSalt<Values>(nutrition: Values): Values {
  if (typeof nutrition !== 'object' || !nutrition) return nutrition;
  const map = nutrition as NutritionMap;
  const sodium = hasPositiveValue(map.sodium);
  if (sodium === hasPositiveValue(map.salt)) return nutrition;
  if (sodium) map.salt = roundTo(toNumber(map.sodium) / SODIUM_MG_PER_SALT_G, 3);
  else map.sodium = roundTo(toNumber(map.salt) * SODIUM_MG_PER_SALT_G, 1);
  map._derived = { ...map._derived, salt: sodium, sodium: !sodium };
  return nutrition;
}

/** Returns the nutrition of one portion. Entries of early versions have the values directly on them. */
export function portionNutrition(item: Nourishing): NutritionMap {
  if (item.nutrition && Object.keys(item.nutrition).length) return item.nutrition;
  const flat = item as Record<string, unknown>;
  const result: NutritionMap = {};
  for (const { id } of NUTRIMENTS)
    if (flat[id] != null && flat[id] !== '') result[id] = toNumber(flat[id]);
  if (flat.calories_kcal) result.calories ??= toNumber(flat.calories_kcal);
  return result;
}

/** Returns the nutrition of a whole item. For a split recipe it is the sum of the ingredients. */
function calculate(item: Nourishing | null | undefined): NutritionMap {
  if (!item) return {};
  if (item._splitItems?.length) return sum(item._splitItems.map(calculate));
  const total = deriveSodiumSalt(multiply(portionNutrition(item), toNumber(item.quantity) || 1));
  delete total._derived;
  return total;
}

function sum(maps: readonly (NutritionMap | null | undefined)[]): NutritionMap {
  const total: Record<string, number> = {};
  for (const map of maps)
    for (const id of nutrientsOf(map ?? {})) total[id] = (total[id] ?? 0) + toNumber(map![id]);
  return total;
}

/**
 * Returns the share of the energy that comes from each macro, in whole percentages that add up to
 * 100.
 */
function macroPercents(total: NutritionMap | null | undefined) {
  const energy = (id: string, kcal: number) => toNumber(total?.[id]) * kcal;
  const [fat, carbs, protein] = wholePercents([
    energy('fat', 9),
    energy('carbohydrates', 4),
    energy('proteins', 4),
  ]);
  return { fat: fat!, carbs: carbs!, protein: protein! };
}

const kcalToKj = (kcal: number | string) => toNumber(kcal) * KJ_PER_KCAL;
const kjToKcal = (kj: number | string) => toNumber(kj) / KJ_PER_KCAL;

/** Returns energy as a whole number in the person's unit. */
function displayEnergy(kcal: number | string | undefined, unit: string) {
  return unit === 'kJ'
    ? { value: Math.round(kcalToKj(kcal ?? 0)), unit: 'kJ' as const }
    : { value: Math.round(toNumber(kcal)), unit: 'kcal' as const };
}

/**
 * Rounds energy to a whole number in the person's unit, and returns it in kcal. So the sum of a meal
 * is that of its rows.
 */
const roundEnergy = (kcal: number | undefined, unit: string) => {
  const { value } = displayEnergy(kcal, unit);
  return unit === 'kJ' ? kjToKcal(value) : value;
};

const ACTIVITY: Record<string, number> = {
  sedentary: 1.2,
  light: 1.375,
  moderate: 1.55,
  active: 1.725,
  very_active: 1.9,
};

/** Returns the energy that a body uses in a day, in whole kcal, by the formula of Mifflin and St Jeor. */
function calculateTDEE(person: {
  gender?: unknown;
  age?: unknown;
  height_cm?: unknown;
  weight_kg?: unknown;
  activity?: unknown;
}): number {
  const height = toNumber(person.height_cm) || 170;
  const weight = toNumber(person.weight_kg) || 70;
  const age = Math.trunc(toNumber(person.age)) || 30;
  const resting =
    6.25 * height + 9.99 * weight - 4.92 * age + (/^male$/i.test(String(person.gender)) ? 5 : -161);
  return Math.round(resting * (ACTIVITY[String(person.activity)] ?? 1.2));
}

const getAll = (custom: readonly NutrientDef[]) => [...NUTRIMENTS, ...custom];
const getVisible = (custom: readonly NutrientDef[], hidden: readonly string[]) =>
  getAll(custom).filter(({ id }) => !hidden.includes(id));
const getById = (id: string, custom: readonly NutrientDef[]) =>
  getAll(custom).find((one) => one.id === id) ?? null;

/** Formats a number with one decimal below 10 and none above, unless `decimals` is given. */
function format(value: unknown, decimals?: number): string {
  const number = toNumber(value);
  return number.toFixed(decimals ?? (number < 10 ? 1 : 0));
}

/**
 * All calculations with nutrition. `custom` is the setting `customNutriments`, which contains the
 * person's own nutrients.
 */
export const Nutrition = {
  deriveSodiumSalt,
  SODIUM_MG_PER_SALT_G,
  calculate,
  sum,
  macroPercents,
  kcalToKj,
  kjToKcal,
  displayEnergy,
  roundEnergy,
  calculateTDEE,
  getAll,
  getVisible,
  getById,
  format,
  parseExpression,
};
