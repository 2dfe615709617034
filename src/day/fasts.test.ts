// @vitest-environment jsdom
import { get } from 'svelte/store';
import { afterEach, beforeEach, expect, test, vi } from 'vitest';
import { serverId } from '@/domain/ids';
import { HOUR } from '@/domain/lengths-of-time';
import type { Fast } from '@/domain/records';

/**
 * Vitest moves the vi.mock calls above the imports, so the mocks that they use have to be created
 * in vi.hoisted to exist by then.
 */
const { notify, showSuccess, api } = vi.hoisted(() => ({
  notify: vi.fn(async () => {}),
  showSuccess: vi.fn(),
  api: {
    getActiveFast: vi.fn(),
    getFasts: vi.fn(),
    startFast: vi.fn(),
    endFast: vi.fn(),
    deleteFast: vi.fn(),
  },
}));
vi.mock('@/app/notices', () => ({ notify, showSuccess }));
vi.mock('@/data/api/fasts', () => api);

import { accountChanged, currentUser, LOCAL_USER } from '@/app/session';
import { settings } from '@/app/settings';
import { followFasts } from './fast-goal';
import { installDay } from './install';
import {
  activeFast,
  checkScheduleAndStart,
  elapsedMs,
  endFast,
  fastHistory,
  fastingLoadError,
  loadFasting,
  startFast,
} from './fasts';

const NOON = new Date('2026-03-05T12:00');
/**
 * The start is counted back from Date.now(), so inside a test it is relative to the fake noon.
 */
const fast = (id: number, hours: number, changes: Partial<Fast> = {}): Fast => ({
  id: serverId(id),
  start_at: new Date(Date.now() - hours * HOUR).toISOString(),
  end_at: null,
  goal_hours: 16,
  ...changes,
});
const ended = fast(1, 0, { end_at: NOON.toISOString() });

installDay();
beforeEach(() => {
  vi.useFakeTimers({ now: NOON });
  vi.clearAllMocks();
  accountChanged();
  localStorage.clear();
  api.getActiveFast.mockResolvedValue(null);
  api.getFasts.mockResolvedValue([ended]);
  api.startFast.mockImplementation(async (goal_hours) => fast(7, 0, { goal_hours }));
  settings.fastingEnabled.set(true);
  settings.fastingScheduleEnabled.set(true);
  // At noon this is exactly four hours late, the last moment at which a scheduled fast still
  // starts.
  settings.fastingScheduleTime.set('08:00');
  settings.fastingScheduleLastFired.set(null);
});
afterEach(() => void vi.useRealTimers());

test('a failed read changes no known fast, and an unknown state isn’t "no fast"', async () => {
  api.getActiveFast.mockRejectedValue(new Error('Broken'));
  // The two requests settle separately, so the history arrives although the running fast can't be
  // read.
  expect(await loadFasting()).toBe(false);
  expect([get(activeFast), get(fastHistory), get(fastingLoadError)]).toEqual([
    undefined,
    [ended],
    true,
  ]);
  await checkScheduleAndStart();
  expect(api.startFast).not.toHaveBeenCalled();

  // Only the first of the two reads succeeds. The second falls back to the rejection, and fast 2
  // has to survive it.
  api.getActiveFast.mockResolvedValueOnce(fast(2, 3));
  await loadFasting();
  await loadFasting();
  expect([get(activeFast)?.id, get(fastingLoadError)]).toEqual([2, true]);
});

test('an answer from before a fast began doesn’t end it, or show it to the next person', async () => {
  let answer = (_: Fast | null) => {};
  // This request stays open until the test calls answer, so that a fast can begin in the meantime.
  api.getActiveFast.mockReturnValueOnce(new Promise((resolve) => (answer = resolve)));
  api.getActiveFast.mockResolvedValue(fast(7, 0));
  const reading = loadFasting();
  await startFast(16);
  // startFast has raised the count of changes, so the read drops this null and asks again, which
  // returns fast 7.
  answer(null);
  await reading;
  expect(get(activeFast)?.id).toBe(7);

  const late = loadFasting();
  accountChanged();
  await late;
  expect([get(activeFast), get(fastHistory)]).toEqual([undefined, undefined]);
});

test('a fast counts up, and ends with its length', async () => {
  // 16.125 hours before noon is 19:52:30 on the day before. The message rounds the length to 16.1.
  const from8pm = fast(3, 16.125);
  api.getActiveFast.mockResolvedValue(from8pm);
  await loadFasting();
  const seen: number[] = [];
  const stop = elapsedMs.subscribe((elapsed) => seen.push(elapsed));
  vi.advanceTimersByTime(1000);
  stop();
  // The interval has to end with the last subscriber.
  expect(vi.getTimerCount()).toBe(0);
  expect(seen).toEqual([16.125 * HOUR, 16.125 * HOUR + 1000]);

  // The answer has id 4 while the running fast had id 3. The history must gain one entry, not two.
  api.endFast.mockResolvedValue({ ...from8pm, id: serverId(4), end_at: new Date().toISOString() });
  await endFast();
  expect(showSuccess).toHaveBeenCalledWith('Fast ended · 16.1h logged');
  expect([get(activeFast), get(fastHistory)?.map(({ id }) => id)]).toEqual([null, [4, 1]]);
});

test('a scheduled fast starts once, up to four hours late', async () => {
  // A failed start must not mark the day as done, or the next check wouldn't try again.
  api.startFast.mockRejectedValueOnce(new Error('Broken'));
  await checkScheduleAndStart();
  expect(settings.fastingScheduleLastFired.get()).toBeNull();
  // Simultaneous checks share one promise, so together they add only the second call.
  await Promise.all([checkScheduleAndStart(), checkScheduleAndStart()]);
  activeFast.set(null);
  await checkScheduleAndStart();
  expect(api.startFast).toHaveBeenCalledTimes(2);

  // One second past the four hours the day is given up: it is marked as done without a start.
  vi.setSystemTime(new Date('2026-03-06T12:00:01'));
  activeFast.set(null);
  await checkScheduleAndStart();
  expect(api.startFast).toHaveBeenCalledTimes(2);
  expect(settings.fastingScheduleLastFired.get()).toBe('2026-03-06');
});

test('a browser announces a reached fasting goal once, also after a reload', async () => {
  // With 15 of 16 hours over, the goal is exactly one hour away.
  const running = fast(5, 15);
  api.getActiveFast.mockResolvedValue(running);
  currentUser.set(LOCAL_USER);
  followFasts();
  // The async variant lets the promises of the first read settle, and only then is the timer for
  // the goal set.
  await vi.advanceTimersByTimeAsync(HOUR - 1);
  expect(notify).not.toHaveBeenCalled();
  await vi.advanceTimersByTimeAsync(1);
  const message = "You've hit your 16.0h fast goal.";
  const all = ['fastingNotifyOnGoal', 'Fast goal reached', message, expect.anything()];
  expect(notify.mock.calls).toEqual([all]);

  // The server gives the fast another id.
  api.getActiveFast.mockResolvedValue({ ...running, id: serverId(6) });
  dispatchEvent(new Event('zv:offline-synced'));
  // Following again reads the stored message, as a reload would. The id is now 6 instead of 5, but
  // the equal start_at still identifies the fast.
  followFasts();
  await vi.advanceTimersByTimeAsync(HOUR);
  expect([get(activeFast)?.id, notify.mock.calls.length]).toEqual([6, 1]);
});
