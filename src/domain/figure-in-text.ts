import { readNumber, roundTo } from './arithmetic';
import { unitFactor } from './column-titles';

/** A number with its unit. Thousands may be grouped, and the unit may be missing. */
const FIGURE = /(\d{1,3}(?:[.,'’\s]\d{3})+(?:[.,]\d+)?(?!\d)|\d+(?:[.,]\d+)?)\s*(µ?\p{L}+|%)?/gu;

export interface Figure {
  /** The number as it is written. */
  count: string;
  /** The factor that converts it to the unit of its nutrient. */
  factor: number;
}

/**
 * Finds the value of a nutrient among several figures. In "1483 kJ / 357 kcal" the energy is the one in the
 * nutrient's own unit, and "1483 kJ" alone can be converted. A number without a unit may be part of a
 * calculation, so nothing is found then.
 */
export function figureIn(text: string, id: string): Figure | undefined {
  const all = [...text.matchAll(FIGURE)];
  // What is written on packets is for 100 g.
  const figures = all.filter(([, count, unit = '']) => all.length < 2 || count + unit !== '100g');
  if (!figures.every(([, , unit]) => unit)) return undefined;
  const known = figures.flatMap(([, count = '', unit = '']) => {
    const factor = unitFactor(unit, id);
    return factor ? [{ count, factor }] : [];
  });
  return known.find(({ factor }) => factor === 1) ?? known[0];
}

/**
 * Returns what the number field of a nutrient shows for a typed or pasted text: "357" for "1483 kJ / 357 kcal".
 * Texts without units stay as they are.
 */
export function valueIn(text: string, id: string): string {
  const { count, factor } = figureIn(text, id) ?? { count: text, factor: 1 };
  return factor === 1 ? count : String(roundTo(readNumber(count) * factor, 4));
}
