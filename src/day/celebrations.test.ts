// @vitest-environment jsdom
import { beforeEach, expect, test, vi } from 'vitest';
import { wholeDay } from '@/domain/day';
import type { DiaryItem } from '@/domain/records';

/**
 * Vitest moves `vi.mock` above the imports, so the mocks that its factories use must be created by
 * `vi.hoisted` to exist by then.
 */
const { notify, canNotify, post } = vi.hoisted(() => ({
  notify: vi.fn(),
  canNotify: vi.fn(),
  post: vi.fn(),
}));
vi.mock('@/app/notices', () => ({ notify }));
vi.mock('@/app/notices/can-notify', () => ({ canNotify }));
vi.mock('@/data/api', () => ({ ZvApi: { post } }));
// The clock stands on the date that `eaten` uses. `celebrateDay` ignores a day that isn't today.
vi.mock('@/platform/clock', () => ({ now: () => new Date('2026-03-05T12:00:00') }));

import { setSetting, settings } from '@/app/settings';
import { celebrateDay } from './celebrations';

const eaten = (nutrition: Record<string, number>, water = 0) =>
  wholeDay('2026-03-05', {
    items: [{ uuid: 'a', nutrition } as DiaryItem],
    water: [{ uuid: 'w', amount: water, time: '' }],
  });
const told = () => notify.mock.calls.map(([, , body]) => body);

beforeEach(() => {
  notify.mockReset();
  canNotify.mockReset().mockResolvedValue(true);
  post.mockReset().mockResolvedValue({ fired: true });
  localStorage.clear();
  setSetting('notifGoalCelebrations', true);
  // The protein goal is a share of the calories: 30% of 2,000 kcal are 600 kcal, which at 4 kcal
  // per gram make 150 g.
  settings.goals.set({ proteins: { max: 30, isPercent: true }, calories: { max: 2000 } });
});

test('a goal in grams is compared with grams, and announced once a day', async () => {
  await celebrateDay(eaten({ calories: 900, proteins: 149 }));
  expect(told()).toEqual([]);
  await celebrateDay(eaten({ calories: 900, proteins: 150 }));
  await celebrateDay(eaten({ calories: 900, proteins: 160 }));
  expect(told()).toEqual(['You hit your Protein goal: 150 g (target: 150)']);
});

test('a goal is not announced twice on several devices, but is without a connection', async () => {
  // `fired: false` means that another device has already claimed this goal, so this one stays
  // silent.
  post.mockResolvedValueOnce({ fired: false });
  await celebrateDay(eaten({ proteins: 200 }));
  expect(told()).toEqual([]);
  expect(post).toHaveBeenCalledWith(expect.anything(), { key: 'proteins', date: '2026-03-05' });
  // If the claim can't be sent, the message is shown anyway. Reaching the calorie goal brings two:
  // the general one and the one about calories.
  post.mockRejectedValue(new Error('Offline'));
  await celebrateDay(eaten({ calories: 2100 }));
  expect(notify.mock.calls.map(([kind]) => kind)).toEqual([
    'notifGoalCelebrations',
    'notifCalorieGoal',
  ]);
});

test('water is celebrated only if a water goal is set', async () => {
  await celebrateDay(eaten({}, 2500));
  expect(told()).toEqual([]);
  setSetting('waterGoalMl', 2000);
  await celebrateDay(eaten({}, 2500));
  expect(told()).toEqual(['You hit your Water goal: 2,500 ml (target: 2,000)']);
});

test('a device without permission to notify leaves the message to others', async () => {
  canNotify.mockResolvedValue(false);
  await celebrateDay(eaten({ proteins: 200 }));
  // Nothing may be claimed without permission, or the other devices would stay silent too. Once
  // permission is given, the same day is still announced.
  expect(post).not.toHaveBeenCalled();
  canNotify.mockResolvedValue(true);
  await celebrateDay(eaten({ proteins: 200 }));
  expect(told()).toHaveLength(1);
});
