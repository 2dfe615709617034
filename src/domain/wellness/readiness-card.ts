import { roundTo } from '../arithmetic';
import type { TextKey } from '../text-key';
import { type DayReadings, knownValues } from './figures';
import { recoveryOf } from './readiness';

export type Tone = 'good' | 'warning' | 'bad';

const NEEDED = 3;

/** The parts of the score, in the form in which they are shown. */
export interface ReadinessParts {
  hrv_score: number;
  rhr_score: number;
  sleep_score_used: number;
  activity_penalty: number;
  interaction_penalty: number;
  hrv_baseline: number;
  rhr_baseline: number | null;
  hrv_today: number;
  rhr_today: number | null;
  /** The number of nights with a heart rate variability, including today's. */
  data_days: number;
}
export interface ScoredReadiness {
  calibrating?: false;
  score: number;
  label: TextKey;
  tone: Tone;
  /** Whether the score was computed earlier, or on another device. */
  stored: boolean;
  /** Null if only the stored score is known. */
  parts: ReadinessParts | null;
}
export type ReadinessResult =
  ScoredReadiness | { calibrating: true; data_days: number; needed: number };

const BANDS: [from: number, label: TextKey, tone: Tone][] = [
  [80, 'wellness_page.readiness.optimal', 'good'],
  [65, 'wellness_page.readiness.good', 'good'],
  [50, 'wellness_page.readiness.fair', 'warning'],
  [35, 'wellness_page.readiness.low', 'bad'],
  [-Infinity, 'wellness_page.readiness.poor', 'bad'],
];
function bandOf(score: number): { label: TextKey; tone: Tone } {
  const [, label, tone] = BANDS.find(([from]) => score >= from)!;
  return { label, tone };
}
/** Returns the colour for a score, or for a part of one. */
export const toneOf = (score: number): Tone => bandOf(score).tone;

/**
 * Returns today's readiness, or null if it isn't known. `day` contains today's values, whatever day
 * is shown, and `baseline` those of the days before.
 */
export function computeReadiness(
  day: DayReadings,
  baseline: readonly DayReadings[],
): ReadinessResult | null {
  const [hrv] = knownValues([day], 'hrv_daily_rmssd');
  const nights = knownValues(baseline, 'hrv_daily_rmssd').length + 1;
  const recovery = recoveryOf(day, baseline, baseline.at(-1)?.calories_out);
  if (hrv && !recovery) return { calibrating: true, data_days: nights, needed: NEEDED };

  const stored = day.readiness_score;
  const score = stored === undefined ? recovery?.score : Math.round(stored);
  if (score === undefined) return null;
  const [rhr] = knownValues([day], 'resting_hr');
  return {
    score,
    ...bandOf(score),
    stored: stored !== undefined,
    parts: recovery && {
      hrv_score: Math.round(recovery.hrvScore),
      rhr_score: Math.round(recovery.rhrScore),
      sleep_score_used: Math.round(recovery.sleepBase),
      activity_penalty: Math.round(recovery.activityPenalty),
      interaction_penalty: Math.round(recovery.interactionPenalty),
      hrv_baseline: roundTo(recovery.hrvBaseline, 1),
      rhr_baseline: recovery.rhrBaseline && Math.round(recovery.rhrBaseline),
      hrv_today: roundTo(hrv!, 1),
      rhr_today: rhr ? Math.round(rhr) : null,
      data_days: nights,
    },
  };
}
