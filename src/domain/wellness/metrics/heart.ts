import type { MetricRow } from './row';

export const HEART: Record<string, MetricRow> = {
  resting_hr: {
    label: 'Resting Heart Rate',
    unit: 'bpm',
    icon: 'favorite',
    chip: 'Resting HR',
    desc: 'Heart rate when fully at rest. Lower is generally better — a downward trend over time reflects improving cardiovascular fitness.',
  },
  avg_heart_rate: {
    label: 'Average Heart Rate',
    unit: 'bpm',
    icon: 'monitor_heart',
    chip: 'Avg Heart Rate',
    hideIfEmpty: true,
    desc: 'Average heart rate across the day from your wearable. Rises with activity, stress, and elevated body temperature; useful for spotting an unusually high or low day at a glance.',
  },
  spo2_avg: {
    label: 'SpO2',
    unit: '%',
    icon: 'water_drop',
    fmt: 'decimal',
    desc: 'Blood oxygen saturation measured overnight. Healthy range is typically 95–100%. Dips below 90% may indicate sleep apnea.',
  },
  respiratory_rate: {
    label: 'Respiratory Rate',
    unit: 'brpm',
    icon: 'air',
    fmt: 'decimal',
    chip: 'Resp. Rate',
    desc: 'Average breaths per minute during sleep. Normal adult range is 12–20 breaths/min. Elevated values may signal illness or stress.',
  },
  hrv_daily_rmssd: {
    label: 'HRV (RMSSD)',
    unit: 'ms',
    icon: 'monitor_heart',
    fmt: 'decimal',
    chip: 'HRV',
    desc: 'Heart rate variability — the variation between heartbeats. Higher values indicate better recovery and autonomic nervous system balance.',
  },
  skin_temp_variation: {
    label: 'Skin Temp Var.',
    icon: 'thermometer',
    fmt: 'temperature',
    sources: ['fitbit'],
    desc: 'Nightly skin temperature variation from your personal baseline. Elevated readings can indicate illness or hormonal changes.',
  },
  vo2_max: {
    label: 'Cardio Fitness',
    icon: 'fitness_center',
    fmt: 'decimal',
    sources: ['fitbit'],
    desc: 'Estimated VO₂ Max — the maximum oxygen your body can use during exercise. Fitbit shows this as a range (e.g. 39–43 mL/kg/min). A key indicator of long-term cardiovascular health.',
  },
  max_hr: {
    label: 'Max Heart Rate',
    unit: 'bpm',
    icon: 'favorite',
    chip: 'Max HR',
    sources: ['garmin'],
    desc: 'Highest heart rate recorded during the day. Useful for tracking workout intensity and your true max effort.',
  },
};

/** What only one maker measures. */
export const GARMIN_EXTRAS: Record<string, MetricRow> = {
  body_battery_high: {
    label: 'Body Battery (Peak)',
    icon: 'battery_full',
    chip: 'Battery High',
    desc: 'Highest Body Battery level today (0–100). Charges during rest and sleep, drains during activity and stress.',
  },
  body_battery_low: {
    label: 'Body Battery (Low)',
    icon: 'battery_alert',
    chip: 'Battery Low',
    desc: 'Lowest Body Battery level today. If it drops below 20, your body may need rest or recovery.',
  },
  stress_avg: {
    label: 'Avg Stress',
    unit: '/100',
    icon: 'sentiment_stressed',
    chip: 'Stress',
    desc: 'Average stress level from Garmin (0–100). Measured via heart rate variability throughout the day. Lower is calmer.',
  },
};
