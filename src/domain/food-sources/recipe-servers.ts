import { toNumber } from '../arithmetic';
import { Nutrition, scaleNutrition } from '../nutrition';
import type { FoodDraft, Ingredient, MealDraft, NutritionMap } from '../records';
import { parseUrl } from '../parse-url';
import { decimalSign, writtenNumber } from '../written-numbers';

/* Turns recipes from the servers that people run at home into records of the app. */

export interface MealieRecipe {
  id?: string;
  slug: string;
  name?: string;
  orgURL?: string | null;
  recipeCategory?: { name?: string }[] | null;
  nutrition?: Record<string, string | null> | null;
}

const MEALIE_NUTRIENTS: Record<string, string> = {
  calories: 'calories',
  proteins: 'proteinContent',
  carbohydrates: 'carbohydrateContent',
  fat: 'fatContent',
  'saturated-fat': 'saturatedFatContent',
  fiber: 'fiberContent',
  sugars: 'sugarContent',
  sodium: 'sodiumContent',
  cholesterol: 'cholesterolContent',
  'trans-fat': 'transFatContent',
};

const siteOf = (address?: string | null) =>
  parseUrl(address ?? '')?.hostname.replace(/^www\./, '') ?? '';

/** Reads amounts that people have typed in their own way: "250", "1 250 kcal", "12,5 g". */
function amountsOf(nutrition: MealieRecipe['nutrition']) {
  const amounts = Object.entries(MEALIE_NUTRIENTS).map(([id, key]) => {
    const typed = String(nutrition?.[key] ?? '');
    return { id, typed, number: /^[-+\d.,'’\s]*/.exec(typed)![0] };
  });
  const decimal = decimalSign(
    amounts.map(({ number }) => number),
    '.',
  );
  return amounts.map(({ id, typed, number }) => [
    id,
    writtenNumber(number, decimal) ?? toNumber(typed),
  ]);
}

/** Turns a recipe into a food, because Mealie doesn't say how much its ingredients weigh. */
export function mapMealieRecipe(recipe: MealieRecipe, imgUrl: string): FoodDraft {
  return {
    name: recipe.name || 'Unnamed Recipe',
    brand: siteOf(recipe.orgURL),
    portion: 100,
    unit: 'serving',
    imgUrl,
    categories: [],
    nutrition: Nutrition.deriveSodiumSalt<NutritionMap>(
      Object.fromEntries(amountsOf(recipe.nutrition)),
    ),
    source_app: 'mealie',
    source_external_id: recipe.id ?? recipe.slug,
  };
}

/** Turns a search result into a food. Search results leave out most of the recipe. */
export const mealieHit = (recipe: MealieRecipe, imgUrl: string): FoodDraft => ({
  name: recipe.name || 'Unnamed Recipe',
  categories: (recipe.recipeCategory ?? []).flatMap(({ name }) => name ?? []),
  imgUrl,
  nutrition: {},
  source_external_id: recipe.slug,
});

interface PanveloItem {
  name?: string | null;
  brand?: string | null;
  portion?: unknown;
  unit?: string | null;
  quantity?: unknown;
  nutrition?: NutritionMap | null;
  barcode?: string | number | null;
  img_url?: string | null;
}
export interface PanveloRecipe {
  id: string | number;
  name?: string | null;
  img_url?: string | null;
  /** The values of one serving. */
  nutrition?: NutritionMap | null;
  servings?: unknown;
  portion?: unknown;
  unit?: string | null;
  source_url?: string | null;
  updated_at?: string;
  items?: PanveloItem[] | null;
}

/** Returns the value if it is a number or the text of one, or else `otherwise`. */
function numeric<Other>(value: unknown, otherwise: Other): number | Other {
  const number = value === null || value === '' ? NaN : Number(value);
  return Number.isFinite(number) ? number : otherwise;
}
const completed = (nutrition?: NutritionMap | null): NutritionMap =>
  nutrition && typeof nutrition === 'object' ? Nutrition.deriveSodiumSalt({ ...nutrition }) : {};

const ingredientOf = (item: PanveloItem): Ingredient => ({
  name: String(item.name ?? '').slice(0, 200),
  brand: String(item.brand ?? '').slice(0, 120),
  portion: numeric(item.portion, 1),
  unit: String(item.unit ?? '').slice(0, 16),
  quantity: numeric(item.quantity, 1),
  nutrition: completed(item.nutrition),
  ...(item.barcode && { barcode: String(item.barcode) }),
  ...(item.img_url && { imgUrl: item.img_url }),
});

/** Turns a recipe into a draft for the editor. Its `nutrition` is that of the whole dish. */
export function mapPanveloRecipe(recipe: PanveloRecipe): MealDraft {
  const servings = numeric(recipe.servings, 1);
  return {
    name: recipe.name || 'Recipe',
    imgUrl: recipe.img_url ?? '',
    items: Array.isArray(recipe.items) ? recipe.items.map(ingredientOf) : [],
    is_recipe: 1,
    servings,
    nutrition: scaleNutrition(completed(recipe.nutrition), servings),
    portion: numeric(recipe.portion, null),
    unit: recipe.unit || 'g',
    source_app: 'panvelo',
    source_external_id: `recipe:${recipe.id}`,
    source_url: recipe.source_url || null,
  };
}

/** Turns a recipe into a search result. Its `nutrition` is that of one serving. */
export const panveloHit = (recipe: PanveloRecipe) => ({
  name: recipe.name || 'Recipe',
  imgUrl: recipe.img_url ?? '',
  servings: numeric(recipe.servings, null),
  nutrition: completed(recipe.nutrition),
  source_external_id: String(recipe.id),
});
