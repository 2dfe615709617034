import { expect, test } from 'vitest';
import { expiryAfter } from './expiry';

test.each([
  ['1.5', '2027-01-02 22:00:00'],
  [1, '2027-01-02 10:00:00'],
  ['', null],
  ['0', null],
  ['-2', null],
  ['soon', null],
  ['1e9', null],
])('%j days after New Year’s morning is %j', (days, expiry) => {
  expect(expiryAfter(days, new Date('2027-01-01T10:00:00Z'))).toBe(expiry);
});
