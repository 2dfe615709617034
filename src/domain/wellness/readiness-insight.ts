import type { Sentence, TextKey } from '../text-key';
import type { ReadinessParts, ReadinessResult } from './readiness-card';

type ByScore = [from: number, text: TextKey][];

const LEADS: ByScore = [
  [80, 'wellness_page.readiness.lead_high'],
  [65, 'wellness_page.readiness.lead_good'],
  [50, 'wellness_page.readiness.lead_moderate'],
  [-Infinity, 'wellness_page.readiness.lead_low'],
];
const ALL_WELL: ByScore = [
  [80, 'wellness_page.readiness.all_strong'],
  [65, 'wellness_page.readiness.all_healthy'],
  [-Infinity, 'wellness_page.readiness.all_fine'],
];
const textFor = (score: number, texts: ByScore) => texts.find(([from]) => score >= from)![1];

/**
 * The message for each part of the score if it is the weakest: one if it is far too low, and one if
 * it is a little low.
 */
const WEAK: Record<string, [low: TextKey, lowish: TextKey]> = {
  hrv_score: ['wellness_page.readiness.hrv_low', 'wellness_page.readiness.hrv_lowish'],
  rhr_score: ['wellness_page.readiness.rhr_high', 'wellness_page.readiness.rhr_highish'],
  sleep_score_used: ['wellness_page.readiness.sleep_low', 'wellness_page.readiness.sleep_lowish'],
};

function driverOf(score: number, parts: ReadinessParts): Sentence {
  const penalty = parts.activity_penalty + parts.interaction_penalty;
  // A strained heart can lower the score as much, but that isn't caused by exercise.
  if (penalty >= 8 && parts.activity_penalty)
    return { key: 'wellness_page.readiness.activity_load', values: { penalty } };
  const { hrv_score, rhr_score, sleep_score_used, hrv_today, hrv_baseline } = parts;
  const { rhr_today, rhr_baseline } = parts;
  // The score for the heart rate is also low if the rate is usual or unknown. That is no reason for
  // a low readiness.
  const isRhrUp = rhr_today !== null && rhr_baseline !== null && rhr_today > rhr_baseline;
  const scores = { hrv_score, ...(isRhrUp && { rhr_score }), sleep_score_used };
  const [weakest, value] = Object.entries(scores).reduce((low, one) =>
    one[1] < low[1] ? one : low,
  );
  if (value >= 65) return { key: textFor(score, ALL_WELL) };
  const [low, lowish] = WEAK[weakest]!;
  const [today, baseline] =
    weakest === 'rhr_score' ? [rhr_today!, rhr_baseline!] : [hrv_today, hrv_baseline];
  return { key: value < 50 ? low : lowish, values: { today, baseline, score: sleep_score_used } };
}

/** Returns advice for the person, or null if the parts of the score aren't known. */
export function readinessInsight(
  result: ReadinessResult | null,
): { lead: TextKey; driver: Sentence } | null {
  if (!result || result.calibrating || !result.parts) return null;
  const { score, parts } = result;
  return { lead: textFor(score, LEADS), driver: driverOf(score, parts) };
}
