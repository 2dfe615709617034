import { DAY, MINUTE } from '@/domain/lengths-of-time';

const MINUTES_A_DAY = DAY / MINUTE;

/** The lowest and the highest possible value of each metric. */
const LIMITS: [least: number, most: number, metrics: string[]][] = [
  [0, 200_000, ['steps']],
  [0, 1000, ['distance_km', 'floors']],
  [300, 20_000, ['calories_out', 'basal_metabolic_rate']],
  [0, MINUTES_A_DAY, ['active_minutes']],
  // Hard minutes count double.
  [0, 2 * MINUTES_A_DAY, ['active_zone_minutes']],
  [1, MINUTES_A_DAY, ['sleep_duration_min']],
  [
    0,
    MINUTES_A_DAY,
    [
      'sleep_deep_min',
      'sleep_light_min',
      'sleep_rem_min',
      'sleep_wake_min',
      'sleep_start_min',
      'sleep_end_min',
      'sleep_restlessness_min',
      'sleep_interruptions_min',
      'sleep_full_awakenings',
      'sleep_time_to_fall_asleep_min',
      'sleep_sound_sleep_min',
    ],
  ],
  [0, 100, ['sleep_efficiency', 'sleep_score', 'nerve_health_score']],
  [20, 250, ['avg_heart_rate', 'resting_hr', 'ecg_heart_rate']],
  [1, 400, ['hrv_daily_rmssd']],
  [50, 100, ['spo2_avg']],
  [4, 60, ['respiratory_rate']],
  [-15, 15, ['skin_temp_variation']],
  [5, 100, ['vo2_max']],
  [2, 600, ['weight_kg']],
  [1, 90, ['body_fat_pct', 'body_water_pct']],
  [0.1, 120, ['vascular_age', 'metabolic_age']],
  [0.5, 40, ['pulse_wave_velocity']],
  [0, 1, ['ecg_afib']],
];
const known = new Map(
  LIMITS.flatMap(([least, most, metrics]) =>
    metrics.map((metric) => [metric, { least, most }] as const),
  ),
);
/** The limits of all other metrics: parts of a body in kilograms, and indexes. */
const USUAL = { least: 0, most: 600 };

/**
 * Returns whether somebody can have such a value. A device may be wrong, or a field may have got
 * another meaning, and neither must become part of somebody's history.
 */
export function isPossible(metric: string, value: number | undefined): value is number {
  const { least, most } = known.get(metric) ?? USUAL;
  return value !== undefined && Number.isFinite(value) && value >= least && value <= most;
}
