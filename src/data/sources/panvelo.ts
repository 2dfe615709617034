import type { PanveloRecipe } from '@/domain/outside/recipe-servers';
import type { FoodDraft } from '@/domain/records';
import type { ServerError } from '@/app/server/request';
import type { FoundPage } from './ask';
import { askRecipeServer } from './recipe-server';

interface ListAnswer<Item> {
  items?: Item[];
  total?: number;
}
/** What lies in somebody's pantry: a food of theirs. */
export interface PantryItem extends Omit<FoodDraft, 'id' | 'imgUrl'> {
  id: string | number;
  img_url?: string | null;
  updated_at?: string;
}

async function search<Item>(
  list: 'recipes' | 'pantry',
  text: string,
  page: number,
  pageSize: number,
): Promise<FoundPage<Item>> {
  const offset = Math.max(0, (page - 1) * pageSize);
  const query = new URLSearchParams({ q: text, limit: String(pageSize), offset: String(offset) });
  const { items = [], total = items.length } =
    (await askRecipeServer<ListAnswer<Item>>('panvelo', `/api/v1/${list}?${query}`)) ?? {};
  return { items, totalHits: total, page, hasMore: offset + items.length < total };
}

export const searchPanvelo = (text: string, page = 1, pageSize = 10) =>
  search<PanveloRecipe>('recipes', text, page, pageSize);
export const searchPantry = (text: string, page = 1, pageSize = 10) =>
  search<PantryItem>('pantry', text, page, pageSize);

const pathOf = (id: string | number) => `/api/v1/recipes/${encodeURIComponent(id)}`;
export const getPanveloRecipe = (id: string | number) =>
  askRecipeServer<PanveloRecipe>('panvelo', pathOf(id));

/** Whether a recipe that was imported still is there. Without an answer nobody knows. */
export const probePanveloRecipe = (
  id: string | number,
): Promise<'exists' | 'deleted' | 'unknown'> =>
  getPanveloRecipe(id).then(
    (recipe) => (recipe ? 'exists' : 'deleted'),
    (_: ServerError) => 'unknown',
  );
