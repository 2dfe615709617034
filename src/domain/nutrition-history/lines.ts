import { figureIn } from '../figure-in-text';
import type { DateKey, NutritionMap } from '../records';
import type { TableRow, TextTable } from '../table';
import type { Sentence } from '../text-key';
import { saysNothing, writingOf, writtenNumber } from '../written-numbers';
import type { columnsOf } from './columns';
import { amountReader, servingsIn, type Eaten } from './eaten';
import { cellsOf, markForOne, type Cell } from './for-one';
import type { HistorySource } from './sources';
import { unitGrams } from '../units';
import { energySums, isBrand, isSumName } from './sum-lines';
import { dateReader, partsOfAmount, timeFromFile, unitFromFile } from './values';

/** One entry of the other tracker. */
export interface HistoryItem {
  date: DateKey;
  /** The meal's name in the other tracker. Empty if the file has none. */
  meal: string;
  name: string;
  brand: string;
  /** The whole amount that was eaten, to which the nutrition belongs. */
  portion: number;
  unit: string;
  nutrition: NutritionMap;
  /** "08:30", or the whole moment as this app exports it. */
  time: string;
  notes: string;
}

/** What the import needs to know about the person, because the file doesn't say it. */
export interface Habits {
  monthFirst: boolean;
  today: DateKey;
  /** The language of the app. */
  language: string;
}

/** A cell that can't be read. The sentence says whether its line is imported all the same. */
export interface Unread extends Sentence {
  line: number;
}

/**
 * Returns a function that reads the lines of a table, and the titles of the columns that it leaves out. A
 * line is food if it has a name, and a date or some energy. For food the function returns an entry, or why
 * it can't be read. Other lines are exercise, sums and remarks.
 */
