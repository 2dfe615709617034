import type { Hit } from './finder.svelte';

/** Whether its nutrition is known, so that it can be logged. */
export const hasValues = ({ source, item }: Hit) => !source.hasValues || source.hasValues(item);

/** Returns the hit with its whole record. It is no promise when nothing has to be fetched. */
export const complete = (hit: Hit): Hit | Promise<Hit> => {
  const { source, item } = hit;
  return source.complete ? source.complete(item).then((item) => ({ ...hit, item })) : hit;
};

/** A product may have got its values since the search, so the result itself has to have energy, too. */
const isClear = (hit: Hit) => hasValues(hit) && Number(hit.item.nutrition.calories) > 0;

/**
 * Returns the hit with its nutrition, or null when its source has none. The whole record is fetched only if
 * the hit lacks values.
 */
export async function edible(hit: Hit): Promise<Hit | null> {
  const whole = isClear(hit) ? hit : await complete(hit);
  return hasValues(whole) ? whole : null;
}
