import { BODY_MEASUREMENTS } from './body-measurements';
import { NUTRIMENTS } from './nutrients';

/** One thing that the statistics chart day by day. */
export interface StatsMetric {
  /** Kept in the settings, and part of addresses and file names. */
  key: string;
  kind: 'nutrient' | 'body' | 'water' | 'wellness';
  label: string;
  /** For a chip, where the label is too long or says the unit twice. */
  short?: string;
  /** The setting that tells the unit, or the unit itself. */
  unit: string;
  /** What wearables and scales call the reading that it is made from. */
  reading?: string;
  from?: 'trackers' | 'scales';
  /** Grows until the day ends, so today's value says little. */
  grows?: boolean;
}

const wellness = (
  key: string,
  label: string,
  unit: string,
  reading: string,
  more: Partial<StatsMetric> = {},
): StatsMetric => ({ key, kind: 'wellness', label, unit, reading, from: 'trackers', ...more });

/** Readings that come from scales, too; a person's own entry stands in where there is none. */
const SCALES: Record<string, Partial<StatsMetric>> = {
  weight: { reading: 'weight_kg' },
  body_fat: { reading: 'body_fat_pct', short: 'Body Fat' },
  body_water: { reading: 'body_water_pct', short: 'Body Water' },
};

/** Every metric there is, in the usual order. */
export const STATS_METRICS: readonly StatsMetric[] = [
  ...NUTRIMENTS.filter((one) => one.default).map(({ id, label, unit }): StatsMetric => ({
    key: id,
    kind: 'nutrient',
    label,
    unit: id === 'calories' ? 'energyUnit' : unit,
    grows: true,
  })),
  ...BODY_MEASUREMENTS.map(({ id, label, unit }): StatsMetric => ({
    key: id,
    kind: 'body',
    label,
    unit,
    ...SCALES[id],
  })),
  { key: 'water', kind: 'water', label: 'Water', unit: 'waterUnit', grows: true },
  wellness('hv_steps', 'Steps', 'steps', 'steps', { grows: true }),
  wellness('hv_active', 'Active Minutes', 'min', 'active_minutes', {
    short: 'Active Min.',
    grows: true,
  }),
  wellness('hv_sleep', 'Sleep', 'hr', 'sleep_duration_min'),
  wellness('hv_rhr', 'Resting HR', 'bpm', 'resting_hr'),
  wellness('hv_hrv', 'HRV', 'ms', 'hrv_daily_rmssd'),
  wellness('hv_spo2', 'SpO2', '%', 'spo2_avg'),
  wellness('hv_muscle', 'Muscle Mass', 'weightUnit', 'muscle_mass_kg', { from: 'scales' }),
];

/** What a person measures and wants to see, as their settings tell it. */
export interface Measured {
  hiddenBodyStats: readonly string[];
  waterShowInStats: boolean;
  /** null stands for all. */
  wellnessMetrics: readonly string[] | null;
  fitbitFamily: boolean;
  garmin: boolean;
  withings: boolean;
}

/** The metrics that have something to show for this person. */
export function metricsFor(person: Measured): StatsMetric[] {
  const sources = {
    trackers: person.fitbitFamily || person.garmin,
    scales: person.fitbitFamily || person.withings,
  };
  return STATS_METRICS.filter(({ key, kind, reading, from }) => {
    if (kind === 'body') return !person.hiddenBodyStats.includes(key);
    if (kind === 'water') return person.waterShowInStats;
    if (kind === 'nutrient') return true;
    return sources[from!] && (person.wellnessMetrics?.includes(reading!) ?? true);
  });
}
