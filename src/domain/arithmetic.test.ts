/*
 * Checks how typed text becomes numbers, and how numbers are written for a reader. The tables put
 * parseExpression, parseDecimal and readNumber side by side, because they treat the same text
 * differently: "1,5" is 15 for the first and 1.5 for the last.
 */
import { expect, test, vi } from 'vitest';
import { parseDecimal, parseExpression, readNumber, withDecimals, writtenHere } from './arithmetic';

test.each([
  ['120 + 35', 155],
  ['2 * (3 + 4)', 14],
  ['10 / 4', 2.5],
  ['7 - 2 - 1', 4],
  ['2 * 3 ** 2', 18],
  ['2 ** 3 ** 2', 512],
  ['2 ** -1', 0.5],
  ['(-2) ** 2', 4],
  ['2 - +3', -1],
  ['5. + .5', 5.5],
  ['12 kg', 12],
  ['1,5', 15],
  ['1 / 0', 0],
  ['0 / 0', 0],
])('%s is %d', (text, value) => expect(parseExpression(text)).toBe(value));

// "2 - -3" loses its blanks, "--" becomes one token that no rule accepts, and the number at the
// start is returned. The 100,000 brackets exhaust the stack, which ends in the same fallback.
test.each([
  ['2 - -3', 2],
  ['2 ++ 3', 2],
  ['-2 ** 2', -2],
  ['05 + 1', 5],
  ['00.5', 0.5],
  ['1.5.2', 1.5],
  ['3 (4)', 3],
  [' 7 + (2', 7],
  ['.', 0],
  ['kg', 0],
  ['', 0],
  ['Infinity', 0],
  ['('.repeat(100_000), 0],
])('%.20s is no calculation: its first number is %d', (text, value) =>
  expect(parseExpression(text)).toBe(value),
);

test.each([
  [' 12,345 g', 12.345],
  ['-3', -3],
  [7, 7],
  ['', NaN],
  [null, NaN],
  ['g', NaN],
])('%j is read as %d', (value, number) => expect(parseDecimal(value)).toBe(number));

test.each([
  ['12,5', 12.5],
  ['0', 0],
  ['12 g', 12],
  ['-3', -3],
  ['120 + 35', 155],
  ['3 * (1,5+2)', 10.5],
  ['(2+3)*4', 20],
  ['1/2', 0.5],
  ['120 +', 120],
  ['1 1/2', 1.5],
  ['1½', 1.5],
  ['2 ¾ * 2', 5.5],
  ['½', 0.5],
  ['1/½', 2],
  ['3 - 1 1 / 4', 1.75],
  ['1 200/2', 600],
  ['', NaN],
  ['abc', NaN],
])('%j says %d', (text, number) => {
  // toBe compares with Object.is, so NaN matches NaN.
  expect(readNumber(text)).toBe(number);
});

test('numbers are written in the language that the browser asks for, not in its own', () => {
  vi.stubGlobal('navigator', { language: 'de-DE' });
  expect([withDecimals(0.171, 2), writtenHere(62190)]).toEqual(['0,17', '62.190']);
  vi.unstubAllGlobals();
});
