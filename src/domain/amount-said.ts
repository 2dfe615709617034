import { portionOf, portionsIn, resizeItem, withDensity } from './amount';
import { positiveOr } from './arithmetic';
import { drinkSize } from './drink-sizes';
import { lookupOffUnit } from './food-sources/off-units';
import type { FoodDraft } from './records';
import { areRelated, parseAltUnits, UNIT_GROUPS, unitBasis, unitGrams } from './units';

/** The amount in a sentence such as "two slices of bread". Each part may be missing. */
export interface AmountSaid {
  portion?: number | null;
  unit?: string | null;
  quantity?: number | null;
  /** The name that was said for the food. */
  name?: string;
}

const KNOWN = UNIT_GROUPS.flatMap(({ units }) => units);

/** A word with and without the ending of a plural. */
const formsOf = (word: string) => [word, word.replace(/s$/, ''), word.replace(/es$/, '')];
function isSame(one: string, other: string): boolean {
  const forms = formsOf(one.toLowerCase());
  return !!one && formsOf(other.toLowerCase()).some((form) => forms.includes(form));
}

/** Finds a usual unit by its short or long name, also in the plural. */
export const knownUnit = (called: string): string | undefined =>
  KNOWN.find(({ abbr, full }) => isSame(abbr, called) || isSame(full, called))?.abbr;

/** Finds a unit of the food by a name for it. */
const ownUnit = (food: FoodDraft, called: string) =>
  [food.unit ?? '', ...(parseAltUnits(food.alt_units) ?? []).map(({ abbr }) => abbr)].find((unit) =>
    isSame(unit, called),
  );

/**
 * Returns the unit in which a spoken amount is stored, and the factor for it: "slices" are slices,
 * and a "cl" is 10 ml. An unknown unit is stored as it was said.
 */
function unitCalled(said: string, food: FoodDraft): [unit: string, times: number] {
  const unit = ownUnit(food, said) ?? knownUnit(said);
  if (unit) return [unit, 1];
  const { standard = '', factor = 1 } = lookupOffUnit(said) ?? {};
  if (unitBasis(standard)) return [standard, factor];
  const isDrink = (food.nutrition_basis ?? unitBasis(food.unit)) === 'ml';
  const size = isDrink && drinkSize(said.toLowerCase());
  return size ? ['ml', size] : [said, 1];
}

function unitSaid(food: FoodDraft, { portion, unit, name }: AmountSaid): [string, number] {
  const said = unit?.trim() ?? '';
  // In "two biscuits" the food's name may itself be a unit.
  const isCounted = said ? isSame(said, 'piece') && !ownUnit(food, said) : !portion;
  const words = isCounted ? (name ?? '').split(/\s+/) : [];
  const counted = words.map((word) => ownUnit(food, word)).find(Boolean);
  if (counted) return [counted, 1];
  return said ? unitCalled(said, food) : [portion ? 'g' : '', 1];
}

/**
 * Returns a food in the amount that was said, with its nutrition. Returns null if it isn't known
 * how much that is. A number without a unit means grams.
 */
export function amountSaid(food: FoodDraft, said: AmountSaid) {
  const own = food.unit || 'g';
  const usual = portionOf(food);
  const quantity = positiveOr(1, said.quantity);
  const resized = (portion: number, unit: string, times: number) =>
    resizeItem(food, { portion, unit, quantity: times }, food);

  const [unit, times] = unitSaid(food, said);
  // "A slice" is an amount, but "grams" without a number means the usual portion.
  const isUsual = !unit || (!said.portion && quantity <= 1 && (unitGrams(unit) ?? 2) * times <= 1);
  if (isUsual) return resized(usual, own, quantity);
  const portion = positiveOr(1, said.portion) * times;
  if (areRelated(own, unit, withDensity(food))) return resized(portion, unit, quantity);
  const portions = portionsIn(food, portion, unit);
  return portions === null ? null : resized(usual, own, portions * quantity);
}
