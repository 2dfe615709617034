/*
 * Checks case by case when a new measurement of the server's clock replaces the stored one. Each
 * row changes some fields of one stored pull, and the rest stays equal.
 */
import { expect, test, vi } from 'vitest';
import { betterClockSample, type ClockSample } from './clock';

vi.mock('@/db', () => ({}));

const pull: ClockSample = { rtt: 200, kind: 'pull', at: 0, offset: 0 };

// With 200 ms stored, a push may take up to 400 ms. An offset must differ by more than a minute
// plus half the round trip: 70,000 exceeds 60,250, but 90,000 stays below 150,000.
test.each<[string, Partial<ClockSample>, boolean]>([
  ['a quicker answer', { rtt: 150 }, true],
  ['a slower one', { rtt: 250 }, false],
  ['a push that took a little longer', { rtt: 300, kind: 'push' }, true],
  ['a push that took far longer', { rtt: 500, kind: 'push' }, false],
  ['a clock that was set', { rtt: 500, offset: 70_000 }, true],
  ['a first pull of minutes, which says little', { rtt: 180_000, offset: -90_000 }, false],
  ['a later one', { rtt: 500, at: 6 * 60_000 }, true],
])('%s: %j', (_, next, better) => {
  expect(betterClockSample(pull, { ...pull, ...next })).toBe(better);
});