export function lineReader(
  source: HistorySource,
  table: TextTable,
  at: ReturnType<typeof columnsOf>,
  { monthFirst, today, language }: Habits,
) {
  const { titles, rows, separator } = table;
  function* cellsIn(columns: readonly number[]) {
    for (const { cells } of rows) for (const column of columns) yield cells[column] ?? '';
  }
  const figures = at.nutrients.map((column) => column.at);
  function* numbers() {
    for (const text of cellsIn([...figures, at.quantity, at.servings]))
      yield partsOfAmount(text).count;
  }
  const { decimal, energy } = writingOf(
    numbers(),
    separator === ';' ? ',' : '.',
    source.isTyped ? language : '',
  );
  const number = (text: string) => writtenNumber(text, decimal);
  /** Reads "298", "~300", "298 kcal" and "1247 kJ / 298 kcal" in the unit of the nutrient. */
  function figure({ id, factor }: (typeof at.nutrients)[number], written: string) {
    const text = id === 'calories' ? energy(written) : written;
    const whole = number(text);
    if (whole !== undefined) return whole * factor;
    const { count, unit } = partsOfAmount(text);
    const found = unit ? figureIn(text, id) : { count, factor };
    const value = found && number(found.count);
    return value === undefined ? undefined : value * found!.factor;
  }
  const amounts = amountReader(at, number);
  const marked = (columns: typeof at.nutrients) =>
    markForOne(columns, rows, figure, (cell) => amounts.eaten(cell).times);
  const withTotal = at.total ? marked([...at.nutrients, at.total]) : [];
  const hasTotal = withTotal.some(
    (column) => column.at === at.energy && column.forOne === 'proven',
  );
  const nutrients = hasTotal ? withTotal : marked(at.nutrients);
  const isCounted = nutrients.some(({ forOne }) => forOne && forOne !== 'serving');
  const mostServings = source.isTyped && !isCounted ? amounts.mostServings(rows) : Infinity;
  const isPer100 = nutrients.some((column) => column.isPer100);
  const energies = nutrients.filter(({ id }) => id === 'calories').map((column) => column.at);
  /** Returns the first energy that a line has. */
  const energyOf = (cell: Cell) => energies.map(cell).find((text) => !saysNothing(text)) ?? '';

  // Countries with decimal commas write the day first.
  const isAmerican = monthFirst && decimal === '.' && separator !== ';';
  const day = dateReader([...cellsIn([at.date])], {
    monthFirst: source.monthFirst ?? isAmerican,
    today,
  });

  function isFood(cell: Cell): boolean {
    const isGone = /^(true|1|yes)$/i.test(cell(at.deleted));
    // On a line with a date, a food may have such a name. It then has an amount, or a tracker's meal.
    const isNamed = source.isTyped
      ? cell(at.quantity) && (isBrand(cell(at.name)) || cell(at.unit))
      : at.hasFoods && (cell(at.quantity) || cell(at.meal));
    const isSum = isSumName(cell(at.name)) && (saysNothing(cell(at.date)) || !isNamed);
    const isRemark = saysNothing(cell(at.date)) && !energyOf(cell);
    const isExercise = Number(number(energyOf(cell))) < 0;
    return !!cell(at.name) && !isGone && !isSum && !isRemark && !isExercise;
  }

  function amountOf(cell: Cell): Eaten {
    const amount = amounts.eaten(cell);
    return { ...amount, unit: amount.unit || (amount.portion > mostServings ? 'g' : 'serving') };
  }

  function nutritionOf(cell: Cell, amount: Eaten) {
    const nutrition: NutritionMap = {};
    const hundreds = isPer100
      ? (amount.portion * (unitGrams(unitFromFile(amount.unit)) ?? NaN)) / 100
      : 1;
    for (const column of nutrients) {
      const factor = column.isPer100 ? hundreds : servingsIn(amount, column.forOne);
      const value = (figure(column, cell(column.at)) ?? -1) * factor;
      if (value >= 0) nutrition[column.id] ??= Number(value.toFixed(4));
    }
    return nutrition;
  }

  const readers = new Map<number, (text: string) => unknown>([
    [at.date, day],
    ...at.nutrients.map((column) => [column.at, (text: string) => figure(column, text)] as const),
    ...amounts.readers,
    [at.time, timeFromFile],
  ]);
  const unreadIn = (cell: Cell) =>
    [...readers]
      .filter(([column, read]) => !saysNothing(cell(column)) && read(cell(column)) === undefined)
      .map(([column]) => column);

  // People write a date and a meal only once, above all that belongs to it.
  let group: { date?: DateKey; meal: string } = { meal: '' };
  const sums = energySums();

  function read(row: TableRow): { item?: HistoryItem; unread: Unread[] } {
    const cell = cellsOf(row);
    const isGrouped = saysNothing(cell(at.date));
    if (!isGrouped) group = { date: day(cell(at.date)), meal: '' };
    group.meal = cell(at.meal) || group.meal;
    const tell = (what: 'left_out' | 'missing' | 'without', column: number): Unread => {
      const values = { column: titles[column]!, value: cell(column) };
      return { line: row.line, key: `settings_nutrition_import.unread.${what}`, values };
    };
    if (!isFood(cell)) return { unread: [] };

    const unread = unreadIn(cell);
    const amount = amountOf(cell);
    const nutrition = nutritionOf(cell, amount);
    const reason = unread.find(
      (column) =>
        column === at.date || (energies.includes(column) && nutrition.calories === undefined),
    );
    if (reason !== undefined) return { unread: [tell('left_out', reason)] };
    const { date, meal } = group;
    if (!date) return { unread: [tell('missing', at.date)] };
    const values = Object.values(nutrition);
    // Values for 100 g mean nothing without a weight.
    const lacking = !energyOf(cell) || at.quantity < 0 ? at.energy : at.quantity;
    if (!values.length) return { unread: [tell('missing', lacking)] };
    nutrition.calories ??= 0;
    // Some trackers also list meals at which nothing was eaten.
    if (!at.hasFoods && !values.some((value) => Number(value) > 0)) return { unread: [] };

    // The amounts may be added up, too, but nobody writes a unit beside their sum.
    const maybeSum = source.isTyped && isBrand(cell(at.name)) && !cell(at.unit);
    if (maybeSum && sums.includes(Number(nutrition.calories))) return { unread: [] };

    const item = {
      date,
      meal,
      name: cell(at.name),
      brand: cell(at.brand) || (at.hasFoods ? '' : (source.brand ?? '')),
      portion: amount.portion,
      unit: amount.unit,
      nutrition,
      time: timeFromFile(cell(at.time)) ?? '',
      notes: cell(at.notes),
    };
    sums.add(item);
    return { item, unread: unread.map((column) => tell('without', column)) };
  }
  const total = hasTotal ? titles[at.total!.at] : undefined;
  return { read, unused: at.unused.filter((title) => title !== total) };
}
