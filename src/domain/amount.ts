import { positiveOr, readNumber, roundTo, toNumber } from './arithmetic';
import { foodLink, pickDiaryItemFields } from './entry';
import { hasPositiveValue } from './nutrients';
import { Nutrition, portionNutrition, scaleNutrition } from './nutrition';
import type { DiaryItem, FoodDraft, Meal, SplitItem } from './records';
import {
  altUnitGrams,
  areRelated,
  densityOf,
  isMeasure,
  isSameUnit,
  type MeasurableFood,
  servingRatio,
  toNutritionBasis,
  unitBasis,
} from './units';

/** An amount as it is typed. A value that isn't above 0 means the stored portion, or one serving. */
export interface TypedAmount {
  portion: string | number | null;
  unit: string;
  quantity: string | number | null;
}

/** Rounds a typed number, so that a third of a serving doesn't have endless decimals. */
const typed = (value: TypedAmount['portion']) => roundTo(readNumber(value), 4);

/**
 * Returns the text of a stored portion for a field. It is rounded, because a third of a dish has
 * endless decimals.
 */
export const portionText = (portion: number) =>
  String(roundTo(portion, 4) === portion ? portion : Number(portion.toPrecision(4)));

/**
 * If a food has no density, one millilitre counts as one gram. If it doesn't say whether its values are for
 * a weight, its unit does.
 */
export const withDensity = (
  food: (MeasurableFood & Partial<Portion>) | null | undefined,
): MeasurableFood | null =>
  food
    ? {
        ...food,
        density_g_ml: densityOf(food) ?? 1,
        nutrition_basis: food.nutrition_basis ?? unitBasis(food.unit),
      }
    : null;

type Portion = Pick<FoodDraft, 'portion' | 'unit'>;

/**
 * Returns the size of a stored portion, in its unit. Recipe servers send one serving as "100
 * serving".
 */
export function portionOf({ portion, unit }: Portion, usual = 100): number {
  const amount = positiveOr(usual, portion);
  return amount === 100 && unit === 'serving' ? 1 : amount;
}

/** Whether people count this unit in tens and hundreds. Of any other one, 100 are too many. */
export const isSmallUnit = (unit: string) => ['g', 'ml', 'mg'].includes(unit);

/**
 * Returns the text that fills the portion field when another unit is chosen. The unit of one of
 * these records brings back its portion. Returns null if the number stays.
 */
export function portionFor(unit: string, isTyped: boolean, ...records: Portion[]): string | null {
  const own = records.find((record) => (record.unit || 'g') === unit);
  return own ? portionText(portionOf(own)) : isTyped || isSmallUnit(unit) ? null : '1';
}

/** Whether an amount in this unit has a known weight. Otherwise it is a number of pieces. */
export const hasKnownWeight = (unit: string, food?: MeasurableFood | null) =>
  areRelated('g', unit, withDensity(food));

/** Returns the weight of a food's stored portion in grams, or null if the food is counted. */
export function portionGrams(food: Portion & MeasurableFood): number | null {
  const own = altUnitGrams(food.alt_units, food.unit);
  if (own) return portionOf(food) * own;
  const measured = withDensity(food)!;
  const amount = toNutritionBasis(portionOf(food), food.unit || 'g', measured);
  return amount && amount * (measured.nutrition_basis === 'ml' ? measured.density_g_ml! : 1);
}

/** What is measured. If a food can't be found any more, its entry is all that is known of it. */
type Whole = Portion &
  MeasurableFood &
  Pick<Partial<FoodDraft>, 'nutrition'> & { isLost?: boolean };

/**
 * Whether one amount can be converted to the other. Without its food, nobody knows what a cup or a
 * spoon weighs.
 */
const converts = (food: Whole, one: string, other: string) => {
  const isUnknown = (measure: string, weight: string) =>
    food.isLost && isMeasure(measure) && unitBasis(weight) === 'g';
  return (
    !isUnknown(one, other) && !isUnknown(other, one) && areRelated(one, other, withDensity(food))
  );
};

/**
 * Converts an amount of a food into portions. An amount that can't be converted counts as portions:
 * two pieces of apple are two portions of apple. Returns null for a weight of a food that is stored
 * by the piece, because nothing says what a piece weighs.
 */
export function portionsIn(food: Whole, portion: number, unit: string): number | null {
  const own = food.unit || 'g';
  const called = isSameUnit(own, unit) ? own : unit;
  if (converts(food, own, called))
    return servingRatio(portionOf(food), own, portion, called, withDensity(food));
  return converts(food, 'g', unit) ? null : portion;
}

/** Rounds grams to one decimal, but never to 0, which would mean that nothing was eaten. */
const sizeOf = (grams: number) => Math.max(0.1, roundTo(grams, 1));

const resizeIngredient = (ingredient: SplitItem, factor: number): SplitItem => ({
  ...ingredient,
  portion: sizeOf(positiveOr(100, ingredient.portion) * factor),
  nutrition: scaleNutrition(portionNutrition(ingredient), factor),
});

/** The food or recipe behind an entry. If there is none, the entry itself is used. */
type FoodOfItem = Partial<Whole> | null;
const foodOf = (item: Portion, food: FoodOfItem = null): Whole => ({
  portion: item.portion,
  unit: item.unit,
  ...food,
  isLost: !food,
});

