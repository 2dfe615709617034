/*
 * Checks which days and values get into the calibration export, with readings built per source and
 * date. The first test covers the window of days, the second the choice between sources and
 * between measured and computed scores.
 */
import { expect, test } from 'vitest';
import { calibrationExport } from './calibration';
import { addDays } from './dates';

const about = { exportedAt: '2025-11-01', device: ' ', appVersion: '1.4.0' };

test('the export has each of 30 days once, also when the clocks change', () => {
  // Forty days are more than the export takes, so the ten oldest must be dropped.
  const dates = Array.from({ length: 40 }, (_, day) => addDays('2025-11-02', -day));
  const readings = { garmin: Object.fromEntries(dates.map((date) => [date, { sleep_score: 70 }])) };
  const { days, ...rest } = calibrationExport({ ...about, readings, today: '2025-11-02' });
  expect(rest).toEqual({ ...about, version: 1, device: '(unspecified)' });
  expect(days.map(({ dayIndex }) => dayIndex)).toEqual(Array.from({ length: 30 }, (_, i) => i + 1));
  // Day 1 is the oldest, 29 days before Sunday 2 November, which is Saturday 4 October.
  expect([days[0]!.dayOfWeek, days[29]!.dayOfWeek]).toEqual(['Sat', 'Sun']);
});

// An actual score of 0 is exported but doesn't suppress the computed 71, while 80 does. For hrv, a
// Fitbit value of 0 still wins over Garmin's 40, because only a missing value falls through to the
// other source.
test.each([
  [
    { fitbit: { sleep_score_actual: 0, sleep_score: 71 } },
    { fitbit_sleep_actual: 0, sleep_calc: 71, garmin_sleep: null },
  ],
  [{ fitbit: { sleep_score_actual: 80, sleep_score: 71 } }, { sleep_calc: null }],
  [
    { fitbit: { hrv_daily_rmssd: 0 }, garmin: { hrv_daily_rmssd: 40, resting_hr: 55 } },
    { hrv: 0, rhr: 55 },
  ],
  [{ fitbit: { steps: 9000, calories_out: 2500 } }, undefined],
])('a day with %j has the right values in the export', (measured, expected) => {
  const today = '2026-03-05';
  const readings = Object.fromEntries(
    Object.entries(measured).map(([source, day]) => [source, { [today]: day }]),
  );
  const { days } = calibrationExport({ ...about, readings, today });
  // Today has the last index, 30. Steps and calories alone don't keep a day in the export.
  if (expected) expect(days[0]).toMatchObject({ dayIndex: 30, ...expected });
  else expect(days).toEqual([]);
});
