import { clamp } from './figures';

interface Night {
  sleep_duration_min?: number;
  sleep_deep_min?: number;
  sleep_rem_min?: number;
  spo2_avg?: number;
  hrv_daily_rmssd?: number;
}

/** Returns a share from 0 to 1: 0 if the value is at `none` or beyond, and 1 at `whole`. */
const between = (none: number, whole: number, value: number) =>
  clamp((value - none) / (whole - none), 0, 1);

/**
 * Returns a score for a night from 0 to 100, for watches that have none of their own. It depends on
 * the length of the night, the shares of deep and REM sleep, the oxygen, and the heart rate
 * variability compared with the usual one. Values that weren't measured are left out.
 */
export function sleepScore(night: Night, usualHrv?: number): number | undefined {
  const { sleep_duration_min: asleep, spo2_avg: oxygen, hrv_daily_rmssd: hrv } = night;
  if (!asleep) return undefined;
  const restoring = (night.sleep_deep_min ?? NaN) + (night.sleep_rem_min ?? NaN);
  const parts = [
    [50, between(180, 480, asleep)],
    [25, between(0.1, 0.4, restoring / asleep)],
    [10, between(88, 95, oxygen ?? NaN)],
    [15, between(0.5, 1, (hrv ?? NaN) / (usualHrv ?? NaN))],
  ].filter(([, share]) => !Number.isNaN(share)) as [weight: number, share: number][];
  const weights = parts.reduce((sum, [weight]) => sum + weight, 0);
  const reached = parts.reduce((sum, [weight, share]) => sum + weight * share, 0);
  return Math.round((reached / weights) * 100);
}