/**
 * Returns the portion that an amount in this unit counts as because it can't be converted, and of
 * what the weight isn't known. Returns null if the amount can be converted.
 */
export function countedAs(item: Portion, unit: string, food?: FoodOfItem) {
  const whole = foodOf(item, food);
  const own = whole.unit || 'g';
  const portion = { portion: portionOf(whole), unit: own };
  if (portionsIn(whole, 1, unit) === null) return { unknown: portion, portion };
  const isKnown =
    isSameUnit(own, unit) || isSameUnit('serving', unit) || converts(whole, own, unit);
  return isKnown ? null : { unknown: { portion: 1, unit }, portion };
}

/**
 * Returns how many portions of its food an entry is by its own nutrition, which also knows what a slice or
 * a spoon weighed when it was logged. Returns null if the food has got other values since.
 */
function portionsLogged(item: SplitItem, { nutrition }: Whole): number | null {
  const logged = portionNutrition(item);
  const parts = Object.entries(nutrition ?? {})
    .filter(([id, value]) => hasPositiveValue(value) && hasPositiveValue(logged[id]))
    .map(([id, value]) => toNumber(logged[id]) / toNumber(value));
  const [least, most] = [Math.min(...parts), Math.max(...parts)];
  return parts.length && most < least * 1.01 ? most : null;
}

/** Whether the first unit is the same part of the other for each food, whatever a spoon weighs. */
const isFixedPart = (one: string, other: string) =>
  one === other ||
  (!!unitBasis(one) && unitBasis(one) === unitBasis(other) && ![one, other].some(isMeasure));

/** Returns the factor that turns the nutrition of an entry into that of another amount. */
function ratioOf(item: SplitItem, food: Whole, to: [number, string]) {
  const from: typeof to = [portionOf(item), item.unit || 'g'];
  const [before, after] = [from, to].map((amount) => portionsIn(food, ...amount));
  const logged = isFixedPart(from[1], to[1]) ? null : portionsLogged(item, food);
  // Two weights can't be compared if the first one was only counted as a portion.
  if (!logged && before !== null && after !== null && converts(food, from[1], to[1]))
    return servingRatio(...from, ...to, withDensity(food));
  return (after ?? 1) / (logged ?? before ?? 1);
}

/** Returns the changes for an entry that gets another amount. The preview and the save both use it. */
export function resizeItem(item: SplitItem, amount: TypedAmount, food?: FoodOfItem) {
  const stored = portionOf(item);
  const shown = Number(portionText(stored));
  // An emptied field means the stored portion, but never 100 cups because the food is kept as 100 g.
  const usual = Number(portionFor(amount.unit, false, item) ?? shown);
  const portion = positiveOr(usual, typed(amount.portion));
  // If nobody has changed the portion, it keeps the decimals that the field has rounded away.
  const wanted = portion === shown ? stored : portion;
  const quantity = positiveOr(1, typed(amount.quantity));
  const whole = foodOf(item, food);
  const ratio = ratioOf(item, whole, [wanted, amount.unit]);
  const changes: Partial<SplitItem> = {
    portion,
    unit: amount.unit,
    quantity,
    nutrition: scaleNutrition(portionNutrition(item), ratio),
  };
  if (item._splitItems?.length) {
    const factor = (ratio * quantity) / positiveOr(1, item.quantity);
    changes._splitItems = item._splitItems.map((one) => resizeIngredient(one, factor));
  }
  return changes;
}

/** The fields of a recipe that are needed to split an entry of it. */
type Recipe = Pick<Meal, 'items'> & Partial<Pick<Meal, 'portion' | 'unit' | 'servings'>>;

/** Returns which part of the whole recipe an entry is. */
function shareOf(item: DiaryItem, recipe: Recipe): number {
  const logged = positiveOr(100, item.portion) * positiveOr(1, item.quantity);
  const sameUnit = (item.unit || 'g').toLowerCase() === (recipe.unit || 'g').toLowerCase();
  const yields = positiveOr(0, recipe.portion) * positiveOr(1, recipe.servings);
  if (sameUnit && yields) return logged / yields;

  const eaten = Nutrition.calculate(item).calories ?? 0;
  const whole = Nutrition.sum(recipe.items.map(Nutrition.calculate)).calories ?? 0;
  if (eaten > 0 && whole > 0) return eaten / whole;

  const amounts = recipe.items.map(
    (one) => positiveOr(0, one.portion) * positiveOr(1, one.quantity),
  );
  return logged / (amounts.reduce((total, amount) => total + amount, 0) || yields || 100);
}

/**
 * Returns the ingredients of a logged recipe as entries of their own. Together they have the
 * recipe's energy.
 */
export function splitRecipe(
  item: DiaryItem,
  recipe: Recipe,
  at: string,
  device?: string,
): SplitItem[] {
  const share = shareOf(item, recipe);
  return recipe.items.map((ingredient) => {
    const amount = positiveOr(100, ingredient.portion) * positiveOr(1, ingredient.quantity);
    return pickDiaryItemFields<SplitItem>({
      ...ingredient,
      ...foodLink(ingredient, device),
      addedAt: at,
      portion: sizeOf(amount * share),
      quantity: 1,
      nutrition: scaleNutrition(Nutrition.calculate(ingredient), share),
    });
  });
}
