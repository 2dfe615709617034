import { expect, test } from 'vitest';
import { csvLine, decodeText, splitCsvFields, splitCsvRecords } from './csv';

const table = (text: string, separator?: string) =>
  splitCsvRecords(text, separator).map((record) => splitCsvFields(record, separator));

test('a quotation mark means something only where a cell begins', () => {
  expect(table('Pizza 12",250\nOats,370\nBread 10",240\nMilk,64')).toEqual([
    ['Pizza 12"', '250'],
    ['Oats', '370'],
    ['Bread 10"', '240'],
    ['Milk', '64'],
  ]);
});

test.each([
  ['\uFEFFa,b\r\n\r\n  \n1,\r2', ',', [['a', 'b'], ['1', ''], ['2']]],
  ['"one, two","say ""hi""","line\nbreak"', ',', [['one, two', 'say "hi"', 'line\nbreak']]],
  ['05.03.2026;Müsli;1.370,5', ';', [['05.03.2026', 'Müsli', '1.370,5']]],
  [
    '"never closed,1\nOats,2',
    ',',
    [
      ['"never closed', '1'],
      ['Oats', '2'],
    ],
  ],
])('%j', (text, separator, expected) => {
  expect(table(text, separator)).toEqual(expected);
});

test('what is written is read again, and no text runs as a formula', () => {
  const line = csvLine(['cup, heaped', 'say "hi"', '=1+1', -2, null, '-']);
  expect(line).toBe('"cup, heaped","say ""hi""",\'=1+1,-2,,\'-\n');
  expect(table(line)[0]!.slice(0, 2)).toEqual(['cup, heaped', 'say "hi"']);
});

test('umlauts of a spreadsheet arrive whole', () => {
  expect(decodeText(Uint8Array.of(0x4d, 0xfc, 0x73, 0x6c, 0x69))).toBe('Müsli');
  expect(decodeText(new TextEncoder().encode('Müsli'))).toBe('Müsli');
});
