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

/** A food as the server sends and takes it, or as a row of the database. */
export interface WireFood extends Stored, Omit<FoodDraft, Differing | 'alt_units'> {
  /** The first of the categories, which is all that earlier versions know. */
  category?: string | null;
  /** null: only the first is known. */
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

/** Records from backups of earlier versions may name picture and category as the server does. */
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

/** For storage: only units that say how much one of them is. */
function altUnitsColumn(units: WireFood['alt_units']): string | null {
  if (typeof units === 'string') return units;
  const usable = (Array.isArray(units) ? units : [])
    .map((unit) => ({ abbr: String(unit?.abbr ?? '').trim(), grams: Number(unit?.grams) }))
    .filter(({ abbr, grams }) => abbr && Number.isFinite(grams) && grams > 0);
  return usable.length ? JSON.stringify(usable) : null;
}

/** The columns of `foods` that a record fills. */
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
  // Spread into a literal so many fields take forty times as long.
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
  // What isn't known here must not wipe what the server knows.
  ...(row.categories && { categories: fromJson<string[]>(row.categories, []) }),
  barcode: row.barcode,
  nutrition_basis: row.nutrition_basis,
  alt_units: parseAltUnits(row.alt_units) ?? [],
  density_g_ml: row.density_g_ml,
  ...pushTail(row),
});
