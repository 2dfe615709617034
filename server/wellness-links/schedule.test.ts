/*
 * Checks which sync time counts as the last one at a given moment, by running chosen settings
 * through `scheduleOf` and its result through `lastSyncTime`.
 */
import { expect, test } from 'vitest';
import { lastSyncTime, scheduleOf } from './schedule';

const VIENNA = 'Europe/Vienna';
/**
 * Vienna is two hours ahead of UTC in June, so these are local times there.
 */
const at = (time: string) => Date.parse(`${time}:00+02:00`);

// For 05:00 in a window from 22:00, the window began yesterday. Seven hours have passed, which
// hold two whole intervals of 180 minutes, so the result is 22:00 plus six hours, 04:00.
test.each([
  ['never chosen: once a day at two', {}, '2026-06-10T13:59', '2026-06-09T14:00'],
  ['and from two on today', {}, '2026-06-10T14:00', '2026-06-10T14:00'],
  ['at a time of its own', { WindowStart: '06:30' }, '2026-06-10T20:00', '2026-06-10T06:30'],
  ['every two hours', { Interval: 120 }, '2026-06-10T09:59', '2026-06-10T08:00'],
  [
    'within hours of the day',
    { Interval: 60, WindowStart: '08:30', WindowEnd: '20:00' },
    '2026-06-10T10:00',
    '2026-06-10T09:30',
  ],
  [
    'and not outside of them',
    { Interval: 60, WindowStart: '08:30', WindowEnd: '20:00' },
    '2026-06-10T20:00',
    undefined,
  ],
  [
    'over midnight',
    { Interval: 180, WindowStart: '22:00', WindowEnd: '07:00' },
    '2026-06-10T05:00',
    '2026-06-10T04:00',
  ],
  [
    'over midnight, and not by day',
    { Interval: 180, WindowStart: '22:00', WindowEnd: '07:00' },
    '2026-06-10T12:00',
    undefined,
  ],
  ['until an end alone', { Interval: 30, WindowEnd: '09:00' }, '2026-06-10T09:10', undefined],
])('%s', (_, chosen, now, time) => {
  const settings = Object.fromEntries(
    Object.entries(chosen).map(([name, value]) => [`withingsSync${name}`, value]),
  );
  const last = lastSyncTime(scheduleOf(settings, 'withings'), VIENNA, at(now));
  expect(last).toBe(time && at(time));
});
