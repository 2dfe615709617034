/*
 * Checks how text becomes a table. Most cases go through `read`, which runs `readTable` to its end
 * and puts the titles before the other rows, so the separator and the line numbers are left out.
 */
import { expect, test } from 'vitest';
import { readTable, runToEnd } from './table';

const read = (text: string) => {
  const { titles, rows } = runToEnd(readTable(text));
  return [titles, ...rows.map(({ cells }) => cells)];
};

test('a quotation mark counts only at the beginning of a cell', () => {
  expect(read('Pizza 12",250\nOats,370\nBread 10",240\nMilk,64')).toEqual([
    ['Pizza 12"', '250'],
    ['Oats', '370'],
    ['Bread 10"', '240'],
    ['Milk', '64'],
  ]);
});

// In the last case, the mark before `never` meets its next mark before `Bread`. No cell ends there
// and line breaks lie between, so it stays text.
test.each([
  ['\uFEFFa,b\r\n\r\n  \n1,\r2', [['a', 'b'], ['1', ''], ['2']]],
  ['"one, two","say ""hi""","line\nbreak"', [['one, two', 'say "hi"', 'line\nbreak']]],
  ['05.03.2026;Müsli;1.370,5', [['05.03.2026', 'Müsli', '1.370,5']]],
  [
    'name\tcalories\nOats\t"0,5"',
    [
      ['name', 'calories'],
      ['Oats', '0,5'],
    ],
  ],
  ['sep=;\r\nOats, rolled;0,5', [['Oats, rolled', '0,5']]],
  ['"Light" butter,250', [['Light butter', '250']]],
  [
    'a,"never closed,1\nb,Oats,2\nc,"Bread, dark",3',
    [
      ['a', '"never closed', '1'],
      ['b', 'Oats', '2'],
      ['c', 'Bread, dark', '3'],
    ],
  ],
])('%j', (text, expected) => {
  expect(read(text)).toEqual(expected);
});

// The `sep=` line isn't counted, but empty rows are, and a quoted line break doesn't start a new
// row: the titles are 1, the blank row 2, `two\nlines` 3, `;;` 4 and `3;` 5.
test('lines of a table are counted as a spreadsheet does', () => {
  const text = 'sep=;\na;b\n\n"two\nlines";1\n;;\n3;';
  expect(runToEnd(readTable(text)).rows.map(({ line }) => line)).toEqual([3, 5]);
});

test('a long file of quotation marks is read as quickly as others', () => {
  const text = 'a,"b\n'.repeat(200_000);
  // One less than 200,000, because the first row becomes the titles.
  expect(runToEnd(readTable(text)).rows).toHaveLength(199_999);
});

test('a line that is quoted as a whole, or has another separator, is divided like the others', () => {
  const file = ['Date,Name', '"2026-03-05,""Bread, white"""', '2026-03-05;Oats', 'Remark'];
  expect(read(file.join('\n'))).toEqual([
    ['Date', 'Name'],
    ['2026-03-05', 'Bread, white'],
    ['2026-03-05', 'Oats'],
    ['Remark'],
  ]);
});
