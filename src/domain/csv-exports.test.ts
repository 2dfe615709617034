/*
 * Writes days with the export tables and reads the text back with the table reader, so that
 * quoting and columns are checked together. The line of exercise is compared as raw text.
 */
import { expect, test } from 'vitest';
import { activityTable, diaryTable, fullNutritionTable } from './csv-exports';
import type { ActivityEntry, DiaryDay, DiaryItem } from './records';
import { readTable, runToEnd } from './table';

const item: DiaryItem = {
  uuid: 'a',
  meal: 5,
  name: 'Rice, "dry"',
  portion: 150,
  quantity: 2,
  unit: 'cup, heaped',
  nutrition: { calories: 200.4, sodium: 400, omega: 0.004 },
};
const day = (...items: DiaryItem[]) => ({ date: '2026-03-05', items }) as unknown as DiaryDay;
const read = (text: string) => {
  const { titles, rows } = runToEnd(readTable(text));
  return [titles, ...rows.map(({ cells }) => cells)];
};

test('the exported diary has the amounts that were eaten, not those of one portion', () => {
  const { header, lines } = diaryTable;
  // In the second entry a portion of 0 counts as 100 and the missing quantity as 1, which gives
  // the amount of 100.
  const rows = read(header + lines(day(item, { ...item, portion: 0, quantity: null })));
  expect(rows[1]).toEqual([
    '2026-03-05',
    '5',
    'Rice, "dry"',
    '300',
    'cup, heaped',
    '401',
    '0.0',
    '0.0',
    '0.0',
  ]);
  expect(rows[2]![3]).toBe('100');
});

test('the long export has a column for each nutrient, also for the person’s own', () => {
  const custom = [{ id: 'omega', label: 'Omega, 3', unit: '', category: 'custom' }];
  const { header, lines } = fullNutritionTable({ mealNames: ['Breakfast'], custom });
  const [titles, cells] = read(header + lines(day(item)));
  const row = Object.fromEntries(titles!.map((title, at) => [title, cells![at]]));
  // Meals count from 0, so meal 5 without a name becomes Meal 6. Omega is doubled before it is
  // rounded: 0.004 becomes 0.008 and then 0.01.
  expect(row).toMatchObject({
    Meal: 'Meal 6',
    Brand: '',
    Amount: '300',
    'Calories (kcal)': '400.8',
    'Salt (g)': '2',
    'Fat (g)': '',
    'Omega, 3': '0.01',
  });
});

test('the export of exercise', () => {
  const run = { date: '2026-03-05', name: '=Run', kcal: -3, met: 3, is_template: 1 };
  // The negative energy is raised to 0, and the name gets an apostrophe because it begins with an
  // equals sign.
  expect(activityTable.lines(run as unknown as ActivityEntry)).toBe(
    "2026-03-05,'=Run,0,,,manual_form,3.0,1\n",
  );
});
