/** Values by metric, of one day. */
export type Values = Readonly<Record<string, number>>;

export const clamp = (value: number, low: number, high: number) =>
  Math.min(high, Math.max(low, value));

/** What is known of a metric. A body has no heart rate of 0: that was no measurement. */
export const measured = (days: readonly Values[], metric: string) =>
  days.flatMap((day) => (day[metric]! > 0 ? [day[metric]!] : []));
