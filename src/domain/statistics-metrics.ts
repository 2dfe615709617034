import { roundTo } from './arithmetic';
import { BODY_MEASUREMENTS } from './body-measurements';
import { bodyStatValue, convertWeight } from './body-stats';
import type { DayDigest } from './day-digest';
import { NUTRIMENTS } from './nutrients';
import { Nutrition } from './nutrition';
import type { TextKey } from './text-key';
import { waterFromMl, type WaterUnit } from './water';

export interface StatsUnits {
  energyUnit: string;
  weightUnit: string;
  lengthUnit: string;
  waterUnit: WaterUnit;
}
type InUnits = (value: number, units: StatsUnits) => number;

/** Something that the statistics show day by day. */
export interface StatsMetric {
  /** Used in the settings, in addresses and in file names. */
  key: string;
  kind: 'nutrient' | 'body' | 'water' | 'wellness';
  label: TextKey;
  /** A shorter label for small buttons. */
  short?: TextKey;
  /** The setting that contains the unit, or the unit itself. */
  unit: string;
  /** Returns the logged value of a day in the person's units, or null. */
  logged?(day: DayDigest, units: StatsUnits): number | null;
  /** The name of the measurement from watches or scales. It counts more than what was logged. */
  reading?: string;
  from?: 'trackers' | 'scales';
  /** Converts a value from the unit in which it is stored to the person's. */
  inUnits?: InUnits;
  /** Whether the value grows during the day, so that today's isn't final. */
  grows?: boolean;
}

const energy: InUnits = (kcal, { energyUnit }) =>
  energyUnit === 'kJ' ? Nutrition.kcalToKj(kcal) : kcal;
const weight: InUnits = (kilograms, { weightUnit }) => convertWeight(kilograms, 'kg', weightUnit);
const hours: InUnits = (minutes) => roundTo(minutes / 60, 1);

const nutrient = (key: string, label: TextKey, unit: string, inUnits?: InUnits): StatsMetric => ({
  key,
  kind: 'nutrient',
  label,
  unit,
  inUnits,
  grows: true,
  logged({ items, nutrition }, units) {
    const value = nutrition[key] ?? 0;
    return items ? roundTo(inUnits?.(value, units) ?? value, 1) : null;
  },
});

const wellness = (
  key: string,
  label: TextKey,
  unit: string,
  reading: string,
  more: Partial<StatsMetric> = {},
): StatsMetric => ({ key, kind: 'wellness', label, unit, reading, from: 'trackers', ...more });

/** Metrics that scales measure, too. If there is no measurement, the person's own entry counts. */
const SCALES: Record<string, Partial<StatsMetric>> = {
  weight: { reading: 'weight_kg', inUnits: weight },
  body_fat: { reading: 'body_fat_pct', short: 'wellness_metrics.body_fat_pct' },
  body_water: { reading: 'body_water_pct', short: 'wellness_metrics.body_water_pct' },
};

/** All metrics in the usual order. */
export const STATS_METRICS: readonly StatsMetric[] = [
  ...NUTRIMENTS.filter((one) => one.default).map(({ id, label, unit }) =>
    id === 'calories' ? nutrient(id, label, 'energyUnit', energy) : nutrient(id, label, unit),
  ),
  ...BODY_MEASUREMENTS.map(({ id, label, unit }): StatsMetric => ({
    key: id,
    kind: 'body',
    label,
    unit,
    logged: ({ body }, { weightUnit, lengthUnit }) =>
      bodyStatValue(body, id, weightUnit, lengthUnit),
    ...SCALES[id],
  })),
  {
    key: 'water',
    kind: 'water',
    label: 'diary_deep.water',
    unit: 'waterUnit',
    grows: true,
    logged: ({ water }, { waterUnit }) => (water ? waterFromMl(water, waterUnit) : null),
  },
  wellness('hv_steps', 'wellness_deep.steps', 'steps', 'steps', { grows: true }),
  wellness('hv_active', 'wellness_metrics.active_minutes', 'min', 'active_minutes', {
    short: 'statistics_page.active_minutes_short',
    grows: true,
  }),
  wellness('hv_sleep', 'wellness_deep.sleep', 'hr', 'sleep_duration_min', { inUnits: hours }),
  wellness('hv_rhr', 'wellness_deep.resting_hr', 'bpm', 'resting_hr'),
  wellness('hv_hrv', 'wellness_metrics.hrv_daily_rmssd_short', 'ms', 'hrv_daily_rmssd'),
  wellness('hv_spo2', 'wellness_page.chip.spo2', '%', 'spo2_avg'),
  wellness('hv_muscle', 'wellness_metrics.muscle_mass_kg', 'weightUnit', 'muscle_mass_kg', {
    from: 'scales',
    inUnits: weight,
  }),
];

/** What a person measures and wants to see, from their settings. */
export interface MeasuringPerson {
  hiddenBodyStats: readonly string[];
  waterShowInStats: boolean;
  /** Null means all. */
  wellnessMetrics: readonly string[] | null;
  fitbitFamily: boolean;
  garmin: boolean;
  withings: boolean;
}

/** Returns the metrics that this person can have values for. */
export function metricsFor(person: MeasuringPerson): StatsMetric[] {
  const sources = {
    trackers: person.fitbitFamily || person.garmin,
    scales: person.fitbitFamily || person.withings,
  };
  return STATS_METRICS.filter(({ key, kind, reading, from }) => {
    if (kind === 'body') return !person.hiddenBodyStats.includes(key);
    if (kind === 'water') return person.waterShowInStats;
    return !from || (sources[from] && (person.wellnessMetrics?.includes(reading!) ?? true));
  });
}
