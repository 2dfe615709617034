/*
 * Checks that a diary week begins on Sunday: Wednesday, December 30 goes back three days to
 * December 27.
 */
import { expect, test } from 'vitest';
import { datesOfWeek } from './week';

test('a week can go over the end of a year', () => {
  expect(datesOfWeek('2026-12-30')).toEqual([
    '2026-12-27',
    '2026-12-28',
    '2026-12-29',
    '2026-12-30',
    '2026-12-31',
    '2027-01-01',
    '2027-01-02',
  ]);
  expect(datesOfWeek('2027-01-03')[0]).toBe('2027-01-03');
});
