/*
 * Searches and loads recipes and pantry items from a Panvelo server by way of the shared recipe
 * server requests. One generic loader works with offsets, and a wrapper turns it into numbered
 * pages for both lists. Single recipes take the path where a 404 becomes null, so a deleted recipe
 * can be told from a failed request. The connection test uses the address and token it is handed,
 * not the stored ones.
 */
import type { PanveloRecipe } from '@/domain/food-sources/recipe-servers';
import type { FoodDraft } from '@/domain/records';
import { SaidError } from '@/domain/text-key';
import { inEnglish, translate } from '@/i18n';
import type { FoundPage } from './ask';
import {
  askRecipeServer,
  requestFromRecipeServer,
  type RecipeServerConnection,
} from './recipe-server';

interface ListAnswer<Item> {
  items?: Item[];
  total?: number;
}
/** A food in somebody's pantry. */
export interface PantryItem extends Omit<FoodDraft, 'id' | 'imgUrl'> {
  id: string | number;
  img_url?: string | null;
  updated_at?: string;
}

/** Turns a pantry item into a new food. Its id there means nothing here. */
export const pantryFood = ({ id: _, img_url, updated_at: __, ...item }: PantryItem): FoodDraft => ({
  ...item,
  imgUrl: img_url ?? '',
});

/** Loads a part of somebody's list. The server may return fewer items than it was asked for. */
const listFrom =
  <Item>(list: 'recipes' | 'pantry') =>
  async (text: string, offset: number, limit: number) => {
    const query = new URLSearchParams({ q: text, limit: String(limit), offset: String(offset) });
    const { items = [], total = items.length } =
      (await requestFromRecipeServer<ListAnswer<Item>>('panvelo', `/api/v1/${list}?${query}`)) ??
      {};
    // Counts the items that came, not the limit: at offset 20 with 5 items and a total of 40, 25 <
    // 40 means more. An empty part ends the list whatever the total says, or loading until the end
    // might never stop.
    return { items, total, hasMore: items.length > 0 && offset + items.length < total };
  };
export const listRecipes = listFrom<PanveloRecipe>('recipes');
export const listPantry = listFrom<PantryItem>('pantry');

const paged =
  <Item>(list: ReturnType<typeof listFrom<Item>>) =>
  async (text: string, page = 1, pageSize = 10): Promise<FoundPage<Item>> => {
    // Pages count from 1, so page 3 of 10 starts at offset 20. Page 0 is read as the first page.
    const { items, total, hasMore } = await list(text, Math.max(0, page - 1) * pageSize, pageSize);
    return { items, totalHits: total, page, hasMore };
  };
export const searchPanvelo = paged(listRecipes);
export const searchPantry = paged(listPantry);

const pathOf = (id: string | number) => `/api/v1/recipes/${encodeURIComponent(id)}`;
export const getPanveloRecipe = (id: string | number) =>
  askRecipeServer<PanveloRecipe>('panvelo', pathOf(id));

/** Whether an imported recipe still exists. Rejects without an answer. */
export const probePanveloRecipe = (
  id: string | number,
): Promise<'exists' | 'deleted' | 'unknown'> =>
  getPanveloRecipe(id).then(
    (recipe) => (recipe ? 'exists' : 'deleted'),
    () => 'unknown',
  );

interface Account {
  user?: { username?: string };
  scopes?: string[];
}

export async function testPanvelo(connection: RecipeServerConnection): Promise<string> {
  const { user, scopes = [] } =
    (await requestFromRecipeServer<Account | null>('panvelo', '/api/v1/me', connection)) ?? {};
  // A token that the server accepts still fails here without this scope, and an answer without
  // scopes counts as having none.
  if (!scopes.includes('read:recipes')) {
    const key = 'food_sources.panvelo_scope';
    throw new SaidError(inEnglish(key), { key });
  }
  return user?.username
    ? translate('food_sources.connected_as', { name: user.username })
    : translate('food_sources.verified.panvelo');
}
