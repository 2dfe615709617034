/*
 * Describes the activity cards as plain data. The list of all metrics turns each key into the
 * metric's id, under which the day's value is looked up, and fills in Fitbit, Garmin and the phone
 * where a row names no sources.
 */
import type { MetricRow } from './row';

/**
 * The order of the rows is the order of the cards. Distance and energy have no unit here because
 * their formats return one that follows the person's settings. Rows without a format are rounded
 * to whole numbers.
 */
export const ACTIVITY: Record<string, MetricRow> = {
  steps: {
    label: 'wellness_deep.steps',
    unit: 'steps',
    icon: 'directions_walk',
    fmt: 'grouped',
    desc: 'wellness_tips.steps',
  },
  distance_km: {
    label: 'wellness_deep.distance',
    icon: 'straighten',
    fmt: 'distance',
    desc: 'wellness_tips.distance_km',
  },
  floors: {
    label: 'wellness_metrics.floors',
    unit: 'floors',
    icon: 'stairs',
    chip: 'wellness_metrics.floors_short',
    desc: 'wellness_tips.floors',
  },
  active_minutes: {
    label: 'wellness_metrics.active_minutes',
    unit: 'min',
    icon: 'timer',
    chip: 'wellness_metrics.active_minutes_short',
    desc: 'wellness_tips.active_minutes',
  },
  calories_out: {
    label: 'diary.activity.field_kcal',
    icon: 'local_fire_department',
    fmt: 'energy',
    chip: 'nutrients.calories',
    desc: 'wellness_tips.calories_out',
  },
  active_zone_minutes: {
    label: 'wellness_metrics.active_zone_minutes',
    unit: 'min',
    icon: 'local_fire_department',
    sources: ['fitbit'],
    desc: 'wellness_tips.active_zone_minutes',
  },
  moderate_intensity_min: {
    label: 'wellness_metrics.moderate_intensity_min',
    unit: 'min',
    icon: 'directions_run',
    sources: ['garmin'],
    desc: 'wellness_tips.moderate_intensity_min',
  },
  vigorous_intensity_min: {
    label: 'wellness_metrics.vigorous_intensity_min',
    unit: 'min',
    icon: 'sprint',
    sources: ['garmin'],
    desc: 'wellness_tips.vigorous_intensity_min',
  },
};
