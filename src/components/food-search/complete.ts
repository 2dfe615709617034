import type { Hit } from './finder.svelte';

/** Whether it can be eaten as it stands. */
export const hasValues = ({ source, item }: Hit) => !source.hasValues || source.hasValues(item);

/** With all that its source knows of it. At once where there is nothing to ask for. */
export const complete = (hit: Hit): Hit | Promise<Hit> => {
  const { source, item } = hit;
  return source.complete ? source.complete(item).then((item) => ({ ...hit, item })) : hit;
};

/** What is known of a product by now may never have reached the result itself. */
const isClear = (hit: Hit) => hasValues(hit) && Number(hit.item.nutrition.calories) > 0;

/** As it can be eaten; null when nobody tells its values. Only who seems to lack them is asked for. */
export async function edible(hit: Hit): Promise<Hit | null> {
  const whole = isClear(hit) ? hit : await complete(hit);
  return hasValues(whole) ? whole : null;
}
