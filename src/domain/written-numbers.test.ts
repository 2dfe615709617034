import { expect, test } from 'vitest';
import { decimalSign, writtenNumber, type DecimalSign } from './written-numbers';

test.each<[string, DecimalSign, number | undefined]>([
  ['0,2', '.', 0.2],
  ['0,125', '.', 0.125],
  ['1 250', '.', 1250],
  ['1\u202F250,5', '.', 1250.5],
  ['1.250,5', '.', 1250.5],
  ['1,250.5', ',', 1250.5],
  ['1’250.5', ',', 1250.5],
  ['1.234.567', '.', 1234567],
  ['1,250', '.', 1250],
  ['1,250', ',', 1.25],
  ['7.2', ',', 7.2],
  [' -4,5 ', ',', -4.5],
  ['1e3', '.', 1000],
  ['.5', '.', 0.5],
  ['12 5', '.', undefined],
  ['1.250 300', ',', undefined],
  ['200 kcal', '.', undefined],
  ['0x10', '.', undefined],
  ['e5', '.', undefined],
  ['', '.', undefined],
  ['1e999', '.', undefined],
])('%j is with "%s" as the decimal sign %s', (text, decimal, number) => {
  expect(writtenNumber(text, decimal)).toBe(number);
});

test.each<[string[], DecimalSign, DecimalSign]>([
  [['1,370', '12'], '.', '.'],
  [['1,370', '12'], ',', ','],
  [['1,370', '12,5'], '.', ','],
  [['1,370,000'], ',', '.'],
  [['1 250', '7.5', '3,4', '2,1'], '.', ','],
])('%j, usually with "%s", is written with "%s"', (cells, usual, decimal) => {
  expect(decimalSign(cells, usual)).toBe(decimal);
});
