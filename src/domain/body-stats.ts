import { readNumber, roundTo } from './arithmetic';
import { BODY_MEASUREMENTS } from './body-measurements';
import type { BodyStats } from './records';

export type WeightUnit = 'kg' | 'lb' | 'st';
export type LengthUnit = 'cm' | 'in';

export const POUNDS_PER_KG = 2.20462;
const KILOGRAMS: Record<WeightUnit, number> = {
  kg: 1,
  lb: 1 / POUNDS_PER_KG,
  st: 14 / POUNDS_PER_KG,
};
const CENTIMETRES: Record<LengthUnit, number> = { cm: 1, in: 2.54 };

/** Returns the weight in kilograms, not rounded. A weight without a unit is in kilograms already. */
export const toKilograms = (value: number, unit: unknown) =>
  value * (KILOGRAMS[unit as WeightUnit] ?? 1);

/** The measurements that are taken with a tape. A day has one unit for all of them. */
export const LENGTH_MEASUREMENTS: readonly string[] = BODY_MEASUREMENTS.filter(
  ({ unit }) => unit === 'lengthUnit',
).map(({ id }) => id);

/**
 * Returns a function that converts between units of one kind. If a unit isn't known, the value
 * stays as it is.
 */
const converter =
  <Unit extends string>(sizes: Record<Unit, number>) =>
  (value: number, from: string, to: string): number => {
    const [one, other] = [sizes[from as Unit], sizes[to as Unit]];
    // A tenth of a stone would hide a pound.
    const decimals = to === 'st' ? 2 : 1;
    return from === to || !one || !other ? value : roundTo((value * one) / other, decimals);
  };
export const convertWeight = converter(KILOGRAMS);
export const convertLength = converter(CENTIMETRES);

/** "11 st 10 lb", "11st 10" or "11 10". But "11 1/2" is a half. */
const STONES =
  /^\s*(\d+)(?:\s*(st)(?:ones?)?[.,]?\s*|\s+)(\d+(?:[.,]\d+)?)\s*(?:lbs?\.?|pounds?)?\s*$/i;
const WITH_UNIT = /^(.*\d)\s*(kg|lb|st)(?:s|ones?)?\.?$/i;

/**
 * Returns a typed weight in the unit of its field, or NaN. Somebody may have typed another unit behind it, and
 * who weighs in stones may add the pounds.
 */
export function readWeight(text: string, unit: string): number {
  const [, stones, called, pounds] = STONES.exec(text) ?? [];
  if (pounds && (called || unit === 'st')) {
    const more = readNumber(pounds);
    return more < 14 ? convertWeight(Number(stones) * 14 + more, 'lb', unit) : NaN;
  }
  const [, number = text, own = unit] = WITH_UNIT.exec(text.trim()) ?? [];
  return convertWeight(readNumber(number), own.toLowerCase(), unit);
}

const isGiven = (value: unknown) => value != null && value !== '';
const isLength = (key: string) => LENGTH_MEASUREMENTS.includes(key);

/**
 * Returns a measurement of a day in the wanted unit, or null. If the day has no unit, the value is
 * in the wanted one already.
 */
export function bodyStatValue(
  stats: BodyStats | null | undefined,
  key: string,
  weightUnit = 'kg',
  lengthUnit = 'in',
): number | null {
  const stored = stats?.[key];
  const value = Number(stored);
  if (!isGiven(stored) || !Number.isFinite(value)) return null;
  if (key === 'weight')
    return convertWeight(value, String(stats!.weight_unit || weightUnit), weightUnit);
  if (isLength(key))
    return convertLength(value, String(stats!.lengths_unit || lengthUnit), lengthUnit);
  return value;
}

/** Adds to typed values the units in which they were typed. */
export function stampBodyStatUnits(
  stats: BodyStats,
  weightUnit = 'kg',
  lengthUnit = 'in',
): BodyStats {
  return {
    ...stats,
    ...(isGiven(stats.weight) && { weight_unit: weightUnit }),
    ...(LENGTH_MEASUREMENTS.some((key) => isGiven(stats[key])) && { lengths_unit: lengthUnit }),
  };
}

/**
 * Returns what to save of typed measurements. If a length was typed in another unit than before,
 * the day's other lengths are converted, because a day has one unit for all.
 */
export function bodyStatChanges(
  before: BodyStats,
  typed: BodyStats,
  weightUnit: string,
  lengthUnit: string,
): BodyStats {
  const changes = stampBodyStatUnits(typed, weightUnit, lengthUnit);
  if (!changes.lengths_unit || (before.lengths_unit || lengthUnit) === lengthUnit) return changes;
  const otherLengths = LENGTH_MEASUREMENTS.filter((key) => !(key in typed) && isGiven(before[key]));
  const converted = otherLengths.map((key) => [
    key,
    bodyStatValue(before, key, weightUnit, lengthUnit),
  ]);
  return { ...Object.fromEntries(converted), ...changes };
}
