import { portionOf, withDensity } from '../amount';
import { amountSaid } from '../amount-said';
import { positiveOr, roundTo } from '../arithmetic';
import type { FoodDraft } from '../records';
import { servingRatio } from '../units';
import type { ParsedItem } from './answer';

/** As exact as a kitchen scale, and a trace of something is still something. */
const rounded = (amount: number) =>
  roundTo(amount, Math.max(1, 2 - Math.floor(Math.log10(amount))));

/**
 * How much somebody had of a food, in the food's own unit. A weight of what is kept by the piece says
 * nothing: then null, and the person has to tell.
 */
export function initialQuantity(
  food: FoodDraft,
  { quantity, unit, name }: Pick<ParsedItem, 'quantity' | 'unit'> & Partial<ParsedItem>,
): number | null {
  const kept = portionOf(food);
  const said = amountSaid(food, unit ? { portion: quantity, unit, name } : { quantity, name });
  if (!said) return null;
  const times = servingRatio(kept, food.unit || 'g', said.portion, said.unit, withDensity(food));
  return rounded(kept * times * positiveOr(1, said.quantity));
}
