/*
 * Checks the readiness score, its rounded parts, the text naming what lowers it, and the stored
 * resilience scores against worked values. The days are plain readings built by small helpers, and
 * most cases compare one day with thirty equal earlier ones, so each expected number follows from
 * the formulas alone. The earlier days run oldest first, because the code under test takes its
 * last three, seven or 28 days from the end.
 */
import { expect, test } from 'vitest';
import { translate } from '@/i18n';
import type { DayReadings } from './figures';
import { baselineOf, recoveryOf } from './readiness';
import { computeReadiness, type ScoredReadiness } from './readiness-card';
import { readinessInsight } from './readiness-insight';
import { dayScores } from './resilience';

/**
 * Every entry is the same object, so a test must not change a day in place.
 */
const times = (count: number, day: DayReadings) => Array.from({ length: count }, () => day);
/**
 * The trip through JSON drops the keys whose value is undefined, so a reading left out is truly
 * absent from the day.
 */
const today = (hrv_daily_rmssd: number, resting_hr?: number, sleep_score?: number): DayReadings =>
  JSON.parse(JSON.stringify({ hrv_daily_rmssd, resting_hr, sleep_score }));
const usual = times(30, today(50, 55));
const burning = (calories_out: number, days: number) =>
  times(days, { ...today(50, 55), calories_out });

test.each<[DayReadings, number, string, before?: DayReadings[]]>([
  [today(60, 55, 80), 85, 'Optimal'],
  [today(50, 55, 80), 65, 'Good'],
  [today(40, 60, 45), 27, 'Poor'],
  // A bad night limits the score, whatever the heart values are.
  [today(100, 40, 49), 65, 'Good'],
  [today(50), 65, 'Good'],
  [{ ...today(50), readiness_score: 72.4 }, 72, 'Good'],
  [{ readiness_score: 34.6 }, 35, 'Low'],
  // Much exercise on the day before lowers it.
  [today(50, 55, 80), 45, 'Low', [...burning(2000, 6), ...burning(4000, 1)]],
])('%j: %d, %s', (day, score, label, before = usual) => {
  const result = computeReadiness(day, before) as ScoredReadiness;
  expect([result.score, translate(result.label)]).toEqual([score, label]);
});

test('the parts of the readiness score are rounded', () => {
  const { parts } = computeReadiness(today(40, 60, 45), usual) as ScoredReadiness;
  // The score comes from the unrounded values. Today's heart rate counts in its own baseline, (30
  // × 55 + 60) / 31 ≈ 55.2, shown as 55. The interaction is 0.2 × 4.8 × 35 ≈ 34 before its limit
  // of 15.
  expect(parts).toEqual({
    hrv_score: 40,
    rhr_score: 50,
    sleep_score_used: 45,
    activity_penalty: 0,
    interaction_penalty: 15,
    hrv_baseline: 50,
    rhr_baseline: 55,
    hrv_today: 40,
    rhr_today: 60,
    data_days: 31,
  });
});

test('without enough nights there is no readiness score, not even a stored one', () => {
  // Only one of these days has a usable variability: a zero counts as not measured. With today
  // that makes two of the three needed.
  const one = [{}, today(50), { hrv_daily_rmssd: 0 }];
  const calibrating = { calibrating: true, data_days: 2, needed: 3 };
  expect(computeReadiness({ ...today(50), readiness_score: 80 }, one)).toEqual(calibrating);
  // Thirty good nights don't help if today has no variability: the result is null and not a
  // calibrating one.
  expect(computeReadiness({ resting_hr: 55 }, usual)).toBeNull();
});

// For 3000 kcal the sum is (1.5 − 1.25) × 40 = 10. In the second row the mean is about 2086, so
// only 2600 is above 1.1 times it and costs 3. Fewer than three known days cost nothing.
test.each([
  // The usual value is 2000. Anything more than a quarter above it lowers the score, and so does
  // each hard day among the last three.
  [3000, [2000, 2000, 2000], 10],
  [2000, [2000, 2000, 2000, 2000, 2000, 2000, 2600], 3],
  [9000, [2000, 2000, 2000], 20],
  [9000, [2000, 2000], 0],
  [undefined, [2000, 2000, 2000], 0],
])('%s kcal after %j cost %d', (burned, before, penalty) => {
  // Each day needs a variability too, or recoveryOf would return null before any penalty is seen.
  const baseline = before.map((calories_out) => ({ hrv_daily_rmssd: 50, calories_out }));
  expect(recoveryOf(today(50), baseline, burned)!.activityPenalty).toBeCloseTo(penalty);
});

