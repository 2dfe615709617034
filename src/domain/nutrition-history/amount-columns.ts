import type { TitleParts } from '../column-titles';
import { unitGrams } from '../units';
import type { Columns } from './sources';
import { unitFromFile } from './values';

interface Found {
  titles: readonly TitleParts[];
  /** Returns the places of the columns with a field, the surest one first. */
  placesOf: (field: keyof Columns) => number[];
  /** Whether a column contains nothing else. */
  isFree: (at: number) => boolean;
  /** Whether some values are for 100 g, so that the amount has to be a weight. */
  needsWeight: boolean;
  /** The place of the foods' names. */
  name: number;
}

const isWeight = (unit: string) => !!unitGrams(unitFromFile(unit));

/** Finds the columns that say how much was eaten. */
export function amountColumns({ titles, placesOf, isFree, needsWeight, name }: Found) {
  const isWeighed = (at: number) => isWeight(titles[at]!.unit);
  const those = (is: (title: TitleParts, at: number) => unknown) =>
    titles.flatMap((title, at) => (isFree(at) && is(title, at) ? [at] : []));
  const counts = [...placesOf('quantity'), ...placesOf('servings')].filter(isFree);
  const sizes = [...placesOf('size'), ...those(({ per }, at) => per && isWeighed(at))];
  // "Weight (kg)", and a "Weight" before the food, is what the person weighs.
  const weights = placesOf('weight').filter((at) =>
    titles[at]!.unit ? (unitGrams(unitFromFile(titles[at]!.unit)) ?? 0) < 100 : at > name,
  );
  const amounts = [
    ...[...counts, ...sizes, ...weights].filter(isFree),
    // The title may be the unit alone: "Gramm".
    ...those(({ name, unit }) => unit && name === unit),
    // Without an amount, "Units" are how many.
    ...placesOf('unit'),
  ];
  const weight = needsWeight ? amounts.find(isWeighed) : undefined;
  const [size = -1] = sizes;
  const [count = -1] = counts;
  // "Serving Size" and "Qty" are a size and how many of it, but "Amount (g)" is all that was eaten.
  const isCounted =
    size >= 0 && count >= 0 && !isWeighed(count) && (weight === undefined || weight === size);
  const quantity = isCounted ? size : (weight ?? amounts[0] ?? -1);
  return {
    quantity,
    /** How many servings were eaten. */
    servings: isCounted ? count : (placesOf('servings')[0] ?? -1),
    /** Whether the quantity is only the size of one serving. */
    isCounted,
    /** The unit in the title of the amounts, such as "Menge (g)". */
    unitOfAmounts: titles[quantity]?.unit ?? '',
  };
}
