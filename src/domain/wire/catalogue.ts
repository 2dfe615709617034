import type { RowId } from '../ids';
import type { FoodDraft, MealDraft, NutritionMap } from '../records';
import { zeroOrOne, textOrNull, toJson, type Cells } from './json';
import type { RowState } from './push';

/** Fields that have other names or types on the server and in the database than in a record. */
export interface Stored {
  id?: RowId;
  nutrition?: NutritionMap | string | null;
  /** The same as `imgUrl` in a record. */
  img_url?: string | null;
  deleted_at?: string | null;
}
export type Differing = 'id' | 'nutrition' | 'imgUrl' | 'categories' | '_pending';

type CatalogueWire = Stored & Omit<FoodDraft | MealDraft, Differing>;

/** The columns that foods and meals share, except for usage and sync state. */
export const CATALOGUE_COLUMNS = [
  'name',
  'nutrition',
  'portion',
  'unit',
  'img_url',
  'notes',
  'favorite',
  'source_app',
  'source_external_id',
  'source_url',
] as const;

export const catalogueColumns = (record: CatalogueWire) =>
  ({
    name: record.name,
    nutrition: toJson(record.nutrition, {}),
    portion: record.portion ?? 100,
    unit: record.unit || 'g',
    img_url: record.img_url || null,
    notes: record.notes || null,
    favorite: zeroOrOne(record.favorite),
    source_app: record.source_app ?? null,
    source_external_id: textOrNull(record.source_external_id),
    source_url: record.source_url ?? null,
  }) satisfies Cells<typeof CATALOGUE_COLUMNS>;

/** The columns of `foods` and `meals` that don't come from a record. */
export interface CatalogueState extends RowState {
  usage_count: number;
  last_used_at: string | null;
}

/** Returns what is sent to the server for foods and meals alike. */
export const cataloguePush = (row: CatalogueState & ReturnType<typeof catalogueColumns>) => ({
  name: row.name,
  portion: row.portion,
  unit: row.unit,
  img_url: row.img_url ?? '',
  notes: row.notes,
  source_app: row.source_app,
  source_external_id: row.source_external_id,
  source_url: row.source_url,
  favorite: row.favorite,
  usage_count: row.usage_count,
  last_used_at: row.last_used_at || null,
});