test('the usual values are those of the 30 days before', () => {
  const days = {
    '2026-03-01': { steps: 1 },
    '2026-03-30': { steps: 2 },
    '2026-03-31': { steps: 3 },
  };
  // The date itself is left out, so a day is never compared with itself.
  const baseline = baselineOf({ garmin: days }, '2026-03-31');
  expect([baseline.length, baseline[0], baseline.at(-1)]).toEqual([30, { steps: 1 }, { steps: 2 }]);
});

function driver(day: DayReadings, baseline = usual) {
  const insight = readinessInsight(computeReadiness(day, baseline));
  return insight ? translate(insight.driver.key, insight.driver.values) : undefined;
}

// With only two nights before, a score exists but the resting heart rate has no baseline, so it
// can't be named.
test.each<[DayReadings, DayReadings[], string | undefined]>([
  [today(60, 55, 80), usual, 'Every component is strong.'],
  [today(60, 58, 80), usual, 'Resting HR (58) is up from your 55 baseline.'],
  [today(60, undefined, 80), usual, 'Every component is strong.'],
  [today(60, 55, 80), times(2, today(50)), 'Every component is strong.'],
  [today(40, 60, 45), usual, 'Your HRV (40ms) is well below your 50ms baseline'],
  [today(60, 50, 45), usual, "Last night's sleep (45) is dragging"],
  [
    today(50, 55, 80),
    [...burning(2000, 6), ...burning(4000, 1)],
    "Yesterday's activity load is the main drag (penalty −",
  ],
  [{ readiness_score: 70 }, usual, undefined],
])('readiness at %j names what lowers the score', (day, baseline, start) => {
  if (start) expect(driver(day, baseline)).toContain(start);
  else expect(driver(day, baseline)).toBeUndefined();
});

// In the usual month, sleep is 0.3 × 80 = 24 less 3.1 for nights of 420 minutes against 480, so
// 21, and 21 + 40 + 21 = 82 just reaches category 3. In the last case the empty days are dropped
// first; otherwise the latest day would have no load and get 25 instead of 40.
test.each<[string, DayReadings, DayReadings[], Record<string, number>]>([
  [
    'a usual month',
    today(50, 55, 80),
    times(30, { ...today(50, 55), steps: 9000, sleep_duration_min: 420 }),
    {
      resilience_calmness: 21,
      resilience_activity: 40,
      resilience_sleep: 21,
      resilience_score: 82,
    },
  ],
  [
    'a lazy week',
    today(60, 45),
    [...times(21, { ...today(50, 55), steps: 10_000 }), ...times(7, { ...today(50), steps: 1000 })],
    {
      resilience_calmness: 30,
      resilience_activity: 15,
      resilience_sleep: 21,
      resilience_category: 1,
    },
  ],
  [
    'two days, and days without anything',
    today(50),
    [today(50), { ...today(50), steps: 5000, active_minutes: 30 }, {}, {}],
    { readiness_score: 65, resilience_activity: 40, resilience_category: 3 },
  ],
])('the scores of a day after %s', (_, day, before, scores) => {
  expect(dayScores(day, before)).toMatchObject(scores);
});

test('a day gets its sleep score once, with the person’s own goal', () => {
  const nights = times(7, { ...today(50), sleep_duration_min: 420 });
  expect(dayScores(today(50), nights, '420')!.resilience_sleep).toBe(21);
  // A goal of 0 falls back to 480 minutes: 21 − 3.1 rounds to 18.
  expect(dayScores(today(50), nights, 0)!.resilience_sleep).toBe(18);
  const scored = { ...today(50), readiness_score: 60, resilience_category: 1 };
  expect(dayScores(scored, nights)).toBeNull();
  // One missing score is enough for the whole set to be computed again.
  expect(dayScores({ ...today(50), readiness_score: 60 }, nights)).not.toBeNull();
});
