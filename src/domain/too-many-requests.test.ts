/*
 * Checks how long a rest an answer asks for, and how `Rests` applies it to requests that overlap.
 * The time is fixed, so rests can be compared exactly.
 */
import { expect, test } from 'vitest';
import { HOUR, MINUTE, SECOND } from './lengths-of-time';
import { Rests, restAfter, type ServiceAnswer } from './too-many-requests';

const NOW = Date.parse('2026-03-01T12:00:00Z');
const limited = { message: 'API rate limit exceeded for 203.0.113.7.' };

// A date that is over gives minus one hour, so the minimum of a minute applies, as it does without
// a header. A 403 counts only if its data speaks of a limit.
test.each([
  ['a page without a word on how long', 429, {}, '<html>Too Many Requests</html>', MINUTE],
  ['seconds', 429, { 'Retry-After': '120' }, {}, 2 * MINUTE],
  ['a date', 429, { 'retry-after': 'Sun, 01 Mar 2026 12:00:45 GMT' }, {}, 45 * SECOND],
  ['a date that is over', 429, { 'retry-after': 'Sun, 01 Mar 2026 11:00:00 GMT' }, {}, MINUTE],
  ['GitHub’s hour', 403, { 'X-RateLimit-Reset': `${(NOW + HOUR) / SECOND}` }, limited, HOUR],
  ['a wrong key', 403, { 'X-RateLimit-Remaining': '9' }, { code: 'API_KEY_INVALID' }, undefined],
])('a service is left alone as long as it wants: %s', (_, status, headers, data, rest) => {
  expect(restAfter({ status, headers, data }, NOW)).toBe(rest);
});

test('an answer that was already under way counts, also if the service is tired by then', async () => {
  const rests = new Rests(() => NOW);
  const url = 'https://food.example.org/search';
  let arrive = (_: ServiceAnswer) => {};
  // `ask` calls `send` before it first waits, so `arrive` is already set here. Awaiting `early`
  // now would never end.
  const early = rests.ask(url, () => new Promise<ServiceAnswer>((resolve) => (arrive = resolve)));
  await expect(rests.ask(url, async () => ({ status: 429, data: '' }))).rejects.toThrow('1 min');
  arrive({ status: 200, data: 'soup' });
  expect(await early).toMatchObject({ data: 'soup' });
});
