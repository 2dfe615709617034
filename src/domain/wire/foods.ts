import type { AltUnit, Food, FoodDraft, NutritionMap } from '../records';
import { parseAltUnits } from '../units';
import {
  CATALOGUE_COLUMNS,
  catalogueColumns,
  cataloguePush,
  type CatalogueState,
  type Differing,
  type Stored,
} from './catalogue';
import { fromJson, numberOrNull, textOrNull, toJson, type Cells } from './json';
import { pushHead, pushTail } from './push';

/** A food as the server sends and receives it, or as it is stored in the database. */
export interface WireFood extends Stored, Omit<FoodDraft, Differing | 'alt_units'> {
  /** The first category. Earlier versions know only this one. */
  category?: string | null;
  /** Null if only the first one is known. */
  categories?: string[] | string | null;
  alt_units?: AltUnit[] | string | null;
}

export function foodFromWire({ img_url, category, categories, ...food }: WireFood): Food {
  return {
    ...food,
    id: food.id!,
    nutrition: fromJson<NutritionMap>(food.nutrition, {}),
    alt_units: parseAltUnits(food.alt_units) ?? [],
    imgUrl: img_url ?? '',
    categories: categories ? fromJson<string[]>(categories, []) : category ? [category] : [],
  };
}

/**
 * Converts a food for the server. In backups of earlier versions, picture and category may have the
 * server's names already.
 */
export function foodToWire(
  food: FoodDraft & Pick<WireFood, 'img_url' | 'category'>,
): Omit<WireFood, 'id'> {
  const { id: _id, _pending, imgUrl, img_url, categories, category, ...rest } = food;
  return Object.assign(rest, {
    img_url: imgUrl || img_url || null,
    category: categories?.[0] || category || null,
    ...(categories && { categories }),
  });
}

/** Returns the text for the database. Units without an amount are left out. */
function altUnitsColumn(units: WireFood['alt_units']): string | null {
  if (typeof units === 'string') return units;
  const usable = (Array.isArray(units) ? units : [])
    .map((unit) => ({ abbr: String(unit?.abbr ?? '').trim(), grams: Number(unit?.grams) }))
    .filter(({ abbr, grams }) => abbr && Number.isFinite(grams) && grams > 0);
  return usable.length ? JSON.stringify(usable) : null;
}

/** The columns of `foods` that come from a record. */
export const FOOD_COLUMNS = [
  ...CATALOGUE_COLUMNS,
  'brand',
  'category',
  'categories',
  'barcode',
  'nutrition_basis',
  'alt_units',
  'density_g_ml',
] as const;

export const foodColumns = (food: WireFood) =>
  // With so many fields, spreading the object would take forty times as long.
  Object.assign(catalogueColumns(food), {
    brand: food.brand || null,
    category: food.category || null,
    categories: food.categories ? toJson(food.categories, []) : null,
    barcode: textOrNull(food.barcode),
    nutrition_basis: food.nutrition_basis || null,
    alt_units: altUnitsColumn(food.alt_units),
    density_g_ml: numberOrNull(food.density_g_ml),
  }) satisfies Cells<typeof FOOD_COLUMNS>;
export type FoodRow = CatalogueState & ReturnType<typeof foodColumns>;

export const foodToPush = (row: FoodRow, installId: string) => ({
  ...pushHead(row, 'foods', installId),
  ...cataloguePush(row),
  nutrition: fromJson<NutritionMap>(row.nutrition, {}),
  brand: row.brand,
  category: row.category,
  // Unknown values are left out, so that they don't delete the server's.
  ...(row.categories && { categories: fromJson<string[]>(row.categories, []) }),
  barcode: row.barcode,
  nutrition_basis: row.nutrition_basis,
  alt_units: parseAltUnits(row.alt_units) ?? [],
  density_g_ml: row.density_g_ml,
  ...pushTail(row),
});
