/*
 * Feeds small tables, written as trackers export them or as people type them, to `readHistory` and
 * compares the entries, the complaints and the unused columns that come out. `all` runs an import
 * to its end, and `read` and `complaints` shorten its result to rows that are easy to compare.
 * Today is fixed, because several cases depend on which dates have already been. Many cases give a
 * hint about the person that the file itself contradicts, and then expect the file to win. The
 * last ones cover sums, exported diaries, refused files and the names of meals.
 */
import { readFileSync } from 'node:fs';
import { expect, test } from 'vitest';
import { savedAs } from '../../../tests/support/saved-as';
import { diaryTable, fullNutritionTable } from '../csv-exports';
import { decodeText } from '../decode-text';
import type { DiaryDay } from '../records';
import { runToEnd } from '../table';
import { mealMeant, readHistory, unitFromFile, type HistorySourceId } from '.';

/**
 * Dates without a year and weekdays alone are worked out from this day, a Friday. Moving it
 * changes the expected results of several tests below.
 */
const all = (id: HistorySourceId, text: string, monthFirst = false, language = 'en') =>
  runToEnd(readHistory(id, text, { monthFirst, today: '2026-03-20', language }));
/**
 * An empty brand adds nothing to the name. The time is left out, so tests that care about it use
 * `all`.
 */
const read = (...asked: Parameters<typeof all>) =>
  all(...asked).items.map(({ date, meal, name, brand, portion, unit, nutrition }) => [
    date,
    meal,
    name + (brand && ` (${brand})`),
    `${portion} ${unit}`,
    nutrition,
  ]);
const complaints = (...asked: Parameters<typeof all>) =>
  all(...asked).unread.map(
    ({ line, key, values }) =>
      `${line} ${key.split('.').at(-1)} ${values!.column}: ${values!.value}`,
  );

test('a list of foods is read, with times, amounts in words and vitamins in any unit', () => {
  const file = [
    'Day,Time,Group,Food Name,Amount,Energy (kcal),B1 (Thiamine) (mg),Vitamin D (IU),Folate (µg),Carbs (g),Protein (g),Category',
    '2026-03-05,8:30 AM,Breakfast,"Oats, rolled",1.50 cup,455.25,0.55,400,48,82.1,16,Cereals',
    '2026-03-05,9:00 AM,Supplements,Vitamin D,1.00 tablet,,,1000,,,,Supplements',
  ].join('\r\n');
  // Amounts are converted to the units of the built-in nutrients: 40 IU of vitamin D are 1 mcg, so
  // 400 IU become 10 and 1000 IU become 25. Empty cells add no nutrient, except that the energy
  // becomes 0. That keeps the tablet, while a line without calories in a spreadsheet is reported
  // as missing.
  expect(read('cronometer', file)).toEqual([
    [
      '2026-03-05',
      'Breakfast',
      'Oats, rolled',
      '1.5 cup',
      { calories: 455.25, b1: 0.55, 'vitamin-d': 10, b9: 48, carbohydrates: 82.1, proteins: 16 },
    ],
    ['2026-03-05', 'Supplements', 'Vitamin D', '1 tablet', { calories: 0, 'vitamin-d': 25 }],
  ]);
  // Times of day are stored with 24 hours and two digits.
  expect(all('cronometer', file).items[0]!.time).toBe('08:30');
});

// The titles differ in language, capitals, accents, underscores and the way a unit is attached,
// but each set has to lead to the same four columns.
test.each([
  'Fecha;Comida;Nombre;Calorías;Proteínas (g)',
  'Datum;Mahlzeit;Name;Kalorien;Eiweiß (g)',
  'Дата;Приём пищи;Название;Калории;Белки',
  'FECHA;Comida;Nombre;Calorias;Proteinas',
  'Tag;Mahlzeit;Lebensmittel;Energie [kcal];EIWEISS',
  'date;meal;food_name;energy_kcal;protein_g',
  'Дата;Приём пищи;Название;Калории, ккал;Белки, г',
  'Datum;Mahlzeit;Gegessen;kcal;Eiweiß',
])('a spreadsheet has its titles in the language of its person: %s', (titles) => {
  // There is no column for an amount, so the portion is 1 serving. The day comes first here,
  // because `monthFirst` is false unless a test sets it.
  expect(read('spreadsheet', `${titles}\n05/03/2026;Cena;Pan;265,5;9`)).toEqual([
    ['2026-03-05', 'Cena', 'Pan', '1 serving', { calories: 265.5, proteins: 9 }],
  ]);
});

