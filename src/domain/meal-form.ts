import { positiveOr, readNumber, roundTo } from './arithmetic';
import { fieldText } from './food-form';
import { mealWeight } from './meal-weight';
import { hasPositiveValue } from './nutrients';
import { Nutrition, scaleNutrition } from './nutrition';
import type { Ingredient, MealDraft, NutritionMap, Source } from './records';
import { unitGrams } from './units';

/** The nutrition that the source of a recipe states, and for how many servings. */
export interface StatedNutrition {
  nutrition: NutritionMap;
  servings: number;
}

/** A meal or a recipe while it is edited. Its numbers are typed texts. */
export interface MealForm {
  name: string;
  notes: string;
  imgUrl: string;
  favorite: boolean;
  categories: string[];
  items: Ingredient[];
  isRecipe: boolean;
  /** The weight of the whole dish. If it is empty, the sum of the ingredients counts. */
  weight: string;
  unit: string;
  servings: string;
  /**
   * The nutrition that the recipe's source states. It is used instead of the ingredients' sum until one of
   * them changes.
   */
  stated: StatedNutrition | null;
  source: Source;
}

/** Returns the typed number of servings, or null. */
function servingsOf(text: string): number | null {
  const number = parseInt(text.trim(), 10);
  return Number.isNaN(number) ? null : Math.max(1, number);
}

export const statedNutrition = (
  nutrition: NutritionMap = {},
  servings = 1,
): StatedNutrition | null =>
  Object.values(nutrition).some(hasPositiveValue) ? { nutrition, servings } : null;

/**
 * Returns the nutrition that a recipe's source has stated. If the record isn't in the catalogue
 * yet, it is that of the whole dish.
 */
const statedOf = ({ id, source_app, nutrition }: Partial<MealDraft>, servings: number) =>
  source_app ? statedNutrition(nutrition, id ? servings : 1) : null;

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
    weight: isRecipe && portion ? fieldText(portion * servings) : '',
    unit: (isRecipe && meal.unit) || 'g',
    servings: meal.id && meal.servings == null ? '' : String(servings),
    stated: isRecipe ? statedOf(meal, servings) : null,
    source: { source_app, source_external_id, source_url },
  };
}

/**
 * Returns the changes when a dish gets other ingredients: another weight, and the stated nutrition
 * no longer counts.
 */
export function cookedFrom(items: Ingredient[], { isRecipe }: MealForm): Partial<MealForm> {
  const weight = mealWeight(items);
  return {
    items,
    stated: null,
    ...(isRecipe && { weight: weight ? String(weight) : '', unit: 'g' }),
  };
}

/** Writes a weight with as many digits as a kitchen scale shows. */
const weightText = (weight: number) =>
  String(weight < 100 ? Number(weight.toPrecision(4)) : roundTo(weight, 1));

/**
 * Returns the weight of the dish for another unit. One that the app has filled in, from the stored
 * record or from the ingredients, is converted. A typed one stays.
 */
export function weightIn(unit: string, form: MealForm, stored: Pick<MealForm, 'weight' | 'unit'>) {
  const summed = mealWeight(form.items);
  const inUnit = (wanted: string, from: Pick<MealForm, 'weight' | 'unit'>) => {
    if (wanted === from.unit) return from.weight;
    const [one, other] = [unitGrams(from.unit), unitGrams(wanted)];
    // A dish that is counted has as many pieces as servings.
    if (!other) return form.servings || '1';
    return weightText((one ? readNumber(from.weight) * one : summed) / other);
  };
  const filled = [stored, { weight: String(summed), unit: 'g' }].find(
    (one) => readNumber(one.weight) > 0 && inUnit(form.unit, one) === form.weight,
  );
  return filled ? inUnit(unit, filled) : form.weight;
}

/** Returns the nutrition of the whole dish. */
export const totalsOf = ({ stated, items }: MealForm): NutritionMap =>
  stated
    ? scaleNutrition(stated.nutrition, stated.servings)
    : Nutrition.sum(items.map(Nutrition.calculate));

/** Returns the nutrition of one serving. */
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
 * Returns the weight of one serving. If nobody has changed the weight, it keeps its stored
 * decimals, because the field shows fewer.
 */
function servingFor(form: MealForm, meal: Partial<MealDraft>) {
  const { weight, servings } = formOfMeal(meal, true);
  const isSame = weight && weight === form.weight && servings === form.servings;
  return { ...servingOf(form), ...(isSame && { portion: meal.portion }) };
}

/** Turns a form into a meal. Fields that the form doesn't have come from the original record. */
export function mealOfForm(form: MealForm, meal: Partial<MealDraft> = {}): MealDraft {
  const { name, notes, imgUrl, categories, items, isRecipe, source } = form;
  return {
    ...meal,
    notes,
    imgUrl,
    items,
    ...source,
    name: name.trim(),
    favorite: form.favorite ? 1 : 0,
    // If no categories are known, the field is left out, because an empty list would delete them on
    // other devices.
    ...((categories.length || meal.categories) && { categories }),
    is_recipe: isRecipe,
    ...(isRecipe ? servingFor(form, meal) : { nutrition: totalsOf(form) }),
  };
}
