import type { MetricRow } from './row';

export const ACTIVITY: Record<string, MetricRow> = {
  steps: {
    label: 'Steps',
    unit: 'steps',
    icon: 'directions_walk',
    fmt: 'grouped',
    desc: 'Total steps taken today.',
  },
  distance_km: {
    label: 'Distance',
    icon: 'straighten',
    fmt: 'distance',
    desc: 'Total distance covered today.',
  },
  floors: {
    label: 'Floors Climbed',
    unit: 'floors',
    icon: 'stairs',
    chip: 'Floors',
    desc: 'Floors climbed based on elevation gain detected by your device.',
  },
  active_minutes: {
    label: 'Active Minutes',
    unit: 'min',
    icon: 'timer',
    chip: 'Active Min',
    desc: 'Time spent at a moderate or higher activity level.',
  },
  calories_out: {
    label: 'Calories Burned',
    icon: 'local_fire_department',
    fmt: 'energy',
    chip: 'Calories',
    desc: 'Total calories burned including your resting metabolic rate.',
  },
  active_zone_minutes: {
    label: 'Active Zone Min',
    unit: 'min',
    icon: 'local_fire_department',
    sources: ['fitbit'],
    desc: 'Minutes spent in Fat Burn, Cardio, or Peak heart rate zones — counts double for Cardio and Peak.',
  },
  moderate_intensity_min: {
    label: 'Moderate Intensity',
    unit: 'min',
    icon: 'directions_run',
    sources: ['garmin'],
    desc: 'Time at moderate intensity (brisk walking, light cycling). WHO recommends 150–300 min/week.',
  },
  vigorous_intensity_min: {
    label: 'Vigorous Intensity',
    unit: 'min',
    icon: 'sprint',
    sources: ['garmin'],
    desc: 'Time at high intensity (running, hard effort). Counts double toward weekly activity targets.',
  },
};