// Each case has a title, a table and the expected rows. An empty date or meal takes over the one
// above. Values for 100 g need a weight: 250 g of rice at 130 are 325 kcal, and the carp given as
// "2 Stück" is left out. For the eggs, 78 × 2 = 156 proves that "Calories" are for one piece, so
// the protein before the total is doubled as well, to 12.6. A size and a count are multiplied, 100
// g × 1.5 = 150 g, but 50 beside 150 means 150 g in all, since both are too large to be servings.
test.each([
  [
    'a unit in a title, a percentage, and a date and a meal that are written once',
    `Datum;Mahlzeit;Was;Menge (g);Brennwert in kcal;EW;Fett (g);Fett (%);davon Zucker
Mo 02.03.;Frühstück;Müsli;60;220,5;7;4;16;9,5
;;Milch;200;128;6,6;7;50;9,4
;;Summe;;348,5;13,6;11;;`,
    [
      ['02', 'Frühstück', 'Müsli', '60 g', { calories: 220.5, proteins: 7, fat: 4, sugars: 9.5 }],
      ['02', 'Frühstück', 'Milch', '200 g', { calories: 128, proteins: 6.6, fat: 7, sugars: 9.4 }],
    ],
  ],
  [
    'a heading, months in words, and values for 100 g',
    `Meine Woche;;;
Wann;Speise / Getränk;Gramm;kcal/100g
2. Mrz;Reis;250;130
31. Dez;Karpfen;2 Stück;127
31. Dez;Karpfen;200;127,5`,
    [
      ['02', '', 'Reis', '250 gramm', { calories: 325 }],
      ['31', '', 'Karpfen', '200 gramm', { calories: 255 }],
    ],
  ],
  [
    'Spanish, where "comida" may be the meal or the food',
    `Fecha,Momento,Comida,Ración,Energía,H. de C.,Grasas saturadas
2 de marzo de 2026,Cena,Tortilla,1 taza,"390,5",28,"4,5"`,
    [
      [
        '02',
        'Cena',
        'Tortilla',
        '1 taza',
        { calories: 390.5, carbohydrates: 28, 'saturated-fat': 4.5 },
      ],
    ],
  ],
  [
    'Russian',
    `Дата;Приём пищи;Блюдо;Вес, г;Калорийность;Б;Ж;У;в т.ч. сахар
2 марта 2026 г.;Обед;Борщ;350;245,5;9,1;11;25;6`,
    [
      [
        ...['02', 'Обед', 'Борщ', '350 г'],
        { calories: 245.5, proteins: 9.1, fat: 11, carbohydrates: 25, sugars: 6 },
      ],
    ],
  ],
  [
    'three nutrients in a column, one of which the spreadsheet took for a day, and sums of all columns',
    `Моя неделя
Дата;Продукт;Граммы;Ккал;БЖУ
02.03.2026;Гречка;200;220;8,4/2,2/42,6
;Творог;150;~180;12.05.2030
;Итого за день:;350;400;20,4/7,2/72,6`,
    [
      [
        ...['02', '', 'Гречка', '200 граммы'],
        { calories: 220, proteins: 8.4, fat: 2.2, carbohydrates: 42.6 },
      ],
      [
        ...['02', '', 'Творог', '150 граммы'],
        { calories: 180, proteins: 12, fat: 5, carbohydrates: 30 },
      ],
    ],
  ],
  [
    'units in the cells',
    `Date,Time,What I had,Serving,Energy (kcal),Carbs/Fat/Protein,Sodium (mg)
Mon 02/03/26,8am,Toast,~60g,approx. 800 kJ,28g / 1.2g / 5g,<0.3 g
Average,,,,950,,`,
    [
      [
        ...['02', '', 'Toast', '60 g'],
        { calories: 191.2046, carbohydrates: 28, fat: 1.2, proteins: 5, sodium: 300 },
      ],
    ],
  ],
  [
    'French, with the energy in both units',
    `Jour;Repas;Plat;Poids (g);Énergie (kJ);Énergie (kcal);Protéines;Glucides;Lipides
lundi 2 mars 2026;Dîner;Quiche;180;2093;500;17;30;34,5`,
    [
      [
        ...['02', 'Dîner', 'Quiche', '180 g'],
        { calories: 500, proteins: 17, carbohydrates: 30, fat: 34.5 },
      ],
    ],
  ],
  [
    'American',
    `Day,Food Item,Amount (oz),Cal,Protein (grams),Net Carbs,Total Carbs,Alcohol (units)
"Monday, March 2, 2026",Salmon,6,"1,350",38,1,2,1`,
    [['02', '', 'Salmon', '6 oz', { calories: 1350, proteins: 38, carbohydrates: 2 }]],
  ],
  [
    'values for one egg beside their totals',
    `Date,Food,Grams,Servings,Calories,Total calories,Fat,Total fat
2026-03-02,Eggs,50,2,78,156,5.3,10.6
,Toast,30,1,80,80,1,1
,Pizza,350,1,,900,,30
,Beer,330,3,150,,0,`,
    [
      ['02', '', 'Eggs', '2 servings', { calories: 156, fat: 10.6 }],
      ['02', '', 'Toast', '1 servings', { calories: 80, fat: 1 }],
      ['02', '', 'Pizza', '1 servings', { calories: 900, fat: 30 }],
      ['02', '', 'Beer', '3 servings', { calories: 450, fat: 0 }],
    ],
  ],
  [
    'values for 100 g or one piece beside their totals',
    `Date,Food,Amount,Protein,Calories,Total calories
2026-03-02,Oats,60 g,13,370,222
,Eggs,2,6.3,78,156
,Butter,20 g,1,740,`,
    [
      ['02', '', 'Oats', '60 g', { calories: 222, proteins: 7.8 }],
      ['02', '', 'Eggs', '2 serving', { calories: 156, proteins: 12.6 }],
      ['02', '', 'Butter', '20 g', { calories: 148, proteins: 0.2 }],
    ],
  ],
  [
    'nutrients for one egg, of which only the energy has a total',
    `Date,Food,Qty,Calories,Protein,Total calories
2026-03-02,Eggs,2,78,6.3,156`,
    [['02', '', 'Eggs', '2 serving', { calories: 156, proteins: 12.6 }]],
  ],
  [
    'the size of a serving beside their number',
    `Date,Food,Serving Size,Serving Qty,Calories
2026-03-02,Rice,1 g,150,195
,Beans,100 g,1.5,195
,Bread,slice,2,160
,Soup,250 ml,400 ml,180
,Peas,50,150,120`,
    [
      ['02', '', 'Rice', '150 g', { calories: 195 }],
      ['02', '', 'Beans', '150 g', { calories: 195 }],
      ['02', '', 'Bread', '2 slice', { calories: 160 }],
      ['02', '', 'Soup', '400 ml', { calories: 180 }],
      ['02', '', 'Peas', '150 g', { calories: 120 }],
    ],
  ],
  [
    'a number sign for the number of servings',
    'Date,Food,Serving Size,# of Servings,Calories\n2026-03-02,Rice,1 g,150,195',
    [['02', '', 'Rice', '150 g', { calories: 195 }]],
  ],
  [
    'German, with the energy of a portion, and numbers that can only be grams',
    `Datum;Gewicht (kg);Essen;Portion;Menge;kcal pro Portion;Eiweiß
02.03.2026;82,4;Reis;;150;195;4
02.03.2026;;Chili;350 g;2;420;30`,
    [
      ['02', '', 'Reis', '150 g', { calories: 195, proteins: 4 }],
      ['02', '', 'Chili', '700 g', { calories: 840, proteins: 60 }],
    ],
  ],
  [
    'French, with the energy of a piece, and a number that is a name in Spanish',
    `Date;Aliment;Nombre;Calories/unité;Calories totales
02/03/2026;Œuf;2;78;156
02/03/2026;Madeleine;3;110;`,
    [
      ['02', '', 'Œuf', '2 serving', { calories: 156 }],
      ['02', '', 'Madeleine', '3 serving', { calories: 330 }],
    ],
  ],
  [
    'Spanish, with units that are numbers',
    `Fecha;Nombre;Unidades;Calorías por unidad
02/03/2026;Croqueta;6;65`,
    [['02', '', 'Croqueta', '6 unidades', { calories: 390 }]],
  ],
  [
    'what was eaten, beside the values for 100 g',
    `Date,Food,Grams eaten,kcal per 100g,Protein per 100g,kcal eaten
2026-03-02,Oats,50,380,13,190`,
    [['02', '', 'Oats', '50 grams', { calories: 190, proteins: 6.5 }]],
  ],
  [
    'weighed food without a unit',
    `Дата;Еда;Вес;Ккал
02.03.2026;Рис;150;170
;Масло;10;75
;Яйцо;2;156`,
    [
      ['02', '', 'Рис', '150 g', { calories: 170 }],
      ['02', '', 'Масло', '10 g', { calories: 75 }],
      ['02', '', 'Яйцо', '2 serving', { calories: 156 }],
    ],
  ],
])('a table as people type it: %s', (_, table, expected) => {
  // Only the day of the month is compared, which keeps the expected rows short. The choice of the
  // year has its own test below.
  const found = read('spreadsheet', table).map(([date, ...others]) => [
    String(date).slice(8),
    ...others,
  ]);
  expect(found).toEqual(expected);
});

