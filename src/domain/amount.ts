import { positiveOr, readNumber, roundTo } from './arithmetic';
import { foodLink, pickDiaryItemFields } from './entry';
import { Nutrition, portionNutrition, scaleNutrition } from './nutrition';
import type { DiaryItem, Meal, SplitItem } from './records';
import { servingRatio, type Measured } from './units';

/** An amount as it is typed. What isn't above 0 stands for the portion that is stored, or one serving. */
export interface TypedAmount {
  portion: string | number | null;
  unit: string;
  quantity: string | number | null;
}

/** Rounds what was typed, so that a third of a serving gets a finite number of decimals. */
const typed = (value: TypedAmount['portion']) => roundTo(readNumber(value), 4);

/** A stored portion as a field shows it: rounded, since a third of a dish has endless decimals. */
export const portionText = (portion: number) =>
  String(roundTo(portion, 4) === portion ? portion : Number(portion.toPrecision(4)));

/** Where a food has no density, a millilitre of it counts as a gram. */
export const withDensity = (food: Measured | null | undefined): Measured | null =>
  food ? { ...food, density_g_ml: positiveOr(1, food.density_g_ml) } : null;

/** Grams are kept with one decimal, and a trace as 0.1: 0 would mean that nothing was eaten. */
const sizeOf = (grams: number) => Math.max(0.1, roundTo(grams, 1));

const resizeIngredient = (ingredient: SplitItem, factor: number): SplitItem => ({
  ...ingredient,
  portion: sizeOf(positiveOr(100, ingredient.portion) * factor),
  nutrition: scaleNutrition(portionNutrition(ingredient), factor),
});

/**
 * What changes in an entry that gets another amount, for its preview and for its save. `food` is the
 * catalogue's record of it, whose units and density count.
 */
export function resizeItem(item: SplitItem, amount: TypedAmount, food?: Measured | null) {
  const stored = positiveOr(100, item.portion);
  const shown = Number(portionText(stored));
  const portion = positiveOr(shown, typed(amount.portion));
  // A portion that nobody changed keeps all decimals that the field had rounded away.
  const wanted = portion === shown ? stored : portion;
  const quantity = positiveOr(1, typed(amount.quantity));
  const ratio = servingRatio(stored, item.unit || 'g', wanted, amount.unit, withDensity(food));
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

/** How much of the whole recipe an entry is. */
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

/** The ingredients of a logged recipe as entries of their own, with the energy that it had. */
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
