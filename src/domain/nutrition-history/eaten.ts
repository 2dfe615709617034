import { unitGrams } from '../units';
import type { columnsOf } from './columns';
import type { Cell } from './for-one';
import { partsOfAmount, unitFromFile } from './values';

export interface Eaten {
  /** All that was eaten. */
  portion: number;
  unit: string;
  /** How many pieces or servings that is. */
  times: number;
}

/** Nobody eats more servings of more than this many grams. */
const MOST_SERVINGS = 20;

/** Returns a function that finds out how much was eaten, and the functions that read its columns. */
export function amountReader(
  at: ReturnType<typeof columnsOf>,
  number: (text: string) => number | undefined,
) {
  /** Splits "150 g". Beside a number of servings, "g" alone is 1 g. */
  const partsOfSize = (text: string) =>
    at.isCounted && !/\d/.test(text) ? { count: '1', unit: text } : partsOfAmount(text);

  function eaten(cell: Cell): Eaten {
    const amount = partsOfSize(cell(at.quantity));
    const servings = at.servings < 0 ? amount : partsOfAmount(cell(at.servings));
    const [size = 1, times = 1] = [amount, servings].map(({ count }) => number(count) || 1);
    const unit = amount.unit || cell(at.unit) || at.unitOfAmounts || 'serving';
    if (!at.isCounted) return { portion: size, unit, times };
    // Beside a size of 100 g, "2" are two of it, but "300 g" and "300" are all that was eaten.
    const isAll = !!unitGrams(unitFromFile(servings.unit)) || Math.min(size, times) > MOST_SERVINGS;
    return isAll
      ? { portion: times, unit: servings.unit || unit, times: times / size }
      : { portion: Number((size * times).toFixed(4)), unit, times };
  }
  const readers = new Map([
    [at.isCounted ? at.servings : -1, (text: string) => number(partsOfAmount(text).count)],
    [at.quantity, (text: string) => number(partsOfSize(text).count)],
  ]);
  return { eaten, readers };
}
