import { positiveOr, readNumber } from './arithmetic';
import { numberText } from './food-form';
import { mealWeight } from './meal-weight';
import { hasPositiveValue } from './nutrients';
import { Nutrition, scaleNutrition } from './nutrition';
import type { Ingredient, MealDraft, NutritionMap, Source } from './records';

/** What the source of a recipe says that so many servings of it hold. */
export interface Stated {
  nutrition: NutritionMap;
  servings: number;
}

/** A meal or a recipe as it is typed: its numbers are text still. */
export interface MealForm {
  name: string;
  notes: string;
  imgUrl: string;
  favorite: boolean;
  categories: string[];
  items: Ingredient[];
  isRecipe: boolean;
  /** Of the whole dish; an empty one is that of the ingredients. */
  weight: string;
  unit: string;
  servings: string;
  /**
   * The nutrition that the recipe's source states. It is used instead of the ingredients' sum until one of
   * them changes.
   */
  stated: Stated | null;
  source: Source;
}

/** A whole number; null where none is typed. */
export function servingsOf(text: string): number | null {
  const number = parseInt(text.trim(), 10);
  return Number.isNaN(number) ? null : Math.max(1, number);
}

export const stated = (nutrition: NutritionMap = {}, servings = 1): Stated | null =>
  Object.values(nutrition).some(hasPositiveValue) ? { nutrition, servings } : null;

/** A record that isn't in the catalogue yet comes from elsewhere, with the values of the whole dish. */
const statedOf = ({ id, source_app, nutrition }: Partial<MealDraft>, servings: number) =>
  source_app ? stated(nutrition, id ? servings : 1) : null;

export function formOfMeal(meal: Partial<MealDraft>, isRecipe: boolean): MealForm {
  const { source_app = null, source_external_id = null, source_url = null } = meal;
  const servings = servingsOf(String(meal.servings ?? 1)) ?? 1;
  const portion = positiveOr(0, meal.portion);
  return {
    name: meal.name ?? '',
    notes: meal.notes ?? '',
    imgUrl: meal.imgUrl ?? '',
    favorite: !!meal.favorite,
    categories: meal.categories ?? [],
    items: meal.items ?? [],
    isRecipe,
    weight: isRecipe && portion ? numberText(portion * servings) : '',
    unit: (isRecipe && meal.unit) || 'g',
    servings: meal.id && meal.servings == null ? '' : String(servings),
    stated: isRecipe ? statedOf(meal, servings) : null,
    source: { source_app, source_external_id, source_url },
  };
}

/** Other ingredients weigh something else, and what was stated of the dish no longer holds. */
export function cookedFrom(items: Ingredient[], { isRecipe }: MealForm): Partial<MealForm> {
  const weight = mealWeight(items);
  return {
    items,
    stated: null,
    ...(isRecipe && { weight: weight ? String(weight) : '', unit: 'g' }),
  };
}

/** All of it, whatever it is divided into. */
export const totalsOf = ({ stated, items }: MealForm): NutritionMap =>
  stated
    ? scaleNutrition(stated.nutrition, stated.servings)
    : Nutrition.sum(items.map(Nutrition.calculate));

/** One serving of a recipe. */
export function servingOf(form: MealForm) {
  const servings = servingsOf(form.servings);
  const parts = servings ?? 1;
  const typed = positiveOr(0, readNumber(form.weight));
  const { stated } = form;
  return {
    portion: (typed || mealWeight(form.items) || 100) / parts,
    unit: typed ? form.unit || 'g' : 'g',
    servings,
    nutrition: stated
      ? scaleNutrition(stated.nutrition, stated.servings / parts)
      : scaleNutrition(totalsOf(form), 1 / parts),
  };
}

/**
 * One serving by weight. A weight that nobody has retyped keeps its stored decimals, which the field had
 * rounded.
 */
function servingFor(form: MealForm, meal: Partial<MealDraft>) {
  const { weight, servings } = formOfMeal(meal, true);
  const isSame = weight && weight === form.weight && servings === form.servings;
  return { ...servingOf(form), ...(isSame && { portion: meal.portion }) };
}

/** The record of a form. What the form knows nothing of comes from the one that it was made from. */
export function mealOf(form: MealForm, meal: Partial<MealDraft> = {}): MealDraft {
  const { name, notes, imgUrl, categories, items, isRecipe, source } = form;
  return {
    ...meal,
    ...{ notes, imgUrl, items, ...source },
    name: name.trim(),
    favorite: form.favorite ? 1 : 0,
    // Without known categories the field is left out: an empty list would delete them on other devices.
    ...((categories.length || meal.categories) && { categories }),
    is_recipe: isRecipe,
    ...(isRecipe ? servingFor(form, meal) : { nutrition: totalsOf(form) }),
  };
}
