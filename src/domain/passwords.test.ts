/*
 * Checks the first broken rule and the strength score side by side, since they are independent:
 * 'aB3$xyz' is too short to be accepted, yet scores 3.
 */
import { expect, test } from 'vitest';
import { translate } from '@/i18n';
import { passwordStrength, validatePassword } from './passwords';

const SHORT = 'Password must be at least 8 characters';

// Length counts UTF-16 units, so three emoji and a letter make 7. Spaces and é count as special
// characters. The last row meets all five points, but the score ends at 4.
test.each([
  [null, SHORT, 0, undefined],
  ['a', SHORT, 0, 'Too weak'],
  ['aB3$xyz', SHORT, 3, 'Strong'],
  ['😀😀😀a', SHORT, 1, 'Weak'],
  ['ABCDEFG1', 'Password must include a lowercase letter', 2, 'Fair'],
  ['abcdefgh', 'Password must include an uppercase letter', 1, 'Weak'],
  ['abcdefghijkl', 'Password must include an uppercase letter', 2, 'Fair'],
  ['Abcdefg!', 'Password must include a number', 3, 'Strong'],
  ['Abcdefg1', 'Password must include a special character', 3, 'Strong'],
  ['Abcdef 1', null, 4, 'Very strong'],
  ['Abcdefé1', null, 4, 'Very strong'],
  ['Correct horse 1', null, 4, 'Very strong'],
])('%s: %s, %i', (password, problem, score, label) => {
  expect(validatePassword(password, translate)).toBe(problem);
  const strength = passwordStrength(password);
  expect([strength.score, strength.label && translate(strength.label)]).toEqual([score, label]);
});
