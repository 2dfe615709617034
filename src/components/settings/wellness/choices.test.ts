/*
 * Checks that typed text becomes whole days from 1 to 180.
 */
import { expect, test } from 'vitest';
import { daysTyped } from './choices';

test.each([
  ['', 1],
  ['0', 1],
  ['-3', 1],
  ['2.9', 2],
  ['400', 180],
])('typed as "%s" it is %i days', (text, days) => expect(daysTyped(text, 180)).toBe(days));
