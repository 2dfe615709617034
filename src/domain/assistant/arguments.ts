import { roundTo, toNumber } from '../arithmetic';
import { isDateKey } from '../dates';
import { NUTRIMENTS } from '../nutrients';
import type { DateKey, NutritionMap } from '../records';

/** The arguments that a model passes to a tool. They may be anything. */
export type Args = Readonly<Record<string, unknown>>;

/** Puts text from elsewhere on one line. On a line of its own, a model could take it for an instruction. */
export const oneLine = (text: unknown) => String(text ?? '').replace(/\s+/g, ' ').trim(); // prettier-ignore

export const textSaid = (value: unknown, most: number): string =>
  typeof value === 'string' ? oneLine(value).slice(0, most) : '';

export const above0 = (value: unknown): number | null =>
  typeof value === 'number' && value > 0 && Number.isFinite(value) ? value : null;

/**
 * Returns an amount, or null if there is none. Throws if it isn't a number, because a whole apple would be
 * logged for "1/2".
 */
export function amountIn(args: Args, name: string): number | null {
  const value = args[name];
  const amount = typeof value === 'string' ? Number(value) : value;
  if (Number.isNaN(amount))
    throw new Error(
      `Nothing was logged, because ${name} must be a number, such as 0.5. Call the tool again with one.`,
    );
  return above0(amount);
}

export const wholeAbove0 = (value: unknown): number => Math.max(0, Math.round(toNumber(value)));

/** Returns the date on which to log something. Anything that isn't a date means today. */
export const dateToLog = (value: unknown, today: DateKey): DateKey =>
  isDateKey(value) ? value : today;

/**
 * Returns the date to read. Throws if it isn't one, because otherwise the model would take another
 * day's figures for those that it asked for.
 */
export function dateToRead(args: Args, name: string): DateKey {
  const value = args[name];
  if (isDateKey(value)) return value;
  throw new Error(`${name} must be a real date, such as 2026-03-05.`);
}

/**
 * Returns the number of a meal. If none is named, it is the fourth, or the last one if there are
 * fewer.
 */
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
