import { inStoredOrder } from './lists';
import { DEFAULT_NUTRIMENT_IDS, NUTRIMENTS } from './nutrients';
import type { NutrientDef } from './records';

/** How a person wants nutrients listed: their settings. */
export interface NutrientChoice {
  /** Of the built-in ones; null stands for the usual, an empty list for none. */
  visible: readonly string[] | null;
  custom: readonly NutrientDef[];
  order: readonly string[];
}

/** The nutrients a person wants to see, or all there are, in their order. Their own are always among them. */
export function listNutrients({ visible, custom, order }: NutrientChoice, all = false) {
  const shown = visible ?? DEFAULT_NUTRIMENT_IDS;
  const listed = [...NUTRIMENTS.filter(({ id }) => all || shown.includes(id)), ...custom];
  return inStoredOrder(listed, order, ({ id }) => id);
}

/** A person's own nutrients and a new one, unless they have it. Its id is made from its name. */
export function addNutrient(
  custom: readonly NutrientDef[],
  label: string,
  unit: string,
): NutrientDef[] {
  const id = `custom_${label.toLowerCase().replace(/\s+/g, '_')}`;
  return custom.some((one) => one.id === id) ? [...custom] : [...custom, { id, label, unit }];
}
