import { expect, test } from 'vitest';
import { dayStatus } from './day-status';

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
