/*
 * Checks the backup schedule with fixed clocks: when a backup is due, when the next one is
 * expected, and how ages and typed settings are read. The current time is passed in each time, so
 * no timer or system clock is involved.
 */
import { expect, test } from 'vitest';
import {
  backupAge,
  isBackupDue,
  nextBackupAt,
  retentionOf,
  usableRetention,
  usableTime,
  type BackupRhythm,
} from './backup-schedule';

/**
 * Text without an offset is read as local time, which is also what the schedule calculates in.
 */
const day = (text: string) => new Date(text);
const plan = (schedule: BackupRhythm, time: string, last?: string) => ({
  schedule,
  time,
  lastAutoRun: last ? day(last).toISOString() : null,
});

// The last backup must be old enough, and the time of day must have passed since. In the first
// weekly case it is 6 days and 9 hours old, short of the 6.5 days needed.
test.each([
  ['daily', '03:00', '2026-03-04T03:05', '2026-03-05T02:50', false],
  ['daily', '03:00', '2026-03-04T03:05', '2026-03-05T03:01', true],
  ['daily', '03:00', '2026-03-05T03:01', '2026-03-05T23:00', false],
  ['daily', '23:00', undefined, '2026-03-05T08:00', true],
  ['daily', '23:00', '2026-03-04T08:00', '2026-03-05T08:00', true],
  ['weekly', '03:00', '2026-03-01T03:00', '2026-03-07T12:00', false],
  ['weekly', '03:00', '2026-03-01T03:00', '2026-03-08T03:00', true],
  ['monthly', '03:00', '2026-03-01T03:00', '2026-03-28T04:00', false],
  ['monthly', '03:00', '2026-03-01T03:00', '2026-03-29T04:00', true],
  ['daily', '03:00', '2027-01-01T00:00', '2026-03-05T08:00', true],
  ['off', '03:00', undefined, '2026-03-05T08:00', false],
  ['daily', 'ab:cd', undefined, '2026-03-05T08:00', false],
] as const)('%s at %s, last on %s: on %s it is due: %s', (schedule, time, last, now, due) => {
  expect(isBackupDue(plan(schedule, time, last), day(now))).toBe(due);
});

// At 08:00 the last 23:00 was yesterday evening, after a backup that is 24 hours old, so each
// morning yields exactly one.
test('opening the app for an hour each morning is enough for daily backups, also of late evenings', () => {
  let last: string | undefined;
  let backups = 0;
  for (let date = 1; date <= 30; date++)
    for (let minute = 0; minute <= 60; minute += 5) {
      const now = new Date(2026, 3, date, 8, minute);
      if (!isBackupDue(plan('daily', '23:00', last), now)) continue;
      last = now.toISOString();
      backups++;
    }
  expect(backups).toBe(30);
});

// In the third case half a day must pass after 20:00, until 08:00 on the 6th. That rules out 03:00
// on the 6th and leaves the 7th.
test.each([
  ['daily', undefined, '2026-03-05T02:00', '2026-03-05T03:00'],
  ['daily', undefined, '2026-03-05T04:00', '2026-03-06T03:00'],
  ['daily', '2026-03-05T20:00', '2026-03-05T21:00', '2026-03-07T03:00'],
  ['weekly', '2026-03-01T03:04', '2026-03-07T03:04', '2026-03-08T03:00'],
] as const)('%s, last on %s: seen on %s the next is on %s', (schedule, last, now, next) => {
  expect(nextBackupAt(plan(schedule, '03:00', last), day(now))).toEqual(day(next));
});

test('the age of a backup is in words, and only possible settings are taken', () => {
  const now = day('2026-03-05T12:00');
  const ago = (seconds: number) =>
    backupAge(new Date(now.getTime() - seconds * 1000).toISOString(), now);
  // 20 seconds round to 0 minutes but count as 1, and 36 hours are 1.5 days, rounded to 2.
  expect([ago(20), ago(35 * 3600), ago(36 * 3600)]).toEqual([
    ['min', 1],
    ['hr', 35],
    ['days', 2],
  ]);
  expect([ago(-60), backupAge(null, now)]).toEqual([null, null]);
  expect(['7:05', '7:5', '24:00'].map(usableTime)).toEqual(['07:05', null, null]);
  expect(['0', '100', '', '12'].map(usableRetention)).toEqual([null, null, null, 12]);
  // 0 and unreadable text fall back to 7, while 120 is cut to 99.
  expect([0, 'x', 120, 3].map(retentionOf)).toEqual([7, 7, 99, 3]);
});
