/*
 * Describes the cards for body composition and for the further results of scales, as two tables
 * that become two groups of metrics. Withings is the source of both groups unless a row names its
 * own. Cards of the first group can show a dash on a day without a value, while those of the
 * second appear only on days that have one. A metric with an older value counts as measurable even
 * if none of its sources is on.
 */
import type { MetricRow } from './row';

/**
 * A row's sources replace those of the group instead of adding to them, so a metric that the phone
 * can measure as well must name Withings again. Without it, somebody with only Withings would lose
 * the card until a value exists. Masses are stored in kilograms and need no unit here, because the
 * weight format returns it: 80 is shown as "80.0 kg" or "176.4 lbs". A fixed unit would be ignored
 * there. Visceral fat has neither, so it is shown as a bare number with one decimal.
 */
export const BODY: Record<string, MetricRow> = {
  weight_kg: {
    label: 'body.weight',
    icon: 'monitor_weight',
    fmt: 'weight',
    sources: ['withings', 'phone'],
    desc: 'wellness_tips.weight_kg',
  },
  body_fat_pct: {
    label: 'wellness_metrics.body_fat_pct',
    unit: '%',
    icon: 'percent',
    fmt: 'decimal',
    sources: ['withings', 'phone'],
    desc: 'wellness_tips.body_fat_pct',
  },
  muscle_mass_kg: {
    label: 'wellness_metrics.muscle_mass_kg',
    icon: 'fitness_center',
    fmt: 'weight',
    desc: 'wellness_tips.muscle_mass_kg',
  },
  bone_mass_kg: {
    label: 'wellness_metrics.bone_mass_kg',
    icon: 'emergency',
    fmt: 'weight',
    sources: ['withings', 'phone'],
    desc: 'wellness_tips.bone_mass_kg',
  },
  body_water_pct: {
    label: 'wellness_metrics.body_water_pct',
    unit: '%',
    icon: 'water_drop',
    fmt: 'decimal',
    desc: 'wellness_tips.body_water_pct',
  },
  lean_mass_kg: {
    label: 'wellness_metrics.lean_mass_kg',
    icon: 'person',
    fmt: 'weight',
    sources: ['withings', 'phone'],
    desc: 'wellness_tips.lean_mass_kg',
  },
  fat_mass_kg: {
    label: 'wellness_metrics.fat_mass_kg',
    icon: 'scale',
    fmt: 'weight',
    desc: 'wellness_tips.fat_mass_kg',
  },
  visceral_fat: {
    label: 'wellness_metrics.visceral_fat',
    icon: 'favorite_border',
    fmt: 'decimal',
    desc: 'wellness_tips.visceral_fat',
  },
  visceral_fat_index: {
    label: 'wellness_metrics.visceral_fat_index',
    icon: 'favorite_border',
    fmt: 'decimal',
    desc: 'wellness_tips.visceral_fat_index',
  },
  extracellular_water_kg: {
    label: 'wellness_metrics.extracellular_water_kg',
    icon: 'water_drop',
    fmt: 'weight',
    chip: 'wellness_metrics.extracellular_water_kg_short',
    desc: 'wellness_tips.extracellular_water_kg',
  },
  intracellular_water_kg: {
    label: 'wellness_metrics.intracellular_water_kg',
    icon: 'water_drop',
    fmt: 'weight',
    chip: 'wellness_metrics.intracellular_water_kg_short',
    desc: 'wellness_tips.intracellular_water_kg',
  },
};

/** Results of scales with additional sensors. */
export const BODY_SCAN: Record<string, MetricRow> = {
  vascular_age: {
    label: 'wellness_metrics.vascular_age',
    unit: 'yrs',
    icon: 'cardiology',
    desc: 'wellness_tips.vascular_age',
  },
  metabolic_age: {
    label: 'wellness_metrics.metabolic_age',
    unit: 'yrs',
    icon: 'trending_up',
    desc: 'wellness_tips.metabolic_age',
  },
  basal_metabolic_rate: {
    label: 'wellness_metrics.basal_metabolic_rate',
    unit: 'kcal/day',
    icon: 'local_fire_department',
    fmt: 'grouped',
    sources: ['withings', 'phone'],
    desc: 'wellness_tips.basal_metabolic_rate',
  },
  nerve_health_score: {
    label: 'wellness_metrics.nerve_health_score',
    unit: '/100',
    icon: 'neurology',
    chip: 'wellness_metrics.nerve_health_score_short',
    desc: 'wellness_tips.nerve_health_score',
  },
  eda_feet: {
    label: 'wellness_metrics.eda_feet',
    unit: 'µS',
    icon: 'neurology',
    fmt: 'decimal',
    chip: 'wellness_metrics.eda_feet_short',
    desc: 'wellness_tips.eda_feet',
  },
  pulse_wave_velocity: {
    label: 'wellness_metrics.pulse_wave_velocity',
    unit: 'm/s',
    icon: 'show_chart',
    fmt: 'decimal',
    chip: 'wellness_metrics.pulse_wave_velocity_short',
    desc: 'wellness_tips.pulse_wave_velocity',
  },
  ecg_heart_rate: {
    label: 'wellness_metrics.ecg_heart_rate',
    unit: 'bpm',
    icon: 'ecg_heart',
    desc: 'wellness_tips.ecg_heart_rate',
  },
  ecg_afib: {
    label: 'wellness_metrics.ecg_afib',
    icon: 'ecg',
    fmt: 'afib',
    chip: 'wellness_metrics.ecg_afib_short',
    desc: 'wellness_tips.ecg_afib',
  },
};
