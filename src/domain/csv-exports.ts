/*
 * Turns diary days and exercise entries into CSV text. A table pairs a fixed header with a
 * function that writes the lines of one row, so a caller writes the header once and then appends
 * the lines of row after row. Both diary tables run over a day's items with the same helper and
 * take the nutrients from `Nutrition.calculate`.
 */
import { toNumber } from './arithmetic';
import { csvLine, csvText } from './csv';
import { NUTRIMENTS } from './nutrients';
import { Nutrition } from './nutrition';
import type { ActivityEntry, DiaryDay, DiaryItem, NutrientDef } from './records';

/** A table that is written line by line, because ten years of days are too long for one text. */
export interface Table<Row> {
  /**
   * Ends with a line break, as the lines do, so the parts are joined without a separator.
   */
  header: string;
  lines(row: Row): string;
}

/**
 * Writes one line for each item. A day without items gives the empty text.
 */
const linesOf =
  (line: (item: DiaryItem, day: DiaryDay) => string) =>
  (day: DiaryDay): string =>
    (day.items ?? []).map((item) => line(item, day)).join('');

/** Returns the whole amount that was eaten: the portion times how many of it there were. */
const amountOf = (portion: number, { quantity }: DiaryItem) =>
  Number((portion * (toNumber(quantity) || 1)).toFixed(3));

export const diaryTable: Table<DiaryDay> = {
  header: csvLine([
    'Date',
    'Meal',
    'Food',
    'Amount',
    'Unit',
    'Calories',
    'Fat',
    'Carbs',
    'Protein',
  ]),
  lines: linesOf((item, { date }) => {
    const total = Nutrition.calculate(item);
    const grams = (id: string) => toNumber(total[id]).toFixed(1);
    // The line is built in parts so that the name is quoted even without a comma in it. `trimEnd`
    // takes off the line break that `csvLine` adds; the last part brings the one that ends the
    // line.
    const place = csvLine([date, item.meal ?? 0]).trimEnd();
    const rest = [
      amountOf(toNumber(item.portion) || 100, item),
      item.unit || 'g',
      Math.round(toNumber(total.calories)),
      grams('fat'),
      grams('carbohydrates'),
      grams('proteins'),
    ];
    return `${place},${csvText(item.name ?? '')},${csvLine(rest)}`;
  }),
};

interface Names {
  mealNames: readonly string[];
  custom: readonly NutrientDef[];
}

export function fullNutritionTable({ mealNames, custom }: Names): Table<DiaryDay> {
  // Titles and cells must keep this same order, own nutrients last, or values end up under the
  // wrong title.
  const nutrients = [...NUTRIMENTS, ...custom];
  const titles = [
    ...NUTRIMENTS.map(({ english, unit }) => `${english} (${unit})`),
    ...custom.map(({ label, unit }) => (unit ? `${label} (${unit})` : label)),
  ];
  return {
    header: csvLine(['Date', 'Time', 'Meal', 'Food', 'Brand', 'Amount', 'Unit', ...titles]),
    lines: linesOf((item, { date }) => {
      const total = Nutrition.calculate(item);
      const meal = toNumber(item.meal);
      return csvLine([
        date,
        item.addedAt,
        mealNames[meal] ?? `Meal ${meal + 1}`,
        item.name,
        item.brand,
        amountOf(toNumber(item.portion ?? 100), item),
        item.unit || 'g',
        ...nutrients.map(({ id }) => {
          // An unknown nutrient leaves its cell empty, which tells it apart from a real 0.
          const value = parseFloat(String(total[id]));
          return Number.isFinite(value) ? Number(value.toFixed(2)) : '';
        }),
      ]);
    }),
  };
}

export const activityTable: Table<ActivityEntry> = {
  header: csvLine([
    'Date',
    'Name',
    'Calories',
    'DurationMin',
    'Distance',
    'Source',
    'MET',
    'IsTemplate',
  ]),
  // Negative energy becomes 0. A missing MET stays empty, while a MET of 0 is written as 0.0.
  lines: ({ date, name, kcal, duration_min, distance, source, met, is_template }) =>
    csvLine([
      date,
      name,
      Math.max(0, Math.round(toNumber(kcal))),
      duration_min,
      distance,
      source || 'manual_form',
      met === null || met === undefined ? '' : toNumber(met).toFixed(1),
      is_template ? 1 : 0,
    ]),
};
