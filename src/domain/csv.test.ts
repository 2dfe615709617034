/*
 * Writes one line of awkward cells, compares its exact text and reads it back.
 */
import { expect, test } from 'vitest';
import { csvLine } from './csv';
import { readTable, runToEnd } from './table';

test('a CSV file can be read again, and no text in it runs as a formula', () => {
  const line = csvLine(['cup, heaped', 'say "hi"', '=1+1', -2, null, '-']);
  // The number -2 stays bare, because only strings get the apostrophe.
  expect(line).toBe('"cup, heaped","say ""hi""",\'=1+1,-2,,\'-\n');
  expect(runToEnd(readTable(line)).titles.slice(0, 2)).toEqual(['cup, heaped', 'say "hi"']);
});
