/** Values by metric, of one day. */
export type Values = Readonly<Record<string, number>>;

export const clamp = (value: number, low: number, high: number) =>
  Math.min(high, Math.max(low, value));

/** The known values of a metric. 0 is left out: it stands for a failed measurement. */
export const measured = (days: readonly Values[], metric: string) =>
  days.flatMap((day) => (day[metric]! > 0 ? [day[metric]!] : []));
