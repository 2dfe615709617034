/*
 * Checks that shares add up to 100 unless all are zero, and that earlier parts win ties.
 */
import { expect, test } from 'vitest';
import { wholePercents } from './whole-percents';

test.each([
  [
    [90, 40, 40],
    [53, 24, 23],
  ],
  [
    [1, 1, 1],
    [34, 33, 33],
  ],
  [
    [50, 0, 0],
    [100, 0, 0],
  ],
  [
    [0, 0, 0],
    [0, 0, 0],
  ],
])('%j are %j per cent', (parts, percents) => expect(wholePercents(parts)).toEqual(percents));
