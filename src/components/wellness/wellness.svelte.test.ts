// @vitest-environment jsdom
import { flushSync } from 'svelte';
import { beforeEach, expect, onTestFinished, test, vi } from 'vitest';
import type { Readings } from '@/domain/readings';
import type { RecordedWorkout } from '@/domain/wire';

const { getReadings, getWorkouts } = vi.hoisted(() => ({
  getReadings: vi.fn<(from: string, to: string) => Promise<Readings>>(),
  getWorkouts: vi.fn(async () => [] as RecordedWorkout[]),
}));
vi.mock('@/data/api', () => ({ ZvApi: { getReadings, getWorkouts } }));

import { settings } from '@/app/settings';
import { Wellness } from './wellness.svelte';

const TODAY = '2026-03-10';

beforeEach(() => {
  // Without a zone the time is local, like the screen's own dates. Two minutes before midnight
  // lets a test reach the next day quickly.
  vi.useFakeTimers({ now: new Date(`${TODAY}T23:58:00`) });
  onTestFinished(() => void vi.useRealTimers());
  settings.fitbitEnabled.set(true);
  settings.garminEnabled.set(false);
});

/** Opens the screen and waits until it has read the measurements. */
async function open(readings: Readings) {
  // Every source gets at least an empty answer, because a day counts as read only when no enabled
  // source is missing.
  getReadings.mockResolvedValue({ garmin: {}, withings: {}, fitbit: {}, ...readings });
  let wellness!: Wellness;
  // The constructor creates effects, which need a root outside a component. The root returns its
  // own cleanup, which runs when the test ends.
  onTestFinished($effect.root(() => void (wellness = new Wellness())));
  // Advancing by zero lets the mocked answers arrive without moving the clock.
  await vi.advanceTimersByTimeAsync(0);
  flushSync();
  expect(wellness.isRead).toBe(true);
  return wellness;
}

test('readings of a watch that is switched off are ignored', async () => {
  const wellness = await open({
    fitbit: { [TODAY]: { steps: 8000, sleep_score: 70 } },
    garmin: { [TODAY]: { steps: 9000, sleep_score: 80 } },
  });
  const shown = () => [wellness.day.steps, wellness.day.sleep_score, wellness.week.at(-1)?.steps];
  expect(shown()).toEqual([8000, 70, 8000]);
  settings.garminEnabled.set(true);
  // Garmin's readings were already loaded, so switching it on needs no new request. The card keeps
  // Fitbit's 8000 steps but takes Garmin's sleep score, while the week takes Garmin's 9000.
  expect(shown()).toEqual([8000, 80, 9000]);
});

test('the sleep debt shows for every number of nights that can be chosen', async () => {
  const wellness = await open({ fitbit: { '2026-03-01': { sleep_duration_min: 420 } } });
  // One night of 420 minutes leaves a debt of 60, so 480 were needed. It lies nine days back,
  // which the default 14 nights cover but the shortest period doesn't.
  expect(wellness.debt).toMatchObject({ debtMin: 60, nights: 1 });
  expect(wellness.debtWindows.map(({ disabled }) => disabled)).toEqual([true, false, false]);
});

test('a screen that is left open overnight shows the new day', async () => {
  const wellness = await open({ fitbit: { [TODAY]: { steps: 8000 } } });
  // 23:58 plus three minutes is 00:01. The shown date moves along only because it was equal to the
  // old today.
  await vi.advanceTimersByTimeAsync(3 * 60_000);
  flushSync();
  expect([wellness.today, wellness.date, wellness.day]).toEqual(['2026-03-11', '2026-03-11', {}]);
  expect(getReadings).toHaveBeenLastCalledWith(expect.any(String), '2026-03-11');
});

test('if workouts can’t be read, an error shows instead of "no workouts"', async () => {
  settings.workoutsEnabled.set(true);
  // Only the first call fails; later ones return the empty list again.
  getWorkouts.mockRejectedValueOnce(new Error('The disk is full.'));
  const wellness = await open({ fitbit: { [TODAY]: { steps: 8000 } } });
  expect(wellness.problem).toBeTruthy();
  // Refreshing changes the number that the reading effects depend on, and `flushSync` runs them at
  // once. The empty list that follows counts as read, which clears the problem.
  wellness.refresh();
  flushSync();
  await vi.advanceTimersByTimeAsync(0);
  expect(wellness.problem).toBeNull();
});
