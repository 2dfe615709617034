import type { MetricRow } from './row';

export const SLEEP: Record<string, MetricRow> = {
  sleep_duration_min: {
    label: 'Sleep Duration',
    icon: 'bedtime',
    fmt: 'sleep',
    desc: 'Total time asleep last night. Adults generally need 7–9 hours.',
  },
  sleep_deep_min: {
    label: 'Deep Sleep',
    icon: 'nights_stay',
    fmt: 'sleep',
    desc: 'Deep (slow-wave) sleep — the most restorative stage. Critical for physical recovery and immune function.',
  },
  sleep_light_min: {
    label: 'Light Sleep',
    icon: 'cloud',
    fmt: 'sleep',
    desc: 'Light sleep is the transition between wakefulness and deeper stages. Makes up the majority of most sleep cycles.',
  },
  sleep_rem_min: {
    label: 'REM Sleep',
    icon: 'psychology',
    fmt: 'sleep',
    desc: 'REM sleep supports memory consolidation, learning, and emotional regulation. Increases in later sleep cycles.',
  },
  sleep_wake_min: {
    label: 'Awake',
    icon: 'wb_twilight',
    fmt: 'sleep',
    chip: 'Wake Time',
    desc: 'Time spent awake or restless during the night. Brief awakenings are normal; frequent ones may signal poor sleep quality.',
  },
  sleep_efficiency: {
    label: 'Sleep Efficiency',
    unit: '%',
    icon: 'battery_charging_full',
    sources: ['fitbit'],
    desc: 'Percentage of time in bed actually spent asleep. Above 85% is generally considered good.',
  },
  sleep_score: {
    label: 'Sleep Score',
    unit: '/100',
    icon: 'star',
    desc: 'Overall sleep quality score out of 100. Factors in duration, sleep stage balance, SpO2, and HRV.',
  },
};

/** How the night went, worked out from its stages. */
export const SLEEP_QUALITY: Record<string, MetricRow> = {
  sleep_time_to_fall_asleep_min: {
    label: 'Time to Sound Sleep',
    unit: 'min',
    icon: 'snooze',
    desc: 'How long it took to settle into deep sleep after first falling asleep. Lower is generally better.',
  },
  sleep_sound_sleep_min: {
    label: 'Sound Sleep',
    icon: 'self_improvement',
    fmt: 'hours',
    desc: "Longest stretch of uninterrupted sleep (LIGHT, DEEP, and REM with no wake events). Approximation of Fitbit's Sound Sleep metric — Fitbit's exact algorithm is proprietary and may use motion data the API does not expose.",
  },
  sleep_restlessness_min: {
    label: 'Restlessness',
    unit: 'min',
    icon: 'vibration',
    desc: "Brief stirring during the night — short AWAKE segments under 5 minutes. Approximation of Fitbit's Restlessness metric, which also incorporates motion data the API does not expose.",
  },
  sleep_interruptions_min: {
    label: 'Interruptions',
    unit: 'min',
    icon: 'pause_circle',
    desc: "Wake events of 5 minutes or longer that you're likely to remember. Card shows total minutes and the count of awakenings.",
  },
  sleep_full_awakenings: {
    label: 'Full Awakenings',
    icon: 'notifications_active',
    hideTile: true,
    desc: 'Number of distinct wake events of 5 minutes or longer. Shown alongside Interruptions on the same card.',
  },
};
