import { expect, test } from 'vitest';
import { momentIn } from './zoned-time';

test.each([
  ['Europe/Berlin', '2026-07-01', '08:30', '2026-07-01T06:30:00.000Z'],
  ['Pacific/Kiritimati', '2026-07-01', '00:10', '2026-06-30T10:10:00.000Z'],
  // The clocks show this time twice.
  ['America/Los_Angeles', '2026-11-01', '01:30', '2026-11-01T08:30:00.000Z'],
  ['Europe/Berlin', '2026-10-25', '02:30', '2026-10-25T00:30:00.000Z'],
  // The clocks skip this time, by an hour or by half of one.
  ['America/Los_Angeles', '2026-03-08', '02:30', '2026-03-08T10:00:00.000Z'],
  ['Europe/Berlin', '2026-03-29', '02:30', '2026-03-29T01:00:00.000Z'],
  ['Australia/Lord_Howe', '2026-10-04', '02:10', '2026-10-03T15:30:00.000Z'],
  // On these days the clocks change, but not at this time.
  ['Europe/Berlin', '2026-03-29', '12:00', '2026-03-29T10:00:00.000Z'],
  ['Europe/Berlin', '2026-10-25', '12:00', '2026-10-25T11:00:00.000Z'],
  ['Nowhere/Land', '2026-07-01', '08:30', undefined],
])('in %s on %s clocks show %s at %s', (timezone, date, time, moment) => {
  expect(momentIn(timezone, date, time)).toBe(moment);
});
