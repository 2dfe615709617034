import { mean, positiveOr } from '../arithmetic';
import { clamp, type DayReadings, knownValues } from './figures';
import { recoveryOf, type Recovery } from './readiness';
import { USUAL_SLEEP } from './sleep-debt';
import type { Tone } from './readiness-card';
import type { TextKey } from '../text-key';

/** The texts and the colour for each stored category of resilience. */
export const RESILIENCE: Record<number, { label: TextKey; tone: Tone; text: TextKey }> = {
  3: {
    label: 'wellness_page.resilience.optimal',
    tone: 'good',
    text: 'wellness_page.resilience.optimal_desc',
  },
  2: {
    label: 'wellness_page.resilience.balanced',
    tone: 'warning',
    text: 'wellness_page.resilience.balanced_desc',
  },
  1: {
    label: 'wellness_page.resilience.low',
    tone: 'bad',
    text: 'wellness_page.resilience.low_desc',
  },
};

const part = (value: number, most: number) => clamp(Math.round(value), 0, most);

function calmness({ hrvRatio, rhrBaseline }: Recovery, day: DayReadings): number {
  const [rhr] = knownValues([day], 'resting_hr');
  const slower = rhr && rhrBaseline ? clamp((rhrBaseline - rhr) * 0.5, -5, 5) : 0;
  return part(21 + (hrvRatio - 1) * 45 + slower, 30);
}

/** The load of a usual day, if there are too few days to compare. */
const USUAL_LOAD = 11_000;
const loadOf = ({ steps = 0, active_minutes = 0 }: DayReadings) => steps + 100 * active_minutes;

/**
 * Compares the activity of the last week with that of the last four. Neither too little nor too
 * much gets the best score.
 */
function activityBalance(baseline: readonly DayReadings[]): number {
  const loads = (days: number) =>
    baseline
      .slice(-days)
      .filter((day) => day.steps !== undefined || day.active_minutes !== undefined)
      .map(loadOf);
  const [week, month] = [loads(7), loads(28)];
  if (week.length >= 5 && month.length >= 14) {
    const load = clamp(mean(month) ? mean(week) / mean(month) : 1, 0.3, 2.5);
    if (load < 0.8) return load < 0.5 ? 15 : 38;
    return load <= 1.3 ? 40 : load <= 1.5 ? 32 : load <= 2 ? 20 : 8;
  }
  const last = baseline.at(-1);
  if (!last) return 20;
  const load = loadOf(last) / USUAL_LOAD;
  if (load < 0.7) return load < 0.3 ? 25 : 35;
  return load <= 1.3 ? 40 : load <= 1.7 ? 30 : 18;
}

function sleepPatterns(day: DayReadings, baseline: readonly DayReadings[], goal: number): number {
  const nights = knownValues(baseline.slice(-7), 'sleep_duration_min');
  const reserve = nights.length < 3 ? 0 : clamp((mean(nights) / goal - 1) * 25, -5, 5);
  return part((day.sleep_score === undefined ? 21 : 0.3 * day.sleep_score) + reserve, 30);
}

/**
 * Whether a day has no scores yet and can get some. This shows without the days before. Each day is scored
 * once.
 */
export const canBeScored = (day: DayReadings): boolean =>
  !!day.hrv_daily_rmssd &&
  (day.readiness_score === undefined || day.resilience_category === undefined);

/**
 * Returns a day's scores under the names by which they are stored, in the order in which they are
 * written. Returns null if they can't be computed yet, or are stored already.
 */
export function dayScores(
  day: DayReadings,
  before: readonly DayReadings[],
  sleepGoalMin?: unknown,
): Record<string, number> | null {
  if (!canBeScored(day)) return null;
  const baseline = before.filter((one) => Object.keys(one).length);
  const recovery = recoveryOf(day, baseline, day.calories_out);
  if (!recovery) return null;
  const resilience_calmness = calmness(recovery, day);
  const resilience_activity = activityBalance(baseline);
  const goal = positiveOr(USUAL_SLEEP, sleepGoalMin);
  const resilience_sleep = sleepPatterns(day, baseline, goal);
  const resilience_score = resilience_calmness + resilience_activity + resilience_sleep;
  return {
    readiness_score: recovery.score,
    resilience_score,
    resilience_category: resilience_score >= 82 ? 3 : resilience_score >= 70 ? 2 : 1,
    resilience_calmness,
    resilience_activity,
    resilience_sleep,
  };
}
