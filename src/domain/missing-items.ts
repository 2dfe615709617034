import type { Ingredient } from './records';

type Numbered = Partial<Pick<Ingredient, 'id' | 'server_id' | 'food_server_id'>>;

/** Returns all ids that a record has. */
export const itemIds = ({ id, server_id, food_server_id }: Numbered): number[] =>
  [id, server_id, food_server_id].filter((one) => typeof one === 'number');

/** Returns the names of ingredients that are in none of the lists any more. */
export function missingItemNames(
  items: readonly Ingredient[] | null | undefined,
  lists: readonly (readonly Numbered[] | null | undefined)[],
): string[] {
  const records = lists.flatMap((list) => list ?? []);
  const known = new Set(records.flatMap(itemIds));
  const isGone = (item: Ingredient) => {
    const ids = itemIds(item);
    return ids.length > 0 && !ids.some((id) => known.has(id));
  };
  return records.length ? (items ?? []).filter(isGone).flatMap(({ name }) => name || []) : [];
}
