import { positiveOr } from './arithmetic';
import type { Ingredient } from './records';

/** Kitchen measures in round numbers; what else there is counts as grams. */
const GRAMS: Record<string, number> = { oz: 28.35, lb: 453.59, cup: 240, tbsp: 15, tsp: 5 };

/** In whole grams. */
export const mealWeight = (items: readonly Ingredient[]): number =>
  Math.round(
    items
      .map(
        ({ portion, quantity, unit }) =>
          positiveOr(100, portion) * positiveOr(1, quantity) * (GRAMS[unit ?? ''] ?? 1),
      )
      .reduce((total, grams) => total + grams, 0),
  );
