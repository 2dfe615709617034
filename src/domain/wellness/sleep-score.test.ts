/*
 * Checks the score of a night against a usual variability of 40.
 */
import { expect, test } from 'vitest';
import { sleepScore } from './sleep-score';

const good = { sleep_duration_min: 480, sleep_deep_min: 90, sleep_rem_min: 110, spo2_avg: 97 };

// The short night reaches 0.4 × 50 + 25 + 10 = 55 of 85, so 65: unmeasured variability loses its
// weight too.
test.each([
  ['a long and deep one', good, 100],
  ['a short one', { ...good, sleep_duration_min: 300 }, 65],
  ['one of a watch that knows no stages', { sleep_duration_min: 330 }, 50],
  ['one with a cold', { ...good, spo2_avg: 91.5, hrv_daily_rmssd: 30 }, 88],
  ['none', {}, undefined],
])('a night: %s', (_, night, score) => {
  expect(sleepScore(night, 40)).toBe(score);
});
