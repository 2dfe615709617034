/*
 * Checks what is shown of a person's activity: weekly steps, small line charts, workout summaries,
 * routes coloured by heart rate, and goals to celebrate. Missing values run through most of these
 * tests, because they must be left out and not count as 0.
 */
import { expect, test } from 'vitest';
import { translate } from '@/i18n';
import { newlyReached } from './new-goals';
import { routeIn, stretchesOf } from './route';
import { sparklinePath } from './sparkline';
import { activityOfWeek } from './week';
import { formatWorkoutDuration, heartLine, workoutIcon, workoutLine } from './workouts';

test('a week’s steps are added up, and days without data don’t count as 0', () => {
  const steps = [12_000, 8000, null, 10_000, 15_000, 9000, null];
  const days = steps.map((value): Record<string, number> => (value ? { steps: value } : {}));
  // The mean is 54,000 / 5, as two days have no steps. A day with exactly 10,000 counts as big.
  expect(activityOfWeek(days)).toEqual({
    steps: 54_000,
    average: 10_800,
    bigDays: 3,
    activeMin: 0,
    burned: 0,
  });
  expect(activityOfWeek([{}, { resting_hr: 55 }])).toBeNull();
});

// Gaps keep their width but are bridged: the third of seven values stands at 2 × 56 / 6 = 18.7.
// The lowest value is drawn at 22 and the highest at 2.
test.each([
  [[1000, null, 3000, 2000, null, null, 5000], 'M0.0,22.0 L18.7,12.0 L28.0,17.0 L56.0,2.0'],
  [[7, 7, 7], 'M0.0,22.0 L28.0,22.0 L56.0,22.0'],
  [[null, 7, undefined], ''],
])('the line of %j', (series, path) => {
  expect(sparklinePath(series)).toBe(path);
});

test('a workout is summarised in one line', () => {
  const run = { source: 'fitbit', source_id: '1', date: '2026-03-05', duration_ms: 3_723_000 };
  const units = { distUnit: 'mi', energyUnit: 'kcal' };
  const same = (unit: string) => unit;
  expect(workoutLine({ ...run, distance_km: 5.2, calories: 0 }, units, same)).toBe(
    '1:02:03 · 3.23 mi',
  );
  expect(
    workoutLine(
      { ...run, duration_ms: 2_712_000, distance_km: 5.2, calories: 1320 },
      {
        ...units,
        distUnit: '',
      },
      same,
    ),
  ).toBe('45:12 · 5.20 km · 1,320 kcal');
  // Half a second rounds up, so 59.5 seconds make a full minute.
  expect([59_500, 0, null].map(formatWorkoutDuration)).toEqual(['1:00', '0:00', '0:00']);
  const heart = heartLine({ ...run, avg_hr: 142, max_hr: 171 })!;
  expect(translate(heart.key, heart.values)).toBe('142 avg · 171 peak bpm');
  expect(
    ['Treadmill Run', 'CrossFit', 'Cycling', 'Weight training run', null].map(workoutIcon),
  ).toEqual(['directions_run', 'fitness_center', 'directions_bike', 'directions_run', 'exercise']);
});

test('a route’s colour follows the heart rate without gaps', () => {
  const route = [129, 130, 149, 150, 170, 171, null].map((hr, lat) => ({ lat, lng: 0, hr }));
  // Neighbouring stretches share a point, so that no gap shows between two colours. The line from
  // 149 to 150 already has the band of its end.
  expect(
    stretchesOf(route).map(({ band, points }) => [band, points.map(({ lat }) => lat)]),
  ).toEqual([
    ['steady', [0, 1, 2]],
    ['hard', [2, 3, 4]],
    ['top', [4, 5]],
    [null, [5, 6]],
  ]);
  expect(routeIn({ gps_data: JSON.stringify([route[0], { lat: 'x' }, null]) })).toEqual([route[0]]);
  expect(routeIn({ gps_data: 'no route' })).toEqual([]);
});

test('a step goal is celebrated once, and only if it was reached', () => {
  const goals = { steps: { min: 10_000 }, sleep_duration_min: { max: 480 }, floors: { min: 0 } };
  const values = { steps: 12_000, sleep_duration_min: 500, floors: 3 };
  // The last argument holds the values from before: 11,000 had already reached the goal, 9000
  // hadn't. A maximum or a minimum of 0 is nothing to celebrate.
  expect(newlyReached(goals, values, {})).toEqual(['steps']);
  expect(newlyReached(goals, values, { steps: 11_000 })).toEqual([]);
  expect(newlyReached(goals, values, { steps: 9000 })).toEqual(['steps']);
});
