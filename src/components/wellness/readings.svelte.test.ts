// @vitest-environment jsdom
import { beforeEach, expect, test, vi } from 'vitest';
import type { Readings } from '@/domain/readings';

/**
 * `vi.mock` is moved above the imports, so the mock its factory uses has to be created in
 * `vi.hoisted` to exist by then.
 */
const { getReadings } = vi.hoisted(() => ({
  getReadings: vi.fn<(from: string, to: string) => Promise<Readings>>(),
}));
vi.mock('@/data/api', () => ({ ZvApi: { getReadings } }));

import { settings } from '@/app/settings';
import { KnownReadings } from './readings.svelte';

const steps = (date: string, steps: number) => ({ [date]: { steps } });
/**
 * An empty object still counts as an answer from that source. Without these keys, an enabled
 * Garmin or Withings would make the days incomplete.
 */
const whole = { garmin: {}, withings: {} };

beforeEach(() => settings.fitbitEnabled.set(true));

test('late answers, and answers about other days, are ignored', async () => {
  const readings = new KnownReadings();
  let answer = (_: Readings) => {};
  // This request stays open until `answer` is called, so the second one for the same days finishes
  // first.
  getReadings.mockReturnValueOnce(new Promise((resolve) => (answer = resolve)));
  const late = readings.read('2026-03-01', '2026-03-03');
  getReadings.mockResolvedValueOnce({ ...whole, fitbit: steps('2026-03-02', 8000) });
  await readings.read('2026-03-01', '2026-03-03');
  // This answer belongs to load 1 of 2026-03-01, but the counter stands at 2, so it is dropped
  // before merging and 8000 stays.
  answer({ ...whole, fitbit: steps('2026-03-02', 1) });
  await late;
  getReadings.mockResolvedValueOnce({ ...whole, fitbit: steps('2026-02-01', 5) });
  await readings.read('2026-02-01', '2026-02-01');
  expect(readings.current.fitbit).toEqual({
    ...steps('2026-03-02', 8000),
    ...steps('2026-02-01', 5),
  });
  // 2026-03-03 is known because it lies in the range that was read, though it has no reading.
  // 2026-02-02 was never asked for.
  expect(['2026-02-01', '2026-02-02', '2026-03-03'].map(readings.has)).toEqual([true, false, true]);
});

test('readings that an answer lacks stay as they were, and an error is shown', async () => {
  const readings = new KnownReadings();
  getReadings.mockResolvedValueOnce({ ...whole, fitbit: steps('2026-03-02', 8000) });
  await readings.read('2026-03-01', '2026-03-03');
  // There is no `fitbit` key here, so merging skips that source and keeps its 8000 steps, while
  // the missing answer sets the problem.
  getReadings.mockResolvedValueOnce({ garmin: steps('2026-03-02', 9000), withings: {} });
  await readings.read('2026-03-01', '2026-03-03');
  expect(readings.current).toMatchObject({
    fitbit: steps('2026-03-02', 8000),
    garmin: steps('2026-03-02', 9000),
  });
  expect(readings.problemFrom('2026-03-01')).toBe("Some of your readings couldn't be loaded.");

  getReadings.mockRejectedValueOnce(new Error('Not today'));
  await readings.read('2026-03-01', '2026-03-03');
  // Problems are kept by the first date of a read, so this success leaves the error of 2026-03-01
  // standing. The empty answer replaces only 2026-02-01.
  getReadings.mockResolvedValueOnce({ ...whole, fitbit: {} });
  await readings.read('2026-02-01', '2026-02-01');
  expect(['2026-03-01', '2026-02-01'].map(readings.problemFrom)).toEqual(['Not today', null]);
  expect(readings.current.fitbit).toEqual(steps('2026-03-02', 8000));
});
