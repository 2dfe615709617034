import { portionOf, portionsIn, resizeItem, withDensity } from './amount';
import { positiveOr } from './arithmetic';
import { drinkSize } from './drink-sizes';
import { lookupOffUnit } from './food-sources/off-units';
import type { FoodDraft } from './records';
import { unitOfWord } from './unit-words';
import {
  areRelated,
  isMeasure,
  isSameUnit,
  parseAltUnits,
  UNIT_GROUPS,
  unitBasis,
  unitGrams,
} from './units';
import { isSameWord } from './word-endings';

/** The amount in a sentence such as "two slices of bread". Each part may be missing. */
export interface AmountSaid {
  portion?: number | null;
  unit?: string | null;
  quantity?: number | null;
  /** The name that was said for the food. */
  name?: string;
}

const KNOWN = UNIT_GROUPS.flatMap(({ units }) => units);

/** Finds a unit of the app by any name for it. */
export const knownUnit = (called: string): string | undefined =>
  unitOfWord(called) ??
  KNOWN.find(({ abbr, full }) => [abbr, full].some((name) => isSameWord(name, called, 'en')))?.abbr;

/** Finds a unit of the food by a name for it. */
function ownUnit(food: FoodDraft, called: string): string | undefined {
  const alt = parseAltUnits(food.alt_units) ?? [];
  const own = [food.unit ?? '', ...alt.map(({ abbr }) => abbr)].filter(Boolean);
  return (
    own.find((unit) => unit.toLowerCase() === called.toLowerCase()) ??
    own.find((unit) => isSameUnit(unit, called) || isSameWord(unit, called))
  );
}

/** Returns what a food is counted in if that is only one thing: "two yogurts" are two tubs. */
function countedIn({ alt_units }: FoodDraft): string | undefined {
  const counted = (parseAltUnits(alt_units) ?? []).filter(
    ({ abbr }) => !isMeasure(abbr) && !isSameUnit(abbr, 'serving'),
  );
  return counted.length === 1 ? counted[0]!.abbr : undefined;
}

/** The millilitres that a portion may have if it is a glass, a can or a bottle. */
const USUAL_SIZES: Record<string, [least: number, most: number]> = {
  glass: [1, 300],
  can: [330, 500],
  bottle: [330, 1000],
};

/** Returns the portion of a drink in ml if it may be this vessel. The 100 ml of a label are none. */
function ownSize(food: FoodDraft, vessel: string): number {
  const portion = food.unit === 'ml' ? portionOf(food) : 0;
  const [least, most] = USUAL_SIZES[vessel] ?? [0, 0];
  return portion === 100 || portion < least || portion > most ? 0 : portion;
}

/**
 * Returns the unit in which a spoken amount is stored, and the factor for it: "slices" are slices,
 * and a "cl" is 10 ml. An unknown unit is stored as it was said.
 */
function unitCalled(said: string, food: FoodDraft): [unit: string, times: number] {
  const own = ownUnit(food, said);
  if (own) return [own, 1];
  const known = knownUnit(said) ?? said;
  if (unitBasis(known)) return [known, 1];
  const { standard = '', factor = 1 } = lookupOffUnit(said) ?? {};
  if (unitBasis(standard)) return [standard, factor];
  const isDrink = (food.nutrition_basis ?? unitBasis(food.unit)) === 'ml';
  const size = isDrink && (ownSize(food, known) || drinkSize(known));
  return size ? ['ml', size] : [known, 1];
}

function unitSaid(
  food: FoodDraft,
  { portion, unit, quantity, name }: AmountSaid,
): [string, number] {
  const said = unit?.trim() ?? '';
  const isPiece = unitOfWord(said) === 'piece';
  if (said && !isPiece) return unitCalled(said, food);
  if (!said && portion) return ['g', 1];
  const piece = said || quantity ? ownUnit(food, 'piece') : undefined;
  // In "two biscuits" the food's name may itself be a unit.
  const words = piece ? [] : (name ?? '').split(/\s+/).filter(Boolean);
  const counted =
    piece ??
    words.map((word) => ownUnit(food, word)).find(Boolean) ??
    (quantity && !said ? countedIn(food) : undefined);
  // "Ten almonds" aren't ten times 100 g, nor is "an almond" 100 g.
  return [counted ?? (said || quantity ? 'piece' : ''), 1];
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
  // Of a food with values for 100 g, nobody knows what a slice weighs.
  const isUnknown = usual === 100 && unitBasis(own) && unit !== 'serving';
  const portions = isUnknown ? null : portionsIn(food, portion, unit);
  return portions === null ? null : resized(usual, own, portions * quantity);
}
