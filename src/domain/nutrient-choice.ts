import { inStoredOrder } from './lists';
import { DEFAULT_NUTRIMENT_IDS, NUTRIMENTS } from './nutrients';
import type { NutrientDef } from './records';

/** The settings for the list of nutrients. */
export interface NutrientChoice {
  /** The chosen built-in nutrients. Null means the usual ones, and an empty list none. */
  visible: readonly string[] | null;
  custom: readonly NutrientDef[];
  order: readonly string[];
}

/**
 * Returns the nutrients that a person wants to see, or all of them, in the person's order. Their
 * own nutrients are always included.
 */
export function listNutrients({ visible, custom, order }: NutrientChoice, all = false) {
  const shown = visible ?? DEFAULT_NUTRIMENT_IDS;
  const listed = [...NUTRIMENTS.filter(({ id }) => all || shown.includes(id)), ...custom];
  return inStoredOrder(listed, order, ({ id }) => id);
}

/** Adds a nutrient to the person's own, unless it is there already. Its id is made from its name. */
export function addNutrient(
  custom: readonly NutrientDef[],
  label: string,
  unit: string,
): NutrientDef[] {
  const id = `custom_${label.toLowerCase().replace(/\s+/g, '_')}`;
  return custom.some((one) => one.id === id) ? [...custom] : [...custom, { id, label, unit }];
}
