import { resizeItem, withDensity } from './amount';
import { positiveOr } from './arithmetic';
import type { FoodDraft } from './records';
import { areRelated, parseAltUnits, UNIT_GROUPS, unitBasis, unitGrams } from './units';

/** The amount in a sentence such as "two slices of bread". Each part may be missing. */
export interface AmountSaid {
  portion?: number | null;
  unit?: string | null;
  quantity?: number | null;
}

const SPELLINGS: Record<string, string> = { litre: 'l', millilitre: 'ml', gramme: 'g', kilo: 'kg' };
const KNOWN = UNIT_GROUPS.flatMap(({ units }) => units);

/** The unit as it is kept: "Slices" is a slice, "grams" are g. An unknown unit is kept as it was said. */
function unitCalled(said: string, food: Pick<FoodDraft, 'unit' | 'alt_units'>): string {
  const name = said.trim().toLowerCase();
  const names = [name, name.replace(/s$/, ''), name.replace(/es$/, '')];
  const own = [food.unit ?? '', ...(parseAltUnits(food.alt_units) ?? []).map(({ abbr }) => abbr)];
  const isCalled = (unit: string) => names.includes(unit.toLowerCase());
  return (
    own.find(isCalled) ??
    KNOWN.find(({ abbr, full }) => isCalled(abbr) || isCalled(full))?.abbr ??
    Object.entries(SPELLINGS).find(([spelling]) => isCalled(spelling))?.[1] ??
    said.trim()
  );
}

/**
 * A food in the amount that was said, with the nutrition of it. A portion without a unit is grams. What
 * can't be converted counts servings: two pieces of apple are two apples. Only a weight or a volume of
 * what is kept by the piece says nothing, and null is the answer.
 */
export function amountSaid(food: FoodDraft, said: AmountSaid) {
  const own = food.unit || 'g';
  const kept = positiveOr(100, food.portion);
  const quantity = positiveOr(1, said.quantity);
  const resized = (portion: number, unit: string, times: number) =>
    resizeItem(food, { portion, unit, quantity: times }, food);

  const unit = said.unit?.trim() ? unitCalled(said.unit, food) : said.portion ? 'g' : '';
  // "A slice" is an amount; who says "grams" and no number means the usual.
  const isUsual = !unit || (!said.portion && quantity <= 1 && (unitGrams(unit) ?? 2) <= 1);
  if (isUsual) return resized(kept, own, quantity);
  const portion = positiveOr(1, said.portion);
  if (areRelated(own, unit, withDensity(food))) return resized(portion, unit, quantity);
  return unitBasis(unit) ? null : resized(kept, own, portion * quantity);
}
