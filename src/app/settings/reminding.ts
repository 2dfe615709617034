/*
 * Combines the stores of all settings that affect reminders into one read-only store, whose value
 * is an object with each setting under its own key. The keys are picked from `settings` once, when
 * the module loads, and their order ties every value to its name.
 */
import { derived, type Readable } from 'svelte/store';
import { PUSH_SERVICE_FIELDS, type PushServiceField } from '@/domain/push-services';
import { settings } from './stores';
import type { StoredSettings } from './table';

const OTHER_KEYS = [
  'language',
  'timezone',
  'mealNames',
  'goals',
  'energyUnit',
  'weightUnit',
  'distUnit',
  'tempUnit',
  'waterUnit',
  'waterGoalMl',
  'calorieGoalMode',
  'calorieGoalFactor',
  'calorieAdjustFromActivity',
  'diaryShowActivity',
  'manualActivityPolicy',
  'fastingEnabled',
  'fastingNotifyOnGoal',
] satisfies (keyof StoredSettings)[];

type ReminderKey =
  | Extract<keyof StoredSettings, `notif${string}` | `weeklySummary${string}`>
  | (typeof OTHER_KEYS)[number]
  | PushServiceField;
export type ReminderSettings = Pick<StoredSettings, ReminderKey>;

/**
 * The compiler doesn't check this filter against `ReminderKey`, so the two have to change
 * together.
 */
const keys = Object.keys(settings).filter(
  (key): key is ReminderKey =>
    /^(notif|weeklySummary)/.test(key) ||
    [...OTHER_KEYS, ...PUSH_SERVICE_FIELDS].some((other) => other === key),
);

/** All settings that decide what somebody is reminded of, in which words, and how. */
export const reminderSettings: Readable<ReminderSettings> = derived(
  keys.map((key): Readable<unknown> => settings[key]),
  (values) => Object.fromEntries(keys.map((key, at) => [key, values[at]])) as ReminderSettings,
);
