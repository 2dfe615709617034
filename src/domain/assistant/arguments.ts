import { roundTo, toNumber } from '../arithmetic';
import { isDateKey } from '../dates';
import { NUTRIMENTS } from '../nutrients';
import type { DateKey, NutritionMap } from '../records';

/** What a model passes to a tool: it may be anything. */
export type Args = Readonly<Record<string, unknown>>;

/** Puts text from elsewhere on one line. On a line of its own, a model could take it for an instruction. */
export const oneLine = (text: unknown) => String(text ?? '').replace(/\s+/g, ' ').trim(); // prettier-ignore

export const textSaid = (value: unknown, most: number): string =>
  typeof value === 'string' ? oneLine(value).slice(0, most) : '';

export const above0 = (value: unknown): number | null =>
  typeof value === 'number' && value > 0 && Number.isFinite(value) ? value : null;

export const wholeAbove0 = (value: unknown): number => Math.max(0, Math.round(toNumber(value)));

/** The day to log something on; anything that isn't a date means today. */
export const dateToLog = (value: unknown, today: DateKey): DateKey =>
  isDateKey(value) ? value : today;

/**
 * The day to read. A wrong date is refused, since figures of another day would be taken for those asked
 * for.
 */
export function dateToRead(args: Args, name: string): DateKey {
  const value = args[name];
  if (isDateKey(value)) return value;
  throw new Error(`${name} must be a real date, such as 2026-03-05.`);
}

/** A place among the person's meals; the fourth, or the last, where none is named. */
export function mealSaid(value: unknown, meals: number): number {
  const place = value ?? 3;
  if (typeof place !== 'number' || !Number.isFinite(place))
    throw new Error('meal must be a numeric index.');
  return Math.min(meals - 1, Math.max(0, Math.round(place)));
}

export const daysSaid = (value: unknown, usual: number, most: number): number =>
  Math.min(most, Math.max(1, Math.trunc(toNumber(value)) || usual));

/** The nutrition that a model has estimated, reduced to known nutrients with sensible values. */
export function nutritionSaid(value: unknown): NutritionMap {
  const said = (typeof value === 'object' && value ? value : {}) as Args;
  if (!above0(said.calories)) throw new Error('nutrition.calories must be a positive number.');
  const known = NUTRIMENTS.flatMap(({ id }) => {
    const amount = said[id];
    const isAmount = typeof amount === 'number' && Number.isFinite(amount) && amount >= 0;
    return isAmount ? [[id, roundTo(amount, 1)]] : [];
  });
  return Object.fromEntries(known);
}
