/*
 * Describes the sleep metrics as data, in two tables keyed by the id under which a value is
 * stored. `sleepNightMetrics` returns five of the ids in the first table and all of those in the
 * second, so a key that is renamed only here no longer matches its value. The first table's
 * efficiency and score aren't computed there; their rows name the sources that deliver them.
 */
import type { MetricRow } from './row';

/**
 * Keys can be any string, so the compiler doesn't report a misspelled id. The rows with the
 * `sleep` format have no `unit`, since that format brings its own words. Efficiency and score have
 * a `unit` but no `fmt`, which makes them whole numbers.
 */
export const SLEEP: Record<string, MetricRow> = {
  sleep_duration_min: {
    label: 'wellness_metrics.sleep_duration_min',
    icon: 'bedtime',
    fmt: 'sleep',
    desc: 'wellness_tips.sleep_duration_min',
  },
  sleep_deep_min: {
    label: 'wellness_metrics.sleep_deep_min',
    icon: 'nights_stay',
    fmt: 'sleep',
    desc: 'wellness_tips.sleep_deep_min',
  },
  sleep_light_min: {
    label: 'wellness_metrics.sleep_light_min',
    icon: 'cloud',
    fmt: 'sleep',
    desc: 'wellness_tips.sleep_light_min',
  },
  sleep_rem_min: {
    label: 'wellness_metrics.sleep_rem_min',
    icon: 'psychology',
    fmt: 'sleep',
    desc: 'wellness_tips.sleep_rem_min',
  },
  sleep_wake_min: {
    label: 'wellness_metrics.sleep_wake_min',
    icon: 'wb_twilight',
    fmt: 'sleep',
    chip: 'wellness_metrics.sleep_wake_min_short',
    desc: 'wellness_tips.sleep_wake_min',
  },
  sleep_efficiency: {
    label: 'wellness_metrics.sleep_efficiency',
    unit: '%',
    icon: 'battery_charging_full',
    sources: ['fitbit'],
    desc: 'wellness_tips.sleep_efficiency',
  },
  sleep_score: {
    label: 'wellness_metrics.sleep_score',
    unit: '/100',
    icon: 'star',
    sources: ['fitbit', 'garmin'],
    desc: 'wellness_tips.sleep_score',
  },
};

/** The quality of the night, computed from its stages. */
export const SLEEP_QUALITY: Record<string, MetricRow> = {
  sleep_time_to_fall_asleep_min: {
    label: 'wellness_metrics.sleep_time_to_fall_asleep_min',
    unit: 'min',
    icon: 'snooze',
    desc: 'wellness_tips.sleep_time_to_fall_asleep_min',
  },
  sleep_sound_sleep_min: {
    label: 'wellness_metrics.sleep_sound_sleep_min',
    icon: 'self_improvement',
    fmt: 'hours',
    desc: 'wellness_tips.sleep_sound_sleep_min',
  },
  sleep_restlessness_min: {
    label: 'wellness_metrics.sleep_restlessness_min',
    unit: 'min',
    icon: 'vibration',
    desc: 'wellness_tips.sleep_restlessness_min',
  },
  sleep_interruptions_min: {
    label: 'wellness_metrics.sleep_interruptions_min',
    unit: 'min',
    icon: 'pause_circle',
    desc: 'wellness_tips.sleep_interruptions_min',
  },
  sleep_full_awakenings: {
    label: 'wellness_metrics.sleep_full_awakenings',
    icon: 'notifications_active',
    hideTile: true,
    desc: 'wellness_tips.sleep_full_awakenings',
  },
};
