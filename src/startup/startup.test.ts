// @vitest-environment jsdom
import { get } from 'svelte/store';
import { afterEach, beforeEach, expect, test, vi } from 'vitest';
import { currentDate } from '@/day/state';
import { keepDiaryDate } from '@/day/today';
import { runSteps, type Step } from './steps';
import { followToday } from './today';

// The tests of the date need no server or database.
vi.mock('@/data/api', () => ({ ZvApi: { getDiaryDate: async () => null } }));

beforeEach(() => void vi.useFakeTimers());
afterEach(() => void vi.useRealTimers());

test('a failed step stops the start only if the app can’t run without it', async () => {
  const warn = vi.spyOn(console, 'warn').mockImplementation(() => {});
  const ran: string[] = [];
  const step = (name: string, more: Partial<Step> = {}): Step => ({
    name,
    // A step leaves its name only if it really ran. Those with `broken` instead leave none.
    run: () => void ran.push(name),
    ...more,
  });
  const broken = () => Promise.reject(new Error('broken'));
  // The first step fails without being waited for, the second while the start waits. The one for a
  // phone is skipped, since the test doesn't run as one. Only the third leaves its name.
  await runSteps([
    step('first', { run: broken }),
    step('on a phone', { in: ['phone alone'] }),
    step('second', { wait: true, run: broken }),
    step('third'),
  ]);
  expect(ran).toEqual(['third']);
  expect(warn).toHaveBeenCalledWith('[app] second failed:', 'broken');
  // The database fails while the next step already runs. The first screen is vital too, so it
  // waits for the database, gets its error and never starts.
  const start = runSteps([
    step('database', { vital: true, run: broken }),
    step('meanwhile'),
    step('first screen', { vital: true }),
  ]);
  await expect(start).rejects.toThrow('broken');
  expect(ran).toEqual(['third', 'meanwhile']);
});

test('a diary that shows today moves on half a minute after midnight, but another day stays', () => {
  vi.setSystemTime(new Date(2026, 2, 28, 23, 59));
  currentDate.set('2026-03-28');
  followToday();
  // From 23:59 this leads to 00:00:29, one second too early for the change.
  vi.advanceTimersByTime(60_000 + 29_000);
  expect(get(currentDate)).toBe('2026-03-28');
  vi.advanceTimersByTime(1000);
  expect(get(currentDate)).toBe('2026-03-29');

  // While the date is held, a whole day passes without moving the diary.
  const letGo = keepDiaryDate();
  vi.advanceTimersByTime(86_400_000);
  expect(get(currentDate)).toBe('2026-03-29');
  letGo();

  // This day isn't today, so two more midnights leave it alone. They bring the clock to 1 April.
  currentDate.set('2026-03-01');
  vi.advanceTimersByTime(2 * 86_400_000);
  expect(get(currentDate)).toBe('2026-03-01');

  currentDate.set('2026-04-01');
  // Sets the clock without running any timer, so only the event below can bring the new day.
  vi.setSystemTime(new Date(2026, 3, 2, 7));
  document.dispatchEvent(new Event('visibilitychange'));
  expect(get(currentDate)).toBe('2026-04-02');

  // Timers stand still while a computer sleeps.
  vi.setSystemTime(new Date(2026, 3, 3, 7));
  // No event this time: a regular check has to notice the jump within ten seconds.
  vi.advanceTimersByTime(10_000);
  expect(get(currentDate)).toBe('2026-04-03');
});