// 156 is 2 × 78 and 80 is 1 × 80, so the first column holds the energy of each line. In the
// second, 158 is 78 + 80, a running sum, so the column is ignored and listed as unused.
test.each([
  ['Gesamt', [156, 80], 156, []],
  ['Gesamt', [78, 158], 78, ['Gesamt']],
])(
  '"%s" with %j is the energy of a line, or a running sum',
  (title, [egg, toast], energy, left) => {
    const table = `Datum;Was;Anzahl;kcal;${title}\n05.03.2026;Ei;2;78;${egg}\n;Toast;1;80;${toast}`;
    const { items, unused } = all('spreadsheet', table, false, 'de');
    expect([items[0]!.nutrition.calories, unused]).toEqual([energy, left]);
  },
);

test('a date without a year is the last one that has been', () => {
  // Seen from 20 March 2026, "20/3" is today and still counts, while "21 марта" would be tomorrow
  // and therefore belongs to 2025.
  const dates = ['31. Dez', '20/3', '21 марта', '3-feb'];
  const { items } = all(
    'spreadsheet',
    `Date;Name;kcal\n${dates.map((date) => `${date};Tea;2`).join('\n')}`,
  );
  expect(items.map(({ date }) => date)).toEqual([
    '2025-12-31',
    '2026-03-20',
    '2025-03-21',
    '2026-02-03',
  ]);
});

