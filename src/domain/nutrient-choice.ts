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
  const place = ({ id }: NutrientDef) => {
    const named = order.indexOf(id);
    return named < 0 ? order.length : named;
  };
  return [...NUTRIMENTS.filter(({ id }) => all || shown.includes(id)), ...custom].sort(
    (a, b) => place(a) - place(b),
  );
}
