import { portionOf } from './amount';
import { positiveOr } from './arithmetic';
import type { Ingredient } from './records';
import { altUnitGrams, unitGrams } from './units';

/** Rough weights of kitchen measures and of pieces, for ingredients without a weight. */
const GRAMS: Record<string, number> = {
  ml: 1,
  oz: 28.35,
  cup: 240,
  tbsp: 15,
  tsp: 5,
  piece: 100,
  serving: 100,
};
/**
 * Returns the weight of a standard unit. Units are written in lower case; anything else is the
 * person's own word.
 */
const known = (unit: string) => (unit === unit.toLowerCase() ? unitGrams(unit) : null);

function gramsOf(item: Ingredient): number {
  const { quantity, unit, alt_units } = item;
  const one = unit ? (altUnitGrams(alt_units, unit) ?? GRAMS[unit] ?? known(unit) ?? 1) : 1;
  return portionOf(item, 0) * positiveOr(1, quantity) * one;
}

/** Returns the weight of a meal in whole grams. */
export const mealWeight = (items: readonly Ingredient[]): number =>
  Math.round(items.reduce((total, item) => total + gramsOf(item), 0));
