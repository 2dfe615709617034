import type { DiaryItem, Ingredient, SplitItem } from './records';
import { localId, serverId, type LocalId, type ServerId } from './ids';

/** An entry of a day or an ingredient of a meal: both refer to foods in the same way. */
export type Item = SplitItem | Ingredient;

/** Returns the table of the food behind an item. An ingredient can be a meal or a recipe itself. */
export const tableOf = (item: Item): 'foods' | 'meals' =>
  ('is_recipe' in item && item.is_recipe) || 'items' in item ? 'meals' : 'foods';

export type FoodRef =
  | { serverId: ServerId }
  /** `unsent` means that no server knew the food when it was logged. */
  | { localId: LocalId; unsent: boolean };

/** Returns how to find the food that an entry was made from. */
export function diaryFoodRef(
  item: Partial<Pick<DiaryItem, 'id' | 'food_server_id'>> | null | undefined,
  native = false,
): FoodRef | null {
  if (typeof item !== 'object' || !item) return null;
  if (typeof item.food_server_id === 'number') return { serverId: item.food_server_id };
  if (typeof item.id !== 'number') return null;
  const unsent = item.food_server_id === null;
  if (native) return { localId: localId(item.id), unsent };
  return unsent ? null : { serverId: serverId(item.id) };
}
