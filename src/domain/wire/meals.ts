import type { Ingredient, Meal, MealDraft, NutritionMap } from '../records';
import {
  CATALOGUE_COLUMNS,
  catalogueColumns,
  cataloguePush,
  type CatalogueState,
  type Differing,
  type Stored,
} from './catalogue';
import { zeroOrOne, fromJson, toJson, type Cells } from './json';
import { pushHead, pushTail } from './push';

/** A meal or recipe as the server sends and receives it, or as it is stored in the database. */
export interface WireMeal extends Stored, Omit<MealDraft, Differing | 'items' | 'import_warnings'> {
  items?: Ingredient[] | string | null;
  /** Null if they aren't known here. */
  categories?: string[] | string | null;
  import_warnings?: string[] | string | null;
}

/** Returns the warnings as a list. An earlier version stored them as one text. */
const warningsOf = (stored: WireMeal['import_warnings']): string[] | null =>
  stored?.length ? fromJson(stored, [String(stored)]) : null;

export function mealFromWire({ img_url, categories, ...meal }: WireMeal): Meal {
  return {
    ...meal,
    id: meal.id!,
    nutrition: fromJson<NutritionMap>(meal.nutrition, {}),
    items: fromJson<Ingredient[]>(meal.items, []),
    import_warnings: warningsOf(meal.import_warnings),
    imgUrl: img_url ?? '',
    ...(categories && { categories: fromJson<string[]>(categories, []) }),
  };
}

export function mealToWire(meal: MealDraft & Pick<WireMeal, 'img_url'>): Omit<WireMeal, 'id'> {
  const { id: _id, _pending, imgUrl, img_url, items, ...rest } = meal;
  const plain = items?.map(({ _pending: _, ...item }) => item);
  return { ...rest, ...(plain && { items: plain }), img_url: imgUrl || img_url || null };
}

/** An ingredient is a copy of its food's record, so it gets the food's server id from there. */
export const ownIngredient = (item: Ingredient): Ingredient =>
  item.food_server_id === undefined && item.server_id !== undefined
    ? { ...item, food_server_id: item.server_id }
    : item;

/**
 * On the server an ingredient's `id` is a server id. On a phone it would mean a local row, so it is
 * moved.
 */
export const serverIngredient = (item: Ingredient): Ingredient =>
  item.food_server_id === undefined && typeof item.id === 'number'
    ? { ...item, food_server_id: item.id as Ingredient['food_server_id'] }
    : item;

/** The columns of `meals` that come from a record. */
export const MEAL_COLUMNS = [
  ...CATALOGUE_COLUMNS,
  'items',
  'is_recipe',
  'servings',
  'categories',
  'import_warnings',
] as const;

export const mealColumns = (meal: WireMeal, ingredient: (item: Ingredient) => Ingredient) =>
  Object.assign(catalogueColumns(meal), {
    items: JSON.stringify(fromJson<Ingredient[]>(meal.items, []).map(ingredient)),
    is_recipe: zeroOrOne(meal.is_recipe),
    servings: meal.servings == null ? null : Math.max(1, parseInt(String(meal.servings), 10) || 1),
    categories: meal.categories ? toJson(meal.categories, []) : null,
    import_warnings: meal.import_warnings?.length ? toJson(meal.import_warnings, []) : null,
  }) satisfies Cells<typeof MEAL_COLUMNS>;
export type MealRow = CatalogueState & ReturnType<typeof mealColumns>;

function portableIngredient({ id: _id, ...item }: Ingredient): Ingredient {
  const known = typeof item.food_server_id === 'number';
  return known ? { ...item, id: item.food_server_id! } : item;
}

export const mealToPush = (row: MealRow, installId: string) => ({
  ...pushHead(row, 'meals', installId),
  ...cataloguePush(row),
  nutrition: fromJson<NutritionMap>(row.nutrition, {}),
  items: fromJson<Ingredient[]>(row.items, []).map(portableIngredient),
  is_recipe: row.is_recipe,
  servings: row.servings,
  // Unknown values are left out, so that they don't delete the server's.
  ...(row.categories && { categories: fromJson<string[]>(row.categories, []) }),
  ...(row.import_warnings && { import_warnings: warningsOf(row.import_warnings) }),
  ...pushTail(row),
});
