import { derived } from 'svelte/store';
import { settings } from '@/app/settings';
import { statsMetrics } from '@/components/ui/statistics-metrics';

/** The keys of the metrics that the statistics show this person. */
export const trends = derived(
  [statsMetrics, settings.statsHiddenMetrics],
  ([metrics, hidden]) => new Set(metrics.flatMap(({ key }) => (hidden.includes(key) ? [] : [key]))),
);
