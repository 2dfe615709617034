import { expect, onTestFinished, test, vi } from 'vitest';
import { translate } from '@/i18n';
import { addDays, noonOf } from './dates';
import {
  alignedDurationText,
  durationText,
  endedText,
  fastingDays,
  fastingStats,
  isGoal,
  momentText,
  scheduleSays,
  startProblem,
} from './fasting';
import { serverId } from './ids';
import { HOUR, MINUTE } from './lengths-of-time';
import type { Fast } from './records';

let ids = 0;
/** Makes a fast of some hours that ended at a local time. */
function fast(end: string, hours: number, goal_hours = 16): Fast {
  const end_at = new Date(end);
  const start_at = new Date(end_at.getTime() - hours * HOUR).toISOString();
  return { id: serverId(++ids), start_at, end_at: end_at.toISOString(), goal_hours };
}
const running = (now: string, hours: number, goal?: number): Fast => ({
  ...fast(now, hours, goal),
  end_at: null,
});
const TODAY = '2026-03-05';
const now = new Date(`${TODAY}T17:00`);
const until = (last: string, days: number) =>
  Array.from({ length: days }, (_, ago) => fast(`${addDays(last, -ago)}T12:00`, 16));

test.each<[what: string, fasts: Fast[], active: Fast | null, current: number, longest: number]>([
  ['none', [], null, 0, 0],
  ['the last three days and today', until(TODAY, 4), null, 4, 4],
  ['three days until yesterday', until('2026-03-04', 3), null, 0, 3],
  ['more than two months', until(TODAY, 65), null, 65, 65],
  ['an old run and a new one', [...until(TODAY, 2), ...until('2026-02-01', 5)], null, 2, 5],
  ['two on one day', [...until(TODAY, 2), fast(`${TODAY}T16:00`, 3)], null, 2, 2],
  ['short of a goal of its own', [fast(`${TODAY}T12:00`, 18, 20)], null, 0, 0],
  ['without a goal', [fast(`${TODAY}T12:00`, 15, 0)], null, 0, 0],
  ['the running one has got there', until('2026-03-04', 3), running(`${TODAY}T17:00`, 16), 4, 4],
  ['the running one has not', until('2026-03-04', 3), running(`${TODAY}T17:00`, 15.9), 0, 3],
])('the streak: %s', (_, fasts, active, current_streak, longest_streak) => {
  expect(fastingStats(fasts, active, now)).toMatchObject({ current_streak, longest_streak });
});

test('the average and longest fast count only fasts that have ended', () => {
  const fasts = [
    running(`${TODAY}T17:00`, 30),
    fast(`${TODAY}T12:00`, 16.1),
    fast('2026-03-01', 5),
  ];
  const figures = { count: 2, avg_hours: 10.6, longest_hours: 16.1 };
  expect(fastingStats(fasts, fasts[0], now)).toMatchObject(figures);
});

test('a fast counts for the local day: an evening in Los Angeles isn’t tomorrow', () => {
  vi.stubEnv('TZ', 'America/Los_Angeles');
  onTestFinished(() => void vi.unstubAllEnvs());
  const evening = new Date('2026-03-10T02:00:00Z');
  const at = (day: string) => fast(`${day}T12:00`, 16);
  // The clocks went forward on the 8th.
  const fasts = ['2026-03-09', '2026-03-08', '2026-03-07'].map(at);
  expect(fastingStats(fasts, null, evening).current_streak).toBe(3);
  const days = fastingDays(fasts, null, evening);
  expect(days.map(({ date }) => noonOf(date).getDate()).slice(-4)).toEqual([6, 7, 8, 9]);
  expect(days.map(({ hours }) => hours).slice(-4)).toEqual([0, 16, 16, 16]);
});

test('the chart shows each day’s longest fast, and the longest of all fills it', () => {
  const fasts = [fast('2026-03-04T09:00', 14), fast('2026-03-04T23:00', 8), fast('2026-02-19', 99)];
  expect(fastingDays(fasts, null, now).map(({ percent }) => percent)).toEqual([
    ...Array.from({ length: 12 }, () => 0),
    87.5,
    0,
  ]);
  const days = fastingDays(fasts, running(`${TODAY}T17:00`, 20), now);
  expect(days.slice(-2).map(({ percent }) => percent)).toEqual([70, 100]);
});

test.each([
  [durationText(-5, translate), '0h 0m'],
  [durationText(16 * HOUR + 5 * MINUTE + 59_000, translate), '16h 5m'],
  [alignedDurationText(16 * HOUR - 20_000, translate), '16h 00m'],
  [endedText(119_000, translate), 'just now'],
  [endedText(59 * MINUTE, translate), '59m ago'],
  [endedText(23.9 * HOUR, translate), '23h ago'],
  [endedText(24 * HOUR, translate), 'yesterday'],
  [endedText(50 * HOUR, translate), '2d ago'],
])('%s', (text, expected) => expect(text).toBe(expected));

test.each([
  ['2026-03-05T13:30', 'US', '12h', '1:30 PM'],
  ['2026-03-04T21:30', 'US', '12h', 'Yesterday 9:30 PM'],
  ['2026-03-06T00:05', 'US', '24h', 'Tomorrow 00:05'],
  ['2026-03-01T09:00', 'US', '12h', '03/01/2026, 9:00 AM'],
  ['2026-03-01T09:00', 'EU', '24h', '01/03/2026, 09:00'],
  ['2026-03-01T09:00', 'ISO', '24h', '2026-03-01, 09:00'],
  ['2026-03-01T09:00', 'natural', '24h', 'Mar 1, 09:00'],
])('%s (%s, %s) reads %s', (moment, dateFormat, timeFormat, text) => {
  const shortDate = (date: Date) =>
    date.toLocaleDateString('en', { month: 'short', day: 'numeric' });
  const writing = { dateFormat, timeFormat, say: translate, shortDate };
  expect(momentText(new Date(moment), now, writing)).toBe(text);
});

test.each([
  [NaN, 'Invalid date/time'],
  [-MINUTE, "Start time can't be in the future"],
  [0, ''],
  [168 * HOUR, ''],
  [168 * HOUR + MINUTE, 'Start time too far in the past (max 7 days ago)'],
])('a start %s ms ago: "%s"', (ago, problem) => {
  const key = startProblem(new Date(now.getTime() - ago), now);
  expect(key ? translate(key) : '').toBe(problem);
});

test.each([
  [0, false],
  [0.5, true],
  [168, true],
  [168.5, false],
])('%s hours as a goal: %s', (hours, isPossible) => expect(isGoal(hours)).toBe(isPossible));

const daily = { days: [0, 1, 2, 3, 4, 5, 6], time: '08:00', lastFired: null };
test.each([
  ['07:59:59', {}, 'wait'],
  ['08:00:00', {}, 'start'],
  ['12:00:00', {}, 'start'],
  ['12:00:01', {}, 'give up'],
  ['09:00:00', { lastFired: TODAY }, 'wait'],
  ['09:00:00', { lastFired: '2026-03-04' }, 'start'],
  ['09:00:00', { days: [0, 1, 2, 3, 5, 6] }, 'wait'],
  ['19:59:00', { time: '' }, 'wait'],
  ['20:00:00', { time: '' }, 'start'],
] as const)('a schedule at %s %j says %s', (time, changes, says) => {
  expect(scheduleSays({ ...daily, ...changes }, new Date(`${TODAY}T${time}`))).toBe(says);
});
