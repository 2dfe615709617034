/*
 * Tests how raw exercises become workouts and active minutes. The date of a workout can depend on
 * the device's time zone, so the tests that build one set `TZ` first.
 */
import { afterEach, expect, test, vi } from 'vitest';
import { activeMinutes, workoutOf } from './phone-workouts';

afterEach(() => void vi.unstubAllEnvs());

const run = { startTime: '2026-03-02T07:00:00Z', endTime: '2026-03-02T07:30:00Z' };
const burned = (endTime: string, inKilocalories: number) => ({
  startTime: run.startTime,
  endTime,
  energy: { inKilocalories },
});

test('a workout has the energy of its own records, not the day’s', () => {
  vi.stubEnv('TZ', 'UTC');
  // The run takes 30 minutes, so records of up to 2 hours count, including one of exactly 2. The
  // one of 24 hours and the one without length are left out: 250.4 + 100 gives 350.
  const records = [
    burned('2026-03-02T07:30:00Z', 250.4),
    burned('2026-03-02T09:00:00Z', 100),
    burned('2026-03-03T07:00:00Z', 2100),
    burned('2026-03-02T07:00:00Z', 50),
  ];
  expect(workoutOf({ ...run, exerciseTypeId: 56 }, records)).toEqual({
    source: 'health_connect',
    source_id: '2026-03-02T07:00:00Z|2026-03-02T07:30:00Z|56',
    date: '2026-03-02',
    activity_type: '56',
    activity_name: 'Exercise',
    start_time: run.startTime,
    duration_ms: 1_800_000,
    calories: 350,
  });
  const known = { ...run, metadata: { id: 'r1' }, exerciseType: 'running', title: 'Hills' };
  expect(workoutOf(known, [])).toMatchObject({
    source_id: 'r1',
    activity_type: 'running',
    activity_name: 'Hills',
    calories: null,
  });
});

test.each([
  ['2026-03-02T23:30:00+01:00', '2026-03-02'],
  ['2026-03-02T23:30:00.000-0500', '2026-03-02'],
  ['2026-03-02T23:30:00Z', '2026-03-03'],
])('a workout that began at %s is of %s', (startTime, date) => {
  // In Tokyo, all three times fall on 3 March. Only the one without a numeric offset gets that
  // date.
  vi.stubEnv('TZ', 'Asia/Tokyo');
  expect(workoutOf({ ...run, startTime }, []).date).toBe(date);
});

test('only workouts with a beginning and an end count as active minutes', () => {
  const { startTime, endTime } = run;
  // A missing end gives NaN and swapped times give −30 minutes. Neither may reach the sum.
  expect(activeMinutes([run, { startTime }, { startTime: endTime, endTime: startTime }])).toBe(30);
});
