import { mapMealieRecipe, type MealieRecipe } from '@/domain/food-sources/recipe-servers';
import type { FoodDraft } from '@/domain/records';
import { translate } from '@/i18n';
import type { FoundPage } from './ask';
import {
  askRecipeServer,
  connectionOf,
  requestFromRecipeServer,
  type RecipeServerConnection,
} from './recipe-server';

interface ListAnswer {
  items?: MealieRecipe[];
  total?: number;
  total_pages?: number;
}

/**
 * Quotes a text for a filter. Quotes within it can't be escaped, so each is replaced by "_", which
 * matches any letter.
 */
const literal = (text: string) => `"%${text.replace(/["\\%]/g, '_')}%"`;

export async function searchMealie(
  text: string,
  page = 1,
  pageSize = 10,
): Promise<FoundPage<MealieRecipe>> {
  const queryFilter = encodeURIComponent(`name LIKE ${literal(text)}`);
  const {
    items = [],
    total = items.length,
    total_pages,
  } = await requestFromRecipeServer<ListAnswer>(
    'mealie',
    `/api/recipes?queryFilter=${queryFilter}&perPage=${pageSize}&page=${page}`,
  );
  return {
    items,
    totalHits: total,
    page,
    hasMore: page < (total_pages ?? Math.ceil(total / pageSize)),
  };
}

/** Loads a whole recipe, because lists leave out the nutrition. */
export const getMealieRecipe = (slug: string) =>
  askRecipeServer<MealieRecipe>('mealie', `/api/recipes/${encodeURIComponent(slug)}`);

export const mealieFood = (recipe: MealieRecipe): FoodDraft =>
  mapMealieRecipe(recipe, mealiePicture(recipe.id));

/** Returns the address of a recipe's picture. It is loaded from there without a token. */
export function mealiePicture(id?: string): string {
  const { baseUrl } = connectionOf('mealie');
  return baseUrl && id ? `${baseUrl}/api/media/recipes/${id}/images/original.webp` : '';
}

export async function testMealie(connection: RecipeServerConnection): Promise<string> {
  await requestFromRecipeServer('mealie', '/api/recipes?perPage=1&page=1', connection);
  return translate('food_sources.verified.mealie');
}