test('weekdays alone are those of the last week, unless there are several weeks', () => {
  const table = (...days: string[]) =>
    `Tag;Was;kcal\n${days.map((day) => `${day};Tee;2`).join('\n')}`;
  const { items } = all('spreadsheet', table('Montag', 'Montag', 'Di.', 'среда', 'Sunday'));
  // These days lie in the last full week, from Monday 9 to Sunday 15 March, not in the current one
  // that began on the 16th. Repeating a weekday directly is fine, as a day has several foods.
  expect(items.map(({ date }) => date.slice(-2))).toEqual(['09', '09', '10', '11', '15']);
  // A Monday after a Tuesday means a second week, and nothing tells which weeks they are. So all
  // three lines are reported instead of getting a guessed date.
  expect(complaints('spreadsheet', table('lunes', 'martes', 'lunes'))).toHaveLength(3);
});

// The first number is the portion and the rest is the unit, even if that starts with a number
// itself. "1 1/2" is one number, 1.5, but after "2.00" the "1/2" belongs to the cup. Spaces,
// commas and points between thousands are dropped, and an amount without a unit is in servings.
test.each([
  ['2.00 11.2 oz bottle', '2 11.2 oz bottle'],
  ['1 250,5 g', '1250.5 g'],
  ['1,250.50 g', '1250.5 g'],
  ['2.00 1/2 cup', '2 1/2 cup'],
  ['350g', '350 g'],
  ['1/2', '0.5 serving'],
  ['1 1/2 cups', '1.5 cups'],
  ['½ Tasse', '0.5 Tasse'],
])('an amount of "%s" is %s', (written, amount) => {
  // The amount is quoted, because some of them contain a comma, which would start a new cell.
  const file = `Day,Food Name,Amount,Energy (kcal)\n2026-03-05,Beer,"${written}",150`;
  expect(read('cronometer', file)[0]![3]).toBe(amount);
});

