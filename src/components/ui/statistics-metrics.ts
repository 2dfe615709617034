/*
 * Combines six settings stores into one derived store holding what `metricsFor` returns for their
 * values. The callback takes the values by position, so its parameters must stay in the same order
 * as the list of stores.
 */
import { derived } from 'svelte/store';
import { fitbitFamilyEnabled, settings } from '@/app/settings';
import { metricsFor } from '@/domain/statistics-metrics';

const { garminEnabled, hiddenBodyStats, waterShowInStats, wellnessMetrics, withingsEnabled } =
  settings;

/** The metrics that the statistics can show this person, in the usual order. */
export const statsMetrics = derived(
  [
    hiddenBodyStats,
    waterShowInStats,
    wellnessMetrics,
    fitbitFamilyEnabled,
    garminEnabled,
    withingsEnabled,
  ],
  ([hidden, water, wellness, fitbitFamily, garmin, withings]) =>
    metricsFor({
      hiddenBodyStats: hidden,
      waterShowInStats: water,
      wellnessMetrics: wellness,
      fitbitFamily,
      garmin,
      withings,
    }),
);
