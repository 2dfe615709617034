import { mean, roundTo } from './arithmetic';
import { addDays, noonOf } from './dates';
import type { DayDigest } from './day-digest';
import { averageGoalValue, fixedCalorieGoal, KCAL_PER_GRAM, percentToGrams } from './goals';
import { readingOf, type Readings } from './readings';
import type { DateKey, Goals } from './records';
import type { StatsMetric, StatsUnits } from './statistics-metrics';
import { straightLine } from './straight-line';

/** The value of a metric on one day, or null if it isn't known. */
export interface StatsPoint {
  date: DateKey;
  val: number | null;
}

export const RANGES = ['7', '14', '30', '90', '180', '365', 'all', 'custom'] as const;
export type Range = (typeof RANGES)[number];

/** Returns all dates from one to the other, or none if one of them is missing. */
export function datesBetween(from: DateKey, to: DateKey): DateKey[] {
  const dates: DateKey[] = [];
  if (from && to) for (let date = from; date <= to; date = addDays(date, 1)) dates.push(date);
  return dates;
}

/**
 * Returns the first day of the range "all" for measurements of devices, which have a value for
 * every day.
 */
export const firstReading = (today: DateKey) => addDays(today, -364);

/**
 * Returns the dates of a range. Days in the future are plans, so they don't belong to "all". Without
 * a device that measures (`wears`), "all" has only the days of the diary.
 */
export function datesOfRange(
  range: Exclude<Range, 'custom'>,
  { reading, logged }: StatsMetric,
  today: DateKey,
  written: readonly DateKey[],
  wears: boolean,
): DateKey[] {
  if (range !== 'all') return datesBetween(addDays(today, 1 - Number(range)), today);
  const recent = reading && wears ? datesBetween(firstReading(today), today) : [];
  const past = logged ? written.filter((date) => date <= today) : [];
  return [...new Set([...past, ...recent])].sort();
}

/** Whether the dates cover a year or more, so that the year has to be shown. They are in order. */
export const isOverAYear = (dates: readonly DateKey[]) =>
  dates.length > 1 && addDays(dates[0]!, 364) <= dates.at(-1)!;

/** Ready-made choices for a custom range. */
export function quickRanges(today: DateKey): Record<string, [from: DateKey, to: DateKey]> {
  const month = today.slice(0, 7);
  const before = addDays(`${month}-01`, -1);
  return {
    last_7d: [addDays(today, -6), today],
    last_30d: [addDays(today, -29), today],
    last_90d: [addDays(today, -89), today],
    this_month: [`${month}-01`, today],
    last_month: [`${before.slice(0, 7)}-01`, before],
    ytd: [`${noonOf(today).getFullYear()}-01-01`, today],
  };
}

function measured(
  { reading, inUnits }: StatsMetric,
  readings: Readings,
  date: DateKey,
  units: StatsUnits,
) {
  const value = reading ? readingOf(readings, date, reading) : null;
  return value !== null && inUnits ? inUnits(value, units) : value;
}

/**
 * Returns a metric's value for each date. Measurements of devices count more than what the person
 * has typed.
 */
export const seriesOf = (
  metric: StatsMetric,
  dates: readonly DateKey[],
  days: ReadonlyMap<DateKey, DayDigest>,
  readings: Readings,
  units: StatsUnits,
): StatsPoint[] =>
  dates.map((date) => {
    const day = days.get(date);
    const logged = () => (day && metric.logged?.(day, units)) ?? null;
    return { date, val: measured(metric, readings, date, units) ?? logged() };
  });

/** Leaves out today, which isn't over yet. It stays if no other day has a value. */
export function withoutToday(series: readonly StatsPoint[], today: DateKey) {
  const past = series.filter(({ date }) => date !== today);
  return past.some(({ val }) => val !== null) ? past : series;
}

export const sinceFirstValue = (series: readonly StatsPoint[]) =>
  series.slice(
    Math.max(
      0,
      series.findIndex(({ val }) => val !== null),
    ),
  );

export interface StatsSummary {
  avg: number;
  min: number;
  max: number;
  daysWithData: number;
}
export const valuesOf = (series: readonly StatsPoint[]) =>
  series.flatMap(({ val }) => (val === null ? [] : [val]));

export function summaryOf(series: readonly StatsPoint[]): StatsSummary | null {
  const values = valuesOf(series);
  if (!values.length) return null;
  const [min, max] = values.reduce(
    ([low, high], value) => [Math.min(low, value), Math.max(high, value)],
    [Infinity, -Infinity],
  );
  return {
    avg: roundTo(mean(values), 1),
    min: roundTo(min, 1),
    max: roundTo(max, 1),
    daysWithData: values.length,
  };
}

export interface StatsGoal {
  value: number;
  /** Whether more is better. */
  isMin: boolean;
}

/** Returns the goal as one number for the whole range, or null if none should be shown. */
export function statsGoalOf(
  metric: StatsMetric,
  goals: Goals,
  units: StatsUnits,
): StatsGoal | null {
  const goal = goals[metric.kind === 'wellness' ? metric.reading! : metric.key];
  const average = goal?.showInStats === false ? null : averageGoalValue(goal);
  if (!goal || !average) return null;
  const isMin = goal.min != null && goal.max == null;
  const energy = averageGoalValue(goals.calories) ?? fixedCalorieGoal({});
  const density = KCAL_PER_GRAM[metric.key];
  if (goal.isPercent && density)
    return { value: percentToGrams(average, energy, density) ?? average, isMin };
  // Goals for body measurements are in the person's units already.
  const value = (metric.kind !== 'body' && metric.inUnits?.(average, units)) || average;
  return { value: metric.unit === 'energyUnit' ? Math.round(value) : value, isMin };
}

/** Returns how far the average is from the goal, in whole percent. */
export const goalDelta = (summary: StatsSummary | null, goal: StatsGoal | null) =>
  summary && goal ? Math.round(((summary.avg - goal.value) / goal.value) * 100) : null;

/** Compares the last seven values with the seven before, in whole percent. */
export function weeklyTrend(series: readonly StatsPoint[]): number | null {
  const values = valuesOf(series);
  if (values.length < 14) return null;
  const [before, recent] = [mean(values.slice(-14, -7)), mean(values.slice(-7))];
  return before ? Math.round(((recent - before) / Math.abs(before)) * 100) : null;
}

/** Returns the trend line through all values above 0. Days without a value are null. */
export function trendLine(series: readonly StatsPoint[]): (number | null)[] | null {
  const points = series.flatMap(({ val }, x) => (val && val > 0 ? [{ x, y: val }] : []));
  if (points.length < 2) return null;
  const line = straightLine(points);
  return series.map(({ val }, x) => (val && val > 0 ? roundTo(line.at(x), 1) : null));
}

/** Groups the values by month, in their order. */
export function byMonth(series: readonly StatsPoint[]): [month: string, points: StatsPoint[]][] {
  const months: Record<string, StatsPoint[]> = {};
  for (const point of series) (months[point.date.slice(0, 7)] ??= []).push(point);
  return Object.entries(months);
}

/** Returns the dates that were marked as complete. */
export const completedOf = (dates: readonly DateKey[], days: ReadonlyMap<DateKey, DayDigest>) =>
  new Set(dates.filter((date) => days.get(date)?.completed));

export const seriesCsv = (series: readonly StatsPoint[]) =>
  ['Date,Value', ...series.flatMap(({ date, val }) => (val === null ? [] : `${date},${val}`))].join(
    '\n',
  );
