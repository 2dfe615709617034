/** Days that are fetched at once. What takes long bears a warning. */
export const RANGES: [days: number, label: string][] = [
  [1, '1 day'],
  [7, '1 week'],
  [30, '1 month'],
  [90, '3 months'],
  [180, '6 months ⚠'],
  [365, '1 year ⚠'],
];

/** What somebody typed as a number of days. */
export const daysTyped = (text: string, most: number) =>
  Math.min(most, Math.max(1, Number.parseInt(text) || 1));

export const DAILY = 1440;
/** Minutes between two syncs. */
export const INTERVALS: [minutes: number, label: string][] = [
  [30, 'Every 30 min'],
  [60, 'Every hour'],
  [120, 'Every 2 hours'],
  [180, 'Every 3 hours'],
  [360, 'Every 6 hours'],
  [720, 'Every 12 hours'],
  [DAILY, 'Once a day'],
];
