import { mean } from '../arithmetic';
import type { Readings } from '../readings';
import type { DateKey } from '../records';
import { addDays } from '../dates';
import { clamp, type DayReadings, knownValues } from './figures';
import { pastDays } from './day-values';

/** How rested a body is, and the values behind it. Only the score is rounded. */
export interface Recovery {
  score: number;
  hrvScore: number;
  rhrScore: number;
  sleepBase: number;
  activityPenalty: number;
  interactionPenalty: number;
  hrvBaseline: number;
  /** Null if there are too few days. */
  rhrBaseline: number | null;
  /** Today's heart rate variability compared with the usual one. */
  hrvRatio: number;
}

/** Returns the thirty days before a date, the oldest first. */
export const baselineOf = (readings: Readings, date: DateKey) =>
  pastDays(readings, addDays(date, -1), 30);

function activityPenalty(burned: number | undefined, baseline: readonly DayReadings[]): number {
  const lately = knownValues(baseline.slice(-7), 'calories_out');
  if (!burned || lately.length < 3) return 0;
  const usual = mean(lately);
  const hardDays = knownValues(baseline.slice(-3), 'calories_out').filter(
    (one) => one > 1.1 * usual,
  );
  return clamp(Math.max(0, burned / usual - 1.25) * 40 + 3 * hardDays.length, 0, 20);
}

/**
 * Computes the readiness score, for every place that shows it. Returns null without today's heart
 * rate variability, or with fewer than two nights to compare it with. `burned` is the energy of the
 * day whose effort counts.
 */
export function recoveryOf(
  day: DayReadings,
  baseline: readonly DayReadings[],
  burned: number | undefined,
): Recovery | null {
  const [hrv] = knownValues([day], 'hrv_daily_rmssd');
  const usualHrv = knownValues(baseline, 'hrv_daily_rmssd');
  if (!hrv || usualHrv.length < 2) return null;
  const hrvBaseline = mean(usualHrv);
  const hrvRatio = hrv / hrvBaseline;
  const above = hrvRatio - 1;
  const hrvScore = clamp(65 + (above >= 0 ? above ** 0.7 * 80 : -Math.sqrt(-above) * 55), 0, 100);

  const [rhr] = knownValues([day], 'resting_hr');
  const usualRhr = knownValues([...baseline, day], 'resting_hr');
  const rhrBaseline = usualRhr.length < 3 ? null : mean(usualRhr);
  const isKnown = rhr !== undefined && rhrBaseline !== null;
  const rhrScore = isKnown ? clamp(59 + (rhrBaseline / rhr - 1) * 110, 0, 100) : 59;

  const slept = day.sleep_score;
  const sleepBase = slept ?? 75;
  const activity = activityPenalty(burned, baseline);
  // A high heart rate together with a low variability says more than each of them alone.
  const isStrained = isKnown && above < 0 && rhr > rhrBaseline;
  const interaction = isStrained ? clamp(-above * (rhr - rhrBaseline) * 35, 0, 15) : 0;

  const sum = 0.75 * hrvScore + 0.05 * rhrScore + 0.12 * sleepBase + 4 - activity - interaction;
  return {
    score: clamp(Math.round(sum), 1, slept !== undefined && slept < 50 ? 65 : 100),
    hrvScore,
    rhrScore,
    sleepBase,
    activityPenalty: activity,
    interactionPenalty: interaction,
    hrvBaseline,
    rhrBaseline,
    hrvRatio,
  };
}
