/*
 * Describes the cards for heart and breathing, and those for the values that only Garmin delivers.
 * A heart card can show a dash when its source is on but the day has no value. The Garmin cards,
 * like the average heart rate, stay hidden on such a day.
 */
import type { MetricRow } from './row';

/**
 * Rows with their own sources narrow the group's default of Fitbit, Garmin and the phone: with the
 * phone alone, heart rate variability gets no card unless a value exists. The skin temperature is
 * a difference, so its format adds the sign and the unit, and 0.15 becomes "+0.15 °C". For
 * "vo2_max" a range such as "39–43" is shown instead of the number if the day has both.
 */
export const HEART: Record<string, MetricRow> = {
  resting_hr: {
    label: 'wellness_metrics.resting_hr',
    unit: 'bpm',
    icon: 'favorite',
    chip: 'wellness_deep.resting_hr',
    desc: 'wellness_tips.resting_hr',
  },
  avg_heart_rate: {
    label: 'wellness_metrics.avg_heart_rate',
    unit: 'bpm',
    icon: 'monitor_heart',
    chip: 'wellness_metrics.avg_heart_rate_short',
    hideIfEmpty: true,
    desc: 'wellness_tips.avg_heart_rate',
  },
  spo2_avg: {
    label: 'wellness_page.chip.spo2',
    unit: '%',
    icon: 'water_drop',
    fmt: 'decimal',
    desc: 'wellness_tips.spo2_avg',
  },
  respiratory_rate: {
    label: 'wellness_metrics.respiratory_rate',
    unit: 'brpm',
    icon: 'air',
    fmt: 'decimal',
    chip: 'wellness_metrics.respiratory_rate_short',
    desc: 'wellness_tips.respiratory_rate',
  },
  hrv_daily_rmssd: {
    label: 'wellness_metrics.hrv_daily_rmssd',
    unit: 'ms',
    icon: 'monitor_heart',
    fmt: 'decimal',
    chip: 'wellness_metrics.hrv_daily_rmssd_short',
    sources: ['fitbit', 'garmin'],
    desc: 'wellness_tips.hrv_daily_rmssd',
  },
  skin_temp_variation: {
    label: 'wellness_metrics.skin_temp_variation',
    icon: 'thermometer',
    fmt: 'temperature',
    sources: ['fitbit'],
    desc: 'wellness_tips.skin_temp_variation',
  },
  vo2_max: {
    label: 'wellness_metrics.vo2_max',
    icon: 'fitness_center',
    fmt: 'decimal',
    sources: ['fitbit', 'phone'],
    desc: 'wellness_tips.vo2_max',
  },
  max_hr: {
    label: 'wellness_metrics.max_hr',
    unit: 'bpm',
    icon: 'favorite',
    chip: 'wellness_metrics.max_hr_short',
    sources: ['garmin'],
    desc: 'wellness_tips.max_hr',
  },
};

/** Metrics that only Garmin has. */
export const GARMIN_EXTRAS: Record<string, MetricRow> = {
  body_battery_high: {
    label: 'wellness_metrics.body_battery_high',
    icon: 'battery_full',
    chip: 'wellness_metrics.body_battery_high_short',
    desc: 'wellness_tips.body_battery_high',
  },
  body_battery_low: {
    label: 'wellness_metrics.body_battery_low',
    icon: 'battery_alert',
    chip: 'wellness_metrics.body_battery_low_short',
    desc: 'wellness_tips.body_battery_low',
  },
  stress_avg: {
    label: 'wellness_metrics.stress_avg',
    unit: '/100',
    icon: 'sentiment_stressed',
    chip: 'wellness_metrics.stress_avg_short',
    desc: 'wellness_tips.stress_avg',
  },
};
