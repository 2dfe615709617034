/*
 * Checks reading, showing and changing stored times. The moments are built from local parts, so
 * the expected hours hold in whatever time zone the tests run.
 */
import { expect, test } from 'vitest';
import { applyTimeOfDay, storedMoment, timeOfDayText } from './time-of-day';

/**
 * The 37 seconds show whether a time was kept as it was or built anew, which would set them to 0.
 */
const logged = new Date(2024, 4, 1, 8, 12, 37).toISOString();
const now = new Date(2024, 4, 9, 20, 30);
const at = (day: number, hour: number, minute: number) =>
  new Date(2024, 4, day, hour, minute).toISOString();

test.each([
  ['another time of the same day', logged, '19:30', at(1, 19, 30)],
  ['the same moment, to the second, if it was not changed', logged, '08:12', logged],
  ['today where there was none', undefined, '07:00', at(9, 7, 0)],
  ['nothing for an empty field', logged, '', logged],
  ['nothing for what is no time', logged, 'noon', logged],
  ['nothing for what was no moment', 'once', '07:00', 'once'],
])('a typed time gives %s', (_, stored, typed, moment) =>
  expect(applyTimeOfDay(stored, typed, now)).toBe(moment),
);

test('a moment is shown as the local time of day', () =>
  expect([logged, null, 'once'].map(timeOfDayText)).toEqual(['08:12', '', '']));

// A text with a `T` is returned as it is. Otherwise a `Z` at the end is removed before one is
// added, so it never appears twice.
test.each([
  ['2024-05-01 21:30:00', '2024-05-01T21:30:00Z'],
  ['2024-05-01 21:30:00Z', '2024-05-01T21:30:00Z'],
  ['2024-05-01T21:30:00+02:00', '2024-05-01T21:30:00+02:00'],
  [null, null],
])('a server that writes %s means %s', (stored, moment) =>
  expect(storedMoment(stored)).toBe(moment),
);
