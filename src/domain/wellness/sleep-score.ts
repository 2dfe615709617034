import { clamp } from './figures';

interface Night {
  sleep_duration_min?: number;
  sleep_deep_min?: number;
  sleep_rem_min?: number;
  spo2_avg?: number;
  hrv_daily_rmssd?: number;
}

/** How much a share is worth, from nothing at one end to all of it at the other. */
const between = (none: number, whole: number, value: number) =>
  clamp((value - none) / (whole - none), 0, 1);

/**
 * How good a night was, from 0 to 100, for watches that have no score of their own: how long it was, how
 * much of it was deep or full of dreams, the oxygen, and the heart's variability beside its usual one.
 * What wasn't measured has no say.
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