// Known words in several languages become the short unit, and a remark in brackets is dropped.
// Anything else stays as it is: "11.2 oz bottle" must not shrink to "oz", or one bottle would
// weigh one ounce. The import looks up the weight of a unit by this result.
test.each([
  ['Grams', 'g'],
  ['Gramm', 'g'],
  ['г', 'g'],
  ['мл', 'ml'],
  ['Ounces', 'oz'],
  ['ml (1 Glas)', 'ml'],
  ['cl', 'cl'],
  ['pinch', 'pinch'],
  ['11.2 oz bottle', '11.2 oz bottle'],
])('the unit "%s" is stored as "%s"', (word, unit) => expect(unitFromFile(word)).toBe(unit));

test('a moment that this app has exported is read, and columns that nobody reads are named', () => {
  const file =
    'Date,Time,Food,KH,Energy (kJ),Mood\n2026-03-05,2026-03-05T07:30:00.000Z,Oats,9,4184,3';
  const { items, unread, unused } = all('spreadsheet', file);
  // A full moment is kept whole instead of being cut to hours and minutes. 4184 kJ are 1000 kcal,
  // and "KH" is a German short form for carbohydrates.
  expect(items).toMatchObject([
    { time: '2026-03-05T07:30:00.000Z', nutrition: { calories: 1000, carbohydrates: 9 } },
  ]);
  expect([unread, unused]).toEqual([[], ['Mood']]);
});

