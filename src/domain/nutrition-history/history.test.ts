import { expect, test } from 'vitest';
import { mealOf, readHistory, type HistorySourceId } from '.';

const read = (id: HistorySourceId, text: string, monthFirst = false) =>
  readHistory(id, text, { monthFirst }).map(
    ({ date, meal, name, brand, portion, unit, nutrition }) => [
      date,
      meal,
      name + (brand && ` (${brand})`),
      `${portion} ${unit}`,
      nutrition,
    ],
  );

test('a list of foods with the time, the amount in words and vitamins in their own units', () => {
  const file = [
    'Day,Time,Group,Food Name,Amount,Energy (kcal),B1 (Thiamine) (mg),Vitamin D (IU),Folate (µg),Carbs (g),Protein (g),Category',
    '2026-03-05,8:30 AM,Breakfast,"Oats, rolled",1.50 cup,455.25,0.55,400,48,82.1,16,Cereals',
    '2026-03-05,,,Water,1.00 glass,,0,0,0,0,0,',
  ].join('\r\n');
  expect(read('cronometer', file)).toEqual([
    [
      '2026-03-05',
      'Breakfast',
      'Oats, rolled',
      '1.5 cup',
      { calories: 455.25, b1: 0.55, 'vitamin-d': 10, b9: 48, carbohydrates: 82.1, proteins: 16 },
    ],
  ]);
  expect(readHistory('cronometer', file, { monthFirst: false })[0]!.time).toBe('08:30');
});

test('totals of meals become an entry for each, not for the whole day', () => {
  const daily = 'Date,Group,Energy (kcal),Fat (g)\n2026-03-05,Lunch,640,20\n2026-03-05,,640,20';
  expect(read('cronometer', daily)).toEqual([
    ['2026-03-05', 'Lunch', 'Lunch (Cronometer)', '1 serving', { calories: 640, fat: 20 }],
  ]);
  const summary =
    'Date,Meal,Calories,Fat (g),Cholesterol,Sodium (mg),Calcium,Note\n2026-03-05,Dinner,"1,204.5",30,12,900,10,';
  expect(read('mfp', summary)).toEqual([
    [
      '2026-03-05',
      'Dinner',
      'Dinner (MyFitnessPal)',
      '1 serving',
      { calories: 1204.5, fat: 30, cholesterol: 12, sodium: 900, calcium: 130 },
    ],
  ]);
});

test('the month comes first, and neither exercise nor what was deleted is food', () => {
  const file = [
    'Date,Name,Type,Quantity,Units,Calories,Deleted,Fat (g),Protein (g)',
    '03/05/2026,Banana,Snacks,1,Each,105,false,n/a,1.3',
    '03/05/2026,Cake,Snacks,1,Each,400,true,n/a,1.3',
    '03/05/2026,Running,Exercise,30,Minutes,-300,false,n/a,n/a',
  ].join('\n');
  expect(read('loseit', file)).toEqual([
    ['2026-03-05', 'Snacks', 'Banana', '1 Each', { calories: 105, proteins: 1.3 }],
  ]);
});

test.each([
  ['Date;Name;Calories\n05.03.2026;Müsli;1.370,5', false, ['2026-03-05', 1370.5]],
  ['Date\tName\tCalories\n05.03.2026\tMüsli\t370,5', true, ['2026-03-05', 370.5]],
  ['Date;Name;Calories\n05.03.2026;Müsli;1.370', false, ['2026-03-05', 1370]],
  ['Date;Name;Calories\n05.03.2026;Tea;0,125', false, ['2026-03-05', 0.125]],
  ['Date,Name,Calories\n3/5/2026,Oats,"1,370"', true, ['2026-03-05', 1370]],
  ['Date,Name,Calories\n3/5/2026,Oats,370', false, ['2026-05-03', 370]],
  ['Date,Name,Energy (kJ)\n3/5/2026,Oats,4184\n25/5/2026,x,1', true, ['2026-05-03', 1000]],
])('%j', (text, monthFirst, [date, calories]) => {
  expect(readHistory('spreadsheet', text, { monthFirst })[0]).toMatchObject({
    date,
    nutrition: { calories },
  });
});

test('a file of something else is refused', () => {
  expect(() => read('spreadsheet', 'Date,Steps\n2026-03-05,9000')).toThrow('no columns');
});

test('meals are found by their names', () => {
  const names = ['Breakfast', 'Snacks', 'Dinner'];
  expect(mealOf(' snack', names)).toEqual({ meal: 1, isKnown: true });
  expect(mealOf('Brunch', names)).toEqual({ meal: 2, isKnown: false });
  expect(mealOf('', names)).toEqual({ meal: 2, isKnown: true });
});
