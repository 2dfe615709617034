import { addDays, noonOf } from './dates';
import type { Readings } from './readings';
import type { DateKey } from './records';

/** How many days the export looks back, today included. */
export const CALIBRATION_DAYS = 30;
const WEEKDAYS = ['Sun', 'Mon', 'Tue', 'Wed', 'Thu', 'Fri', 'Sat'];
/**
 * Days without any of these values are left out of the export, because they can't help to check a
 * score.
 */
const TELLING = ['fitbit_sleep_actual', 'sleep_calc', 'garmin_sleep', 'hrv', 'rhr'] as const;

type Value = number | null;

function dayOf(readings: Readings, date: DateKey) {
  const fitbit = (metric: string): Value => readings.fitbit?.[date]?.[metric] ?? null;
  const garmin = (metric: string): Value => readings.garmin?.[date]?.[metric] ?? null;
  const either = (metric: string) => fitbit(metric) ?? garmin(metric);
  /** Returns the score that the app has computed, unless the device has one of its own. */
  const computed = (score: string) => (fitbit(`${score}_actual`) ? null : fitbit(score));
  return {
    fitbit_sleep_actual: fitbit('sleep_score_actual'),
    fitbit_readiness_actual: fitbit('readiness_score_actual'),
    fitbit_stress_actual: fitbit('stress_score_actual'),
    sleep_calc: computed('sleep_score'),
    readiness_calc: computed('readiness_score'),
    stress_calc: computed('stress_score'),
    garmin_sleep: garmin('sleep_score'),
    garmin_stress: garmin('stress_avg'),
    hrv: either('hrv_daily_rmssd'),
    rhr: either('resting_hr'),
    sleep_min: either('sleep_duration_min'),
    deep_min: either('sleep_deep_min'),
    rem_min: either('sleep_rem_min'),
    efficiency: fitbit('sleep_efficiency'),
    spo2: fitbit('spo2_avg'),
    calories_out: either('calories_out'),
  };
}

interface About {
  readings: Readings;
  /** Today's date in the person's time zone. */
  today: DateKey;
  exportedAt: DateKey;
  device: string;
  appVersion: string;
}

/**
 * Exports a month of the app's scores beside those of the person's devices, without names or the
 * dates of the days.
 */
export function calibrationExport({ readings, today, exportedAt, device, appVersion }: About) {
  const days = Array.from({ length: CALIBRATION_DAYS }, (_, place) => {
    const date = addDays(today, place + 1 - CALIBRATION_DAYS);
    const dayOfWeek = WEEKDAYS[noonOf(date).getDay()];
    return { dayIndex: place + 1, dayOfWeek, ...dayOf(readings, date) };
  });
  return {
    version: 1,
    exportedAt,
    device: device.trim() || '(unspecified)',
    appVersion,
    days: days.filter((day) => TELLING.some((field) => day[field] !== null)),
  };
}
