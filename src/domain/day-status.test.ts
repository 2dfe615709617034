/*
 * Checks the limits of a day's status: with a goal of 2000 kcal, 1800 and 2200 are still on
 * target.
 */
import { expect, test } from 'vitest';
import { dayStatus } from './day-status';

test.each([
  [1000, 2000, false, 'under'],
  [1800, 2000, false, 'on'],
  [2200, 2000, false, 'on'],
  [2250, 2000, false, 'over'],
  [2250, 2000, true, 'on'],
  [0, 2000, false, 'none'],
])('%i kcal of %i (at least: %s): %s', (kcal, goal, isMin, status) => {
  expect(dayStatus('2026-03-04', '2026-03-05', kcal, goal, isMin)).toBe(status);
  // A later date counts before any amount does.
  expect(dayStatus('2026-03-06', '2026-03-05', kcal, goal, isMin)).toBe('future');
});
