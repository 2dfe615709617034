import { portionOf, withDensity } from '../amount';
import { amountSaid } from '../amount-said';
import { positiveOr, roundTo } from '../arithmetic';
import type { FoodDraft } from '../records';
import { servingRatio } from '../units';
import type { ParsedItem } from './answer';

/** Rounds an amount like a kitchen scale does. A tiny amount never becomes 0. */
const rounded = (amount: number) =>
  roundTo(amount, Math.max(1, 2 - Math.floor(Math.log10(amount))));

/**
 * Converts the amount that somebody said to the food's own unit. Returns null for a weight of a
 * food that is stored by the piece, so that the person has to enter it.
 */
export function initialQuantity(
  food: FoodDraft,
  { quantity, unit, name }: Pick<ParsedItem, 'quantity' | 'unit'> & Partial<ParsedItem>,
): number | null {
  const usual = portionOf(food);
  const said = amountSaid(food, unit ? { portion: quantity, unit, name } : { quantity, name });
  if (!said) return null;
  const times = servingRatio(usual, food.unit || 'g', said.portion, said.unit, withDensity(food));
  return rounded(usual * times * positiveOr(1, said.quantity));
}