test('a file with totals of meals gives one entry for each meal', () => {
  const daily = [
    'Date,Group,Energy (kcal),Fat (g)',
    '2026-03-05,Lunch,640,20',
    '2026-03-05,Snacks,0,0',
    '2026-03-05,Total,640,20',
  ].join('\n');
  // Without a column for foods, the meal serves as the name and the tracker as the brand. Snacks
  // without energy give no entry, and the line "Total" would count the lunch twice.
  expect(read('cronometer', daily)).toEqual([
    ['2026-03-05', 'Lunch', 'Lunch (Cronometer)', '1 serving', { calories: 640, fat: 20 }],
  ]);
  // Without meals either, each line is a whole day, which can't become an entry. The error says
  // so, instead of complaining about missing columns.
  expect(() => read('cronometer', 'Date,Energy (kcal),Fat (g)\n2026-03-05,640,20')).toThrow(
    'only the totals',
  );
  const summary =
    'Date,Meal,Calories,Fat (g),Cholesterol,Sodium (mg),Calcium,Note\n2026-03-05,Dinner,"1,204.5",30,12,900,10,';
  // This source gives calcium as a percentage of the daily value: 10% of 1300 mg are 130 mg.
  // Cholesterol has no unit in its title either, but is taken as mg.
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

test('dates with the month first are read, and exercise and deleted entries are left out', () => {
  const file = [
    'Date,Name,Type,Quantity,Units,Calories,Deleted,Fat (g),Protein (g)',
    '03/05/2026,Banana,Snacks,1,Each,105,false,n/a,1.3',
    '03/05/2026,Cake,Snacks,1,Each,400,true,n/a,1.3',
    '03/05/2026,Running,Exercise,30,Minutes,-300,false,n/a,n/a',
  ].join('\n');
  // The month comes first in this format, although `monthFirst` is false here. "n/a" is no value
  // rather than 0, so the banana has no fat at all.
  expect(read('loseit', file)).toEqual([
    ['2026-03-05', 'Snacks', 'Banana', '1 Each', { calories: 105, proteins: 1.3 }],
  ]);
});

// Points in dates, semicolons between cells and decimal commas all speak for the day first, and so
// does a later 25/5. "5/3/26" with the month first would be 3 May, which is still to come, so the
// day is first there too. With "3/3/26" both orders are possible and the hint decides. 1/12, 2/12
// and 4/12 are close together only as days of December. 46086 is a date as spreadsheets count
// days.
test.each([
  ['Date;Name;Calories\n05.03.2026;Müsli;1.370,5', ['2026-03-05', 1370.5]],
  ['Date\tName\tCalories\n05.03.2026\tMüsli\t370,5', ['2026-03-05', 370.5]],
  ['Date;Name;Calories\n05.03.2026;Müsli;1.370', ['2026-03-05', 1370]],
  ['Date;Name;Calories\n05/03/2026;Müsli;1 370', ['2026-03-05', 1370]],
  ['Date,Name,Calories\n05/03/2026,Müsli,"370,5"', ['2026-03-05', 370.5]],
  ['Date,Name,Calories\n3/5/2026,Oats,"1,370"', ['2026-03-05', 1370]],
  ['Date,Name,Energy (kJ)\n3/5/2026,Oats,4184\n25/5/2026,x,1', ['2026-05-03', 1000]],
  ['Date,Name,Энергия (кДж)\n25/5/2026,Oats,4184', ['2026-05-25', 1000]],
  ['Date,Name,Calories\n3/2/2026,Oats,370\n5/3/26,x,1', ['2026-02-03', 370]],
  ['Date,Name,Calories\n3/2/2026,Oats,370\n3/3/26,x,1', ['2026-03-02', 370]],
  ['Date,Name,Calories\n1/12/2025,Oats,370\n2/12/2025,x,1\n4/12/2025,x,1', ['2025-12-01', 370]],
  ['Date,Name,Calories\n12/1/2025,Oats,370\n12/2/2025,x,1\n12/4/2025,x,1', ['2025-12-01', 370]],
  ['Date,Name,Calories\n46086,Oats,370', ['2026-03-05', 370]],
])('%j, for somebody whose dates begin with the month', (text, [date, calories]) => {
  // The hint says month first in every case, so each date that comes out with the day first shows
  // that the file outweighs it.
  const [first] = all('spreadsheet', text, true).items;
  expect(first).toMatchObject({ date, nutrition: { calories } });
});

// Three digits after a sign may be thousands or decimals. In German "1.050" kcal are 1050, though
// 1.125 g of fat beside it stay decimals. A "7.5" in the same file proves that the point is the
// decimal sign, which makes the same text 1.05. In English the point always has decimals here, and
// "1,050" are thousands. Where a cell has both units, the number before "kcal" counts.
test.each([
  ['de', 'Datum,Was,kcal,Fett\n2026-03-05,Pizza,1.050,1.125', 1050, 1.125],
  ['de', 'Datum,Was,kcal,Fett\n2026-03-05,Pizza,1.050,7.5', 1.05, 7.5],
  ['de', 'Datum,Was,kcal,Fett\n2026-03-05,Pizza,350.5,"7,5"', 350.5, 7.5],
  ['en', 'Date,Name,kcal,Fat\n2026-03-05,Pizza,1.050,1.125', 1.05, 1.125],
  ['en', 'Date;Name;kcal;Fat\n2026-03-05;Pizza;1,050;9', 1050, 9],
  ['es', 'Fecha,Platillo,kcal,Grasas\n2026-03-05,Tacos,"1,050",5', 1050, 5],
  ['de', 'Datum,Was,kcal,Fett\n2026-03-05,Pizza,4.393 kJ / 1.050 kcal,9', 1050, 9],
])(
  'in %s, "1.050" or "1,050" kcal is read as people there write it: %j',
  (language, text, calories, fat) => {
    const [item] = all('spreadsheet', text, false, language).items;
    expect(item!.nutrition).toEqual({ calories, fat });
  },
);

test('"1.050" kcal of another tracker has decimals in each language', () => {
  // The same text would be 1050 kcal in a German spreadsheet. A tracker's export doesn't depend on
  // the person's language.
  const text = 'Date,Name,Calories\n03/05/2026,Tea,1.050';
  expect(all('loseit', text, false, 'de').items[0]!.nutrition.calories).toBe(1.05);
});

test('everything in a file that can’t be read is reported', () => {
  // The pie can't take over a date, because the only one above it is unreadable. The quote before
  // "Pasta" is never closed, and must not swallow the lines that follow.
  const file = [
    'Date;Meal;Name;Quantity;Calories;Fat (g);Time',
    '31/31/2026;Lunch;Pizza;1;800;30;',
    ';Lunch;Pie;1;300;;',
    '05.03.2026;Lunch;Soup;1;a lot;3;',
    '05.03.2026;Lunch;Bread;1;;;',
    '',
    '05.03.2026;Lunch;Rice;some;130;abc;noon',
    '05.03.2026;Lunch;"Pasta;350 g;400;n/a;12:30',
    '05.03.2026;Lunch;"Tea; green";1;2;-;',
    ';;Remark;;;;',
    '05.03.2026;;;;1530;;',
  ].join('\n');
  // The blank line, the remark and the last line, which has energy but neither a meal nor a name,
  // disappear without a complaint.
  expect(read('spreadsheet', file)).toEqual([
    ['2026-03-05', 'Lunch', 'Rice', '1 serving', { calories: 130 }],
    ['2026-03-05', 'Lunch', '"Pasta', '350 g', { calories: 400 }],
    ['2026-03-05', 'Lunch', 'Tea; green', '1 serving', { calories: 2 }],
  ]);
  // "left_out" and "missing" mean that the line gave no entry. "without" means that it did, but
  // lacks one value: the rice is imported with 1 serving, no fat and no time. "n/a" and "-" say
  // that there is no value, so they aren't reported.
  expect(complaints('spreadsheet', file)).toEqual([
    '2 left_out Date: 31/31/2026',
    '3 missing Date: ',
    '4 left_out Calories: a lot',
    '5 missing Calories: ',
    '7 without Fat (g): abc',
    '7 without Quantity: some',
    '7 without Time: noon',
  ]);
});

/**
 * The path is relative to the folder in which the tests are started. Using the real template makes
 * a change of its columns show up here.
 */
const TEMPLATE = readFileSync('public/templates/nutrition-import-template.csv', 'utf8');

test.each([
  ['Munich', 'windows-1252', 'Käsespätzle', '$3.$2.$1', '1.250,5'],
  ['Paris', 'windows-1252', 'Crème brûlée', '$3/$2/$1', '1 250,5'],
  ['Warsaw', 'windows-1250', 'Żurek', '$1-$2-$3', '1 250,5'],
  ['Moscow', 'windows-1251', 'Борщ', '$3.$2.$1', '1 250,5'],
])('the template, filled and saved in %s', (_, encoding, name, date, energy) => {
  // The row is appended directly, so the template has to end with a line break.
  const filled = `${TEMPLATE}2026-04-03,Lunch,${name},,250,g,1250.5,1,2,3,,,,,12:00,`;
  // Imitates a spreadsheet program with local settings: semicolons between cells, local dates,
  // decimal commas and Windows line ends. Cells are split at each comma, so no cell of the
  // template may contain one. The semicolons come last, which keeps the new decimal commas apart
  // from the separators.
  const saved = filled
    .split('\n')
    .map((line) =>
      line
        .split(',')
        .map((cell) => cell.replace(/^(\d{4})-(..)-(..)$/, date).replace(/^(\d+)\.(\d+)$/, '$1,$2'))
        .join(';'),
    )
    .join('\r\n');
  // The thousands are marked only now, because the pattern above matches nothing but plain digits
  // around the point.
  const text = decodeText(savedAs(encoding, saved.replace('1250,5', energy)), ['en']);
  // Compares complaints and unused columns too, not only the entries. The order of the date
  // matters: "03/04/2026" from Paris has to stay 3 April, although the hint would make it 4 March.
  expect(all('spreadsheet', text, true)).toEqual(all('spreadsheet', filled));
});

test('lines about other lines are no food, whatever they are called', () => {
  const sums = [
    'Tagessumme:',
    'Ø pro Tag',
    'Grand total',
    'Goal',
    'Total del día',
    'Итого за неделю',
    'Total du jour',
    'Total journalier',
    'Total déjeuner',
    'Sous-total',
    'Calories restantes',
    "Total d'aujourd'hui",
    'Total for 2 Jan',
    'Итого за 2 января',
    '∑',
    'Left',
    'Tagesbilanz',
    'Noch übrig',
    'Me quedan',
    'Reste',
    'За день',
    "Today's total",
    'Calorie goal',
    'Restkalorien',
    'Total général',
    'Me restan',
    'Итог дня',
    'За обед',
  ];
  // Foods that look much like the sums above: "Petit déjeuner" beside "Total déjeuner", "Обед"
  // beside "За обед", or "Mars", which is also a month in French. A looser pattern for sums would
  // lose them.
  const foods = [
    ...['Total yogurt', 'Media luna', 'Rest vom Mittag', 'Mars', 'Plat du jour', 'Petit déjeuner'],
    ...['Restant du midi', 'Left-over pizza', 'Tagessuppe', 'Обед', 'Total 0%'],
  ];
  // Every line has the same 900 kcal, so the numbers can't tell a sum from a food. The date is
  // empty and comes from the oats.
  const lines = [...sums, ...foods].map((name) => `;${name};900`).join('\n');
  const { items } = all('spreadsheet', `Date;Name;kcal\n2026-03-05;Oats;9\n${lines}`);
  expect(items.map(({ name }) => name)).toEqual(['Oats', ...foods]);
});

test('a sum is no food on lines with a date, a meal and an amount either, but "Total" may be cereals', () => {
  // The numbers decide here. Lunch has 220 + 130 = 350 kcal, exactly its "Total", and the "Daily"
  // line has 350 + 900 = 1250. The "Total" of the snack, 100 kcal for 30 g, is the sum of nothing
  // above it and stays a food.
  const file = `Date,Meal,Food,Amount,Calories
2026-03-05,Lunch,Soup,300 g,220
2026-03-05,Lunch,Bread,50 g,130
2026-03-05,Lunch,Total,350 g,350
2026-03-05,Dinner,Pizza,1,900
2026-03-05,Dinner,Total dinner,1,900
2026-03-05,Daily,Total,2,1250
2026-03-05,Snack,Total,30 g,100`;
  const { items } = all('spreadsheet', file);
  expect(items.map(({ name }) => name)).toEqual(['Soup', 'Bread', 'Pizza', 'Total']);
});

test('an exported diary comes back whole, whatever its foods are called', () => {
  // Names that could be mistaken for a sum, an amount or a formula, and one with quotes, a comma
  // and a fraction, which the export has to escape.
  const names = [
    'Oats',
    'Total',
    'Total 0%',
    'Rest',
    'Left',
    '+Protein',
    '7 Up',
    'Brie "Noé", 1/2',
  ];
  const items = names.map((name) => ({ name, meal: 0, portion: 90, nutrition: { calories: 95 } }));
  // The cast allows a day with only the fields that the two exports need here.
  const day = { date: '2026-03-05', items } as unknown as DiaryDay;
  const full = fullNutritionTable({ mealNames: ['+ Extra'], custom: [] });
  // Both kinds of export have to return every name, in the same order and unchanged.
  for (const { header, lines } of [diaryTable, full])
    expect(all('spreadsheet', header + lines(day)).items.map(({ name }) => name)).toEqual(names);
  // The meal 0 is a place in `mealNames`. Its plus sign has to survive the way out and back, just
  // like that of "+Protein".
  expect(all('spreadsheet', full.header + full.lines(day)).items[0]!.meal).toBe('+ Extra');
});

test('a file with other content is refused', () => {
  expect(() => read('spreadsheet', 'Date,Steps\n2026-03-05,9000')).toThrow('no columns');
  // Breakfast and dinner are both titles here, so each line is a whole day with the foods spread
  // over the meals. Without that check "Comida" would pass for the column of the foods, and the
  // rice would get the energy of the day.
  const days = 'Fecha;Desayuno;Comida;Cena;Calorías\n05/03/2026;Pan;Arroz;Sopa;1650';
  expect(() => read('spreadsheet', days)).toThrow('no columns');
});

test('meals in a file are matched by their names', () => {
  const names = ['Breakfast', 'Snacks', 'Dinner'];
  // Spaces, capitals and a missing plural don't matter. The result is a place in the list of
  // names.
  expect(mealMeant(' snack', names)).toEqual({ meal: 1, isKnown: true });
  // An unknown meal still gets a place, and `isKnown` tells that it was only a fallback.
  expect(mealMeant('Brunch', names)).toEqual({ meal: 2, isKnown: false });
  // The third list has other names for the same meals in the same order, here the Russian ones.
  expect(mealMeant('Ужин', names, ['Завтрак', 'Перекус', 'Ужин'])).toEqual({
    meal: 2,
    isKnown: true,
  });
  expect(mealMeant('Перекус', names, ['Завтрак', 'Перекусы', 'Ужин']).meal).toBe(1);
  // Common words for meals are known in other languages even without a third list.
  expect(mealMeant('Frühstück', names)).toEqual({ meal: 0, isKnown: true });
  // An empty name gets the same place as "Brunch", but counts as known.
  expect(mealMeant('', names)).toEqual({ meal: 2, isKnown: true });
});

test('if no nutrient shows the decimal sign, the amounts do', () => {
  // 1.125 alone could also be 1125. The quantity 1.5 can only have a decimal point, which settles
  // it for the fat.
  const points = 'Date;Name;Quantity;Unit;Calories;Fat (g)\n2026-03-05;Milk;1.5;cup;250;1.125';
  expect(all('spreadsheet', points).items[0]!.nutrition).toMatchObject({ fat: 1.125 });
  // The decimal comma in "1,5" also shows that the day comes first, against the hint.
  const commas = 'Date,Name,Quantity,Unit,Calories\n05/03/2026,Milk,"1,5",cup,350';
  expect(all('spreadsheet', commas, true).items[0]!.date).toBe('2026-03-05');
});
