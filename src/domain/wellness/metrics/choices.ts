/*
 * Holds the metrics offered for each source and turns taps on them into the saved setting. A
 * choice takes its name from its card where it has one, and otherwise from a small table of extra
 * names. The setting is one list of ids for all sources, so switching off the steps hides them
 * whichever source they come from.
 */
import { toggled } from '../../lists';
import type { TextKey } from '../../text-key';
import { WELLNESS_METRICS } from './index';

/** The metrics that a person can choose for each source, in this order. */
export const METRIC_CHOICES = {
  fitbit: [
    'active_minutes',
    'active_zone_minutes',
    'calories_out',
    'sleep_deep_min',
    'distance_km',
    'floors',
    'hrv_daily_rmssd',
    'sleep_light_min',
    'sleep_rem_min',
    'respiratory_rate',
    'resting_hr',
    'sleep_duration_min',
    'sleep_efficiency',
    'skin_temp_variation',
    'sleep_score',
    'spo2_avg',
    'steps',
    'vo2_max',
    'sleep_wake_min',
  ],
  garmin: [
    'active_minutes',
    'body_battery_high',
    'body_battery_low',
    'calories_out',
    'sleep_deep_min',
    'distance_km',
    'floors',
    'hrv_daily_rmssd',
    'sleep_light_min',
    'max_hr',
    'moderate_intensity_min',
    'sleep_rem_min',
    'respiratory_rate',
    'resting_hr',
    'sleep_duration_min',
    'sleep_score',
    'spo2_avg',
    'steps',
    'stress_avg',
    'vigorous_intensity_min',
    'sleep_wake_min',
  ],
  withings: [
    'ecg_afib',
    'basal_metabolic_rate',
    'body_fat_pct',
    'body_water_pct',
    'bone_mass_kg',
    'eda_feet',
    'ecg_heart_rate',
    'extracellular_water_kg',
    'fat_mass_kg',
    'intracellular_water_kg',
    'lean_mass_kg',
    'metabolic_age',
    'muscle_mass_kg',
    'nerve_health_score',
    'pulse_wave_velocity',
    'segmental_analysis',
    'vascular_age',
    'visceral_fat',
    'visceral_fat_index',
    'weight_kg',
  ],
  health_connect: [
    'active_calories',
    'active_minutes',
    'avg_heart_rate',
    'basal_metabolic_rate',
    'blood_pressure_systolic',
    'blood_pressure_diastolic',
    'body_fat_pct',
    'body_temperature',
    'bone_mass_kg',
    'calories_out',
    'distance_km',
    'floors',
    'lean_mass_kg',
    'resting_hr',
    'respiratory_rate',
    'sleep_duration_min',
    'sleep_deep_min',
    'sleep_light_min',
    'sleep_rem_min',
    'sleep_wake_min',
    'spo2_avg',
    'steps',
    'vo2_max',
    'water_ml',
    'weight_kg',
  ],
} as const;

/**
 * The union of all ids above. It depends on the lists being constant: otherwise it would be just
 * string, and a misspelt id would go unnoticed in the table of names.
 */
type Choice = (typeof METRIC_CHOICES)[keyof typeof METRIC_CHOICES][number];

/** The names of choices that have no card. One of them stands for a whole table. */
const OTHERS: Partial<Record<Choice, TextKey>> = {
  segmental_analysis: 'wellness_deep.segmental_analysis',
  active_calories: 'wellness_metrics.active_calories',
  blood_pressure_systolic: 'wellness_metrics.blood_pressure_systolic',
  blood_pressure_diastolic: 'wellness_metrics.blood_pressure_diastolic',
  body_temperature: 'wellness_metrics.body_temperature',
  water_ml: 'wellness_metrics.water_ml',
};

/** The name on the button that shows or hides a metric. */
export function chipOf(id: Choice): TextKey {
  const metric = WELLNESS_METRICS.find((one) => one.id === id);
  // The short name is optional, so "steps" falls back to the label of its card. An id without a
  // card must have an entry in the other table, which the compiler does not enforce.
  return metric ? (metric.chip ?? metric.label) : OTHERS[id]!;
}

/** The setting after a tap on a metric. As long as nothing was chosen, all metrics are shown. */
export function toggleVisibleMetric(chosen: readonly string[] | null, id: string): string[] {
  // Several sources share ids, such as "steps", and the set keeps each one once, at its first
  // place.
  const before = chosen ?? [...new Set(Object.values(METRIC_CHOICES).flat())];
  // An id that is switched on again goes to the end, which does not move its card. An empty list
  // is not the same as null: it hides metrics instead of showing all.
  return toggled(before, id);
}
