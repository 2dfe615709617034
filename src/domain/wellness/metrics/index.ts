import { STATS_METRICS } from '../../statistics-metrics';
import { ACTIVITY } from './activity';
import { BODY, BODY_SCAN } from './body';
import { GARMIN_EXTRAS, HEART } from './heart';
import type { MetricRow, MetricSource } from './row';
import { SLEEP, SLEEP_QUALITY } from './sleep';

export type MetricGroup =
  'activity' | 'sleep' | 'sleep_quality' | 'heart' | 'garmin' | 'body' | 'body_scan';

export interface WellnessMetric extends MetricRow {
  id: string;
  group: MetricGroup;
  /** The metric of the statistics that shows its trend, if one does. */
  trend?: string;
}

const trendOf = (id: string) =>
  STATS_METRICS.find(({ reading, from }) => from === 'trackers' && reading === id)?.key;

const group = (
  name: MetricGroup,
  rows: Record<string, MetricRow>,
  sources: readonly MetricSource[],
) =>
  Object.entries(rows).map(([id, row]): WellnessMetric => ({
    id,
    group: name,
    trend: trendOf(id),
    sources,
    ...row,
  }));

/** All metrics with a card, in the usual order. */
export const WELLNESS_METRICS: readonly WellnessMetric[] = [
  ...group('activity', ACTIVITY, ['fitbit', 'garmin', 'phone']),
  ...group('sleep', SLEEP, ['fitbit', 'garmin', 'phone']),
  ...group('sleep_quality', SLEEP_QUALITY, ['fitbit', 'phone']),
  ...group('heart', HEART, ['fitbit', 'garmin', 'phone']),
  ...group('garmin', GARMIN_EXTRAS, ['garmin']),
  ...group('body', BODY, ['withings']),
  ...group('body_scan', BODY_SCAN, ['withings']),
];

/** What a person has switched on and wants to see. */
export interface Wearer extends Readonly<Record<MetricSource, boolean>> {
  /** Null means all. */
  wellnessMetrics: readonly string[] | null;
  /** A value of each metric that has any, even if no source that is on delivers more. */
  measured: Readonly<Record<string, number>>;
}

export const metricVisible = (id: string, { wellnessMetrics }: Pick<Wearer, 'wellnessMetrics'>) =>
  wellnessMetrics?.includes(id) ?? true;

/** Whether somebody can have values of a metric. */
const isMeasurable = ({ id, sources }: WellnessMetric, wearer: Wearer): boolean =>
  wearer.measured[id] !== undefined || !!sources?.some((source) => wearer[source]);

/** Cards of these groups appear only when they have a value. Others show a dash. */
const ONLY_WITH_VALUE: readonly MetricGroup[] = ['garmin', 'body_scan'];

/** Returns the cards of a group for a person and a day. */
export const cardsOf = (name: MetricGroup, wearer: Wearer, day: Record<string, number>) =>
  WELLNESS_METRICS.filter((metric) => {
    const { id, group, hideTile, hideIfEmpty } = metric;
    const isKnown = day[id] !== undefined;
    if (group !== name || hideTile || !(isKnown || isMeasurable(metric, wearer))) return false;
    const needsValue = hideIfEmpty || ONLY_WITH_VALUE.includes(group);
    if (needsValue && !isKnown) return false;
    // The settings have no switches for these metrics.
    return group === 'sleep_quality' || metricVisible(id, wearer);
  });
