import { parseDecimal, roundTo, withDecimals } from './arithmetic';
import type { WaterLog } from './records';

interface Unit {
  /** The name of the unit behind an amount. */
  label: string;
  ml: number;
  /** The decimals of stored volumes: containers, goals, and days in the statistics. */
  decimals: number;
  /**
   * The decimals of amounts in the diary, and of the goal beside them. They are always written out,
   * so that the numbers line up.
   */
  logged: number;
  goal: number;
}

export const WATER_UNITS = {
  ml: { label: 'ml', ml: 1, decimals: 0, logged: 0, goal: 0 },
  oz: { label: 'fl oz', ml: 29.5735, decimals: 1, logged: 0, goal: 0 },
  L: { label: 'L', ml: 1000, decimals: 2, logged: 2, goal: 1 },
  G: { label: 'G', ml: 3785.41, decimals: 3, logged: 3, goal: 2 },
} as const satisfies Record<string, Unit>;
export type WaterUnit = keyof typeof WATER_UNITS;

/** Returns what was drunk, in millilitres. */
export const waterTotal = (logs: readonly Pick<WaterLog, 'amount'>[]): number =>
  logs.reduce((sum, { amount }) => sum + (Number(amount) || 0), 0);

export function waterFromMl(ml: number, unit: WaterUnit): number {
  const { ml: one, decimals } = WATER_UNITS[unit];
  return roundTo(ml / one, decimals);
}

/** Converts a typed amount to whole millilitres. Returns 0 if it isn't an amount. */
export const waterToMl = (typed: unknown, unit: WaterUnit): number =>
  Math.round((parseDecimal(typed) || 0) * WATER_UNITS[unit].ml);

/** Returns the text for the field in which a logged amount is changed. */
export function loggedWater(ml: number, unit: WaterUnit): string {
  const { ml: one, logged } = WATER_UNITS[unit];
  return roundTo(ml / one, logged).toFixed(logged);
}

/** Writes a number as usual on the device. */
type WriteNumber = (value: number, decimals: number) => string;
/** Returns a unit's name in the person's language. */
type UnitName = (label: string) => string;

/** Returns a volume such as "16.9 oz". */
export const waterVolume = (ml: number, unit: WaterUnit, write: WriteNumber, nameOf: UnitName) =>
  `${write(waterFromMl(ml, unit), WATER_UNITS[unit].decimals)} ${nameOf(unit)}`;

function waterText(
  ml: number,
  unit: WaterUnit,
  decimals: number,
  write: WriteNumber,
  nameOf: UnitName,
): string {
  const { ml: one, label } = WATER_UNITS[unit];
  const amount = decimals ? withDecimals(ml / one, decimals) : write(ml / one, 0);
  return `${amount} ${nameOf(label)}`;
}

/** Returns a text such as "17 fl oz" or "0.50 L". */
export const loggedWaterText = (
  ml: number,
  unit: WaterUnit,
  write: WriteNumber,
  nameOf: UnitName,
) => waterText(ml, unit, WATER_UNITS[unit].logged, write, nameOf);

/** Returns a text such as "68 fl oz" or "2.0 L". */
export const waterGoalText = (ml: number, unit: WaterUnit, write: WriteNumber, nameOf: UnitName) =>
  waterText(ml, unit, WATER_UNITS[unit].goal, write, nameOf);
