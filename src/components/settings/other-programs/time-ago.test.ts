/*
 * Fixes the clock at noon UTC on 31 January 2027 and checks the texts for times at the edges of
 * the units.
 */
import { get } from 'svelte/store';
import { beforeEach, expect, test, vi } from 'vitest';
import { timeAgo } from './time-ago';

beforeEach(() => {
  vi.stubEnv('TZ', 'UTC');
  vi.useFakeTimers({ now: new Date('2027-01-31T12:00:00Z') });
  return () => {
    vi.useRealTimers();
    vi.unstubAllEnvs();
  };
});

// 11:00:01 is 59 minutes and 59 seconds ago, rounded down to 59m. Exactly 30 days ago already
// gives the date.
test.each([
  [null, 'never'],
  ['2027-01-31 11:59:01', 'just now'],
  // The server's clock is a little ahead.
  ['2027-01-31T12:00:30+00:00', 'just now'],
  ['2027-01-31 11:00:01', '59m ago'],
  ['2027-01-30T12:00:01Z', '23h ago'],
  ['2027-01-02 11:59:59', '29d ago'],
  ['2027-01-01 12:00:00', 'Jan 1, 2027'],
  ['2027-02-02 12:00:00', 'Feb 2, 2027'],
  ['some day', 'some day'],
])('%j reads "%s"', (time, text) => {
  expect(get(timeAgo)('settings_webhooks', time)).toBe(text);
});
