import { DAY, MINUTE } from '@/domain/lengths-of-time';
import type { TextKey } from '@/i18n';

/** The numbers of days that one manual sync can load. Long ranges have a warning sign. */
export const SYNC_RANGES: [days: number, label: TextKey][] = [
  [1, 'settings.users.session_1d'],
  [7, 'settings_wellness.ranges.week'],
  [30, 'settings_wellness.ranges.month'],
  [90, 'settings_wellness.ranges.months_3'],
  [180, 'settings_wellness.ranges.months_6'],
  [365, 'settings_wellness.ranges.year'],
];

/** Returns a typed number of days, but at least 1 and at most `most`. */
export const daysTyped = (text: string, most: number) =>
  Math.min(most, Math.max(1, Number.parseInt(text) || 1));

/** Minutes between two syncs. */
export const DAILY = DAY / MINUTE;
export const SYNC_INTERVALS: [minutes: number, label: TextKey][] = [
  [30, 'settings_wellness.intervals.min_30'],
  [60, 'settings_wellness.intervals.hour'],
  [120, 'settings_notifications.reminders.interval_2h'],
  [180, 'settings_notifications.reminders.interval_3h'],
  [360, 'settings_wellness.intervals.hours_6'],
  [720, 'settings_wellness.intervals.hours_12'],
  [DAILY, 'settings_wellness.intervals.day'],
];
