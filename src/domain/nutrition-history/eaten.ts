import { unitGrams } from '../units';
import type { columnsOf } from './columns';
import type { TableRow } from '../table';
import { cellsOf, ENOUGH, type Cell, type ForOne } from './for-one';
import { partsOfPortion, unitFromFile } from './values';

export interface Eaten {
  /** All that was eaten. */
  portion: number;
  /** Empty if the table has none. */
  unit: string;
  /** How many pieces or servings that is. If nobody has counted them, how many times 100 g. */
  times: number;
  /** Whether nobody has counted them. */
  isWeighed: boolean;
}

/** Nobody eats more servings than this. A larger number without a unit means grams. */
const MOST_SERVINGS = 20;

/** Returns by what the values for one piece or serving are multiplied. 150 g are one serving. */
export function servingsIn({ times, isWeighed }: Eaten, forOne: ForOne): number {
  if (forOne === 'proven') return times;
  return !forOne || isWeighed || (forOne === 'serving' && times > MOST_SERVINGS) ? 1 : times;
}

/** Returns a function that finds out how much was eaten, and the functions that read its columns. */
export function amountReader(
  at: ReturnType<typeof columnsOf>,
  number: (text: string) => number | undefined,
) {
  // Years of lines have few different units, and looking one up takes a while.
  const weights = new Map<string, number>();
  /** Returns the grams of a unit, or 0 if it isn't a weight. */
  function gramsIn(unit: string): number {
    const known = weights.get(unit) ?? unitGrams(unitFromFile(unit)) ?? 0;
    weights.set(unit, known);
    return known;
  }

  /** Splits "150 g". Beside a number of servings, "g" alone is 1 g. */
  function partsOfSize(text: string) {
    const parts = partsOfPortion(text);
    return at.isCounted && !parts.count && !/\d/.test(text) ? { count: '1', unit: text } : parts;
  }

  function eaten(cell: Cell): Eaten {
    const amount = partsOfSize(cell(at.quantity));
    const servings = at.servings < 0 ? amount : partsOfPortion(cell(at.servings));
    const [size = 1, times = 1] = [amount, servings].map(({ count }) => number(count) || 1);
    // Beside a size of 100 g, "2" are two of it, but "300 g" and "300" are all that was eaten.
    const isLarge = times > MOST_SERVINGS && (size > MOST_SERVINGS || !amount.unit);
    const isAll = at.isCounted && (isLarge || gramsIn(servings.unit) > 0);
    const portion = isAll ? times : at.isCounted ? Number((size * times).toFixed(4)) : size;
    // In a column called "Portion", 150 aren't portions.
    const isPlausible = portion <= MOST_SERVINGS || gramsIn(at.unitOfAmounts) > 0;
    const unit =
      (isAll ? servings : amount).unit || cell(at.unit) || (isPlausible ? at.unitOfAmounts : '');
    const hundreds = at.servings < 0 ? (portion * gramsIn(unit)) / 100 : 0;
    return {
      portion,
      unit,
      times: hundreds || (isAll ? times / size : times),
      isWeighed: hundreds > 0,
    };
  }
  const readers = new Map([
    [at.isCounted ? at.servings : -1, (text: string) => number(partsOfPortion(text).count)],
    [at.quantity, (text: string) => number(partsOfSize(text).count)],
  ]);
  /**
   * Returns the largest number without a unit that still means servings. Where many numbers are large, people
   * weigh their food, but not its eggs.
   */
  function mostServings(rows: readonly TableRow[]): number {
    const plain = rows
      .slice(0, ENOUGH)
      .map(cellsOf)
      .filter((cell) => cell(at.quantity))
      .map(eaten)
      .filter(({ unit }) => !unit);
    const large = plain.filter(({ portion }) => portion > MOST_SERVINGS);
    return large.length > plain.length / 4 ? 4 : MOST_SERVINGS;
  }
  return { eaten, mostServings, readers };
}
