/*
 * Checks which dates make up a week, and how a day's calories are judged against the goal.
 */
import { expect, test } from 'vitest';
import { dayStatus, weekOf } from './week-status';

test('a week can go over the end of a year', () => {
  expect(weekOf('2026-12-30')).toEqual([
    '2026-12-27',
    '2026-12-28',
    '2026-12-29',
    '2026-12-30',
    '2026-12-31',
    '2027-01-01',
    '2027-01-02',
  ]);
  expect(weekOf('2027-01-03')[0]).toBe('2027-01-03');
});

// A tenth below or above the goal is still "on": 1800 and 2200 of 2000, but not 2250.
test.each([
  [1000, 2000, 'under'],
  [1800, 2000, 'on'],
  [2200, 2000, 'on'],
  [2250, 2000, 'over'],
  [0, 2000, 'none'],
])('%i kcal of %i: %s', (kcal, goal, status) => {
  expect(dayStatus('2026-03-04', '2026-03-05', kcal, goal)).toBe(status);
  expect(dayStatus('2026-03-06', '2026-03-05', kcal, goal)).toBe('future');
});
