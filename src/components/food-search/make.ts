import { ZvApi } from '@/data/api';
import type { ServerId } from '@/domain/ids';
import { nowIso } from '@/platform/clock';
import type { Finder } from './finder.svelte';
import type { FoodAmount } from './food-amount.svelte';
import type { Found, CatalogueRecord } from './tabs';

/** The records that were created for results, so that a second try doesn't create another. */
const made = new WeakMap<Found, CatalogueRecord>();

/**
 * Creates a record of the person's own for a result from an outside source or from somebody else,
 * with the values of `as`. Returns nothing if the result is such a record already.
 */
export async function makeOwn(
  { tab, isMixed }: Pick<Finder, 'tab' | 'isMixed'>,
  found: Found,
  as = found,
): Promise<CatalogueRecord | undefined> {
  let record = made.get(found);
  if (record) return record;
  if (found.id === undefined) record = await ZvApi.createFood({ ...as, created_at: nowIso() });
  else if (found._shared_by && !isMixed) record = await tab.copy(found.id as ServerId);
  if (record) made.set(found, record);
  return record;
}

/**
 * Returns the entry for the diary. It refers to the record that was created for the food, if there
 * is one.
 */
export function entryOf({ food, entry }: FoodAmount, record: Found = food) {
  const { id, server_id, imgUrl } = record;
  return { ...entry, id, server_id, imgUrl: imgUrl || food.imgUrl };
}

/** Returns the ingredients of a saved meal, because each becomes an entry of its own. */
export const partsOf = (meal: Found): readonly Found[] =>
  meal.items?.length ? meal.items : [meal];
