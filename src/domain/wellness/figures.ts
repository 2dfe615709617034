/** The values of one day by metric. */
export type DayReadings = Readonly<Record<string, number>>;

export const clamp = (value: number, low: number, high: number) =>
  Math.min(high, Math.max(low, value));

/**
 * Returns the known values of a metric. 0 is left out, because it means that a measurement has
 * failed.
 */
export const knownValues = (days: readonly DayReadings[], metric: string) =>
  days.flatMap((day) => (day[metric]! > 0 ? [day[metric]!] : []));
