/*
 * Checks the sleep debt, the chronotype and the shares of the sleep stages. The nights are given
 * as a list that begins with today and goes back one day per entry, and are turned into readings
 * under a single source. Labels and times are compared as the text a person sees.
 */
import { expect, test } from 'vitest';
import { translate } from '@/i18n';
import { addDays } from '../dates';
import type { Goals } from '../records';
import { chronotype, clockText, sleepMidpoint } from './chronotype';
import { debtTone, sleepDebt } from './sleep-debt';
import { stageShares } from './sleep-stages';

/**
 * A Monday, which the test of the weekday goals relies on.
 */
const TODAY = '2026-03-30';
/** Makes readings for the last nights, beginning with today's. */
const nights = (...days: Record<string, number>[]) => ({
  garmin: Object.fromEntries(days.map((day, ago) => [addDays(TODAY, -ago), day])),
});
const slept = (...minutes: number[]) =>
  nights(...minutes.map((sleep_duration_min) => ({ sleep_duration_min })));

// In the first row the nights miss 60, 30 and 0 minutes of 480; the 20 extra minutes of the last
// one are not subtracted. In the last row the short night is the eighth, one day outside the
// window of seven.
test.each<[string, number[], Goals, number, number, string]>([
  ['a long night makes up for none', [420, 450, 500], {}, 90, 3, 'warning'],
  ['a goal of one’s own', [420, 450, 500], { sleep_duration_min: { min: 450 } }, 30, 3, 'warning'],
  ['two hours', [360], {}, 120, 1, 'bad'],
  ['all of it slept', [480, 510], {}, 0, 2, 'good'],
  ['what lies before the window', [480, 480, 480, 480, 480, 480, 480, 60], {}, 0, 7, 'good'],
])('sleep debt: %s', (_, minutes, goals, debtMin, count, tone) => {
  const debt = sleepDebt(slept(...minutes), TODAY, 7, goals)!;
  expect(debt).toMatchObject({ debtMin, nights: count });
  expect(debtTone(debt)).toBe(tone);
});

test('the sleep debt uses each weekday’s own goal', () => {
  const days = [600, 480, 480, 480, 480, 480, 600];
  // These are a Monday and the Sunday before it.
  const debt = sleepDebt(slept(480, 480), TODAY, 7, {
    sleep_duration_min: { sharedGoal: false, days },
  });
  // The list of goals begins with Sunday: Sunday misses 120 of 600 minutes and Monday none of 480.
  // If it began with Monday, both would miss 120. The goal shown is the mean of all seven days,
  // 3600 / 7 ≈ 514, not of the two nights slept.
  expect(debt).toEqual({ debtMin: 120, nights: 2, goalMin: 514 });
});

test('without any night there is no sleep debt and no chronotype', () => {
  expect(sleepDebt(nights({ steps: 1 }), TODAY, 14, {})).toBeNull();
  expect(chronotype(nights({ steps: 1 }), TODAY)).toBeNull();
});

/** Makes a night of eight hours around a time. */
const around = (middle: number) => ({
  sleep_start_min: (middle + 1200) % 1440,
  sleep_end_min: (middle + 240) % 1440,
});

// Times near midnight must be averaged around the clock: a plain mean of 1430 and 10 would be
// noon. The fourth row has (4 × 180 + 300) / 5 = 204, which is 3:24, where a median would give
// 3:00.
test.each([
  ['both sides of midnight', [1430, 1430, 1430, 10, 10, 10], 'Early Bird', '12:00 AM'],
  ['before midnight', [1380, 1380, 1380, 1380, 1380], 'Early Bird', '11:00 PM'],
  ['exactly two', [120, 120, 120, 120, 120], 'Morning Type', '2:00 AM'],
  ['a plain mean', [180, 180, 180, 180, 300], 'Morning Type', '3:24 AM'],
  ['by day', [720, 720, 720, 720, 720], 'Night Owl', '12:00 PM'],
])('chronotype: %s', (_, middles, label, time) => {
  const type = chronotype(nights(...middles.map(around)), TODAY)!;
  expect(type.label && translate(type.label)).toBe(label);
  // The check with "in" narrows the type, and gives false, which fails the test, if there were too
  // few nights.
  expect('midpointMin' in type && clockText(type.midpointMin, '12h')).toBe(time);
});

test('four nights are too few for a chronotype', () => {
  const type = chronotype(nights(...[180, 180, 180, 180].map(around)), TODAY);
  expect(type).toEqual({ label: null, nights: 4, needed: 5 });
  // A night from 1380 to 420 crosses midnight, so its end counts as 1860; the middle, 1620, wraps
  // to 180.
  expect([sleepMidpoint(1380, 420), sleepMidpoint(60, 480), sleepMidpoint(60, undefined)]).toEqual([
    180,
    270,
    null,
  ]);
  // Minutes are rounded before they are split into hours, so 59.7 becomes 1:00 and not 12:60.
  expect([59.7, 1395, null].map((minutes) => clockText(minutes, '12h'))).toEqual([
    '1:00 AM',
    '11:15 PM',
    '—',
  ]);
  expect(clockText(1395, '24h')).toBe('23:15');
});

test('the time awake is a percentage of the night', () => {
  const day = { sleep_deep_min: 60, sleep_rem_min: 90, sleep_light_min: 240, sleep_wake_min: 10 };
  expect(stageShares(day).map(({ share }) => share)).toEqual([15, 22.5, 60, 2.5]);
  // A day without stages has a total of zero, which must give shares of 0 and not NaN.
  expect(stageShares({}).map(({ share }) => share)).toEqual([0, 0, 0, 0]);
});
