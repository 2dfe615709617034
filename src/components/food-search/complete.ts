import type { Hit } from './finder.svelte';

/** Whether the nutrition is known, so that the food can be logged. */
export const hasValues = ({ source, item }: Hit) => !source.hasValues || source.hasValues(item);

/** Returns the hit with its whole record. This is a promise only if something has to be loaded. */
export const withWholeRecord = (hit: Hit): Hit | Promise<Hit> => {
  const { source, item } = hit;
  return source.complete ? source.complete(item).then((item) => ({ ...hit, item })) : hit;
};

/**
 * Whether the record doesn't have to be loaded. A product may have got its values since the search,
 * so the energy in the result has to be above 0.
 */
const isClear = (hit: Hit) => hasValues(hit) && Number(hit.item.nutrition.calories) > 0;

/**
 * Returns the hit with its nutrition, or null if its source has none. The whole record is loaded
 * only if the hit lacks values.
 */
export async function withNutrition(hit: Hit): Promise<Hit | null> {
  const whole = isClear(hit) ? hit : await withWholeRecord(hit);
  return hasValues(whole) ? whole : null;
}
