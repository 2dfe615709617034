/*
 * Turns the text of a JSON or CSV file into foods and into errors that name the row they came
 * from. Both parsers take the same path: titles are matched with known fields, the way of writing
 * numbers is settled from the figures of the whole file, and then `foodFrom` makes one food or one
 * error of a row. A file that can't be used at all gives a single error with row 0 and no foods.
 * `previewFoods` takes the result and sets aside what the person has already, and the templates at
 * the end are examples in the two formats.
 */
import { csvLine } from './csv';
import {
  FOOD_IMPORT_FIELDS,
  NUTRIENT_IDS,
  titleReader,
  type Field,
  type StatedFood,
} from './food-columns';
import { readingsOf } from './joint-columns';
import { partsOfAmount, unitFromFile } from './nutrition-history';
import { NUTRIMENTS } from './nutrients';
import type { NutritionMap } from './records';
import { readTable, runToEnd } from './table';
import type { Say } from './text-key';
import { unitGrams } from './units';
import {
  saysNothing,
  writingOf,
  writtenNumber,
  type DecimalSign,
  type Writing,
} from './written-numbers';

export interface ImportedFood {
  name: string;
  brand: string | null;
  barcode: string | null;
  portion: number;
  unit: string;
  category: string | null;
  nutrition: NutritionMap;
}
export interface FoodImportError {
  /**
   * The line number in a spreadsheet or the place in a list; 0 if the problem concerns the whole
   * file.
   */
  row: number;
  message: string;
  raw: unknown;
}
export interface FoodImportResult {
  valid: ImportedFood[];
  errors: FoodImportError[];
  /** The titles of the columns that are not imported. */
  unused: string[];
}
export interface FoodImportPreview extends FoodImportResult {
  /** Foods whose barcode the person has already. */
  duplicates: ImportedFood[];
}

type Row = Record<string, unknown>;

/** Reads a number or a text that is one. Blanks alone are 0. */
export function parseImportNumber(value: unknown, decimal: DecimalSign = '.'): number | undefined {
  // NaN and the infinities count as unreadable, so they can't get into a nutrition map.
  if (typeof value === 'number') return Number.isFinite(value) ? value : undefined;
  const text = String(value ?? '');
  return text && !text.trim() ? 0 : writtenNumber(text, decimal);
}

/**
 * Falsy values such as null, 0 and false all become an empty text here, so this is for names and
 * units. Figures go through `parseImportNumber`, where 0 stays 0.
 */
const textOf = (value: unknown) => String(value || '').trim();

/**
 * Returns the barcode, unless a spreadsheet has shortened it to something like "4.00054E+12", which
 * many products would share.
 */
const barcodeOf = (value: unknown) =>
  /^\d+([.,]\d+)?e\+?\d+$/i.test(textOf(value)) ? null : textOf(value) || null;

const isFigure = (id: string) => NUTRIENT_IDS.has(id) || id === 'portion';

/** Reads a portion such as "30" or "30 g". */
function portionIn(food: StatedFood, decimal: DecimalSign) {
  const stated = food.get('portion');
  const servings = parseImportNumber(food.get('servings')?.value, decimal);
  // Without a portion the number of servings becomes the size, in the unit "serving". If that is
  // missing or 0, the unit is falsy too and `foodFrom` goes on to its own defaults.
  if (!stated) return { size: servings, unit: servings && 'serving' };
  const { count, unit } = partsOfAmount(textOf(stated.value));
  const number = parseImportNumber(stated.value, decimal);
  // A plain number has no unit of its own, so the one that came with the column is used.
  if (number !== undefined || !unit) return { size: number, unit: stated.unit };
  const size = parseImportNumber(count, decimal);
  // Nobody counts the energy of 1 g. So "1 g" and "150" are 150 g, but "30 g" and "10" are a packet.
  const isTiny = size === 1 && (unitGrams(unitFromFile(unit)) ?? 2) <= 1;
  return { size: isTiny && servings ? servings : size, unit };
}

function foodFrom(
  stated: StatedFood,
  raw: unknown,
  row: number,
  say: Say,
  writing: Writing,
): ImportedFood | FoodImportError {
  const refuse = (message: string) => ({ row, message, raw });
  const text = (field: Field) => textOf(stated.get(field)?.value);
  if (!text('name')) return refuse(say('bulk_import.problems.no_name'));

  // The decimal sign must be known by now, because "1,5" can't be read without it.
  const { size, unit: unitSaid } = portionIn(stated, writing.decimal);
  const unit = unitFromFile(text('unit') || unitSaid || 'g');
  // How many times 100 g the portion holds: 30 g gives 0.3. It is 0 if the weight of the unit is
  // unknown or the portion is 0, and the code below takes 0 as "can't be converted".
  const hundreds = ((size ?? 100) * (unitGrams(unit) ?? 0)) / 100;
  const figures = [...stated.values()]
    .filter(({ id }) => isFigure(id))
    .map((one) => {
      const value =
        one.id === 'calories' && typeof one.value === 'string'
          ? writing.energy(one.value)
          : one.value;
      // The portion has been read by `portionIn` already. Reading "30 g" again as a mere number
      // would report it as unreadable.
      const number = one.id === 'portion' ? size : parseImportNumber(value, writing.decimal);
      return { ...one, number };
    });
  const nutrition: NutritionMap = {};
  for (const { id, number, factor, isPer100 } of figures) {
    // Only values for 100 g are scaled to the portion: 250 kcal with 0.3 hundreds is 75 kcal.
    // Where `hundreds` is 0 they stay as they are, and `isFor100` below then changes the portion
    // to match. If two columns have the same id, the later readable one wins.
    const times = factor * ((isPer100 && hundreds) || 1);
    if (id !== 'portion' && number !== undefined)
      nutrition[id] = times === 1 ? number : Number((number * times).toFixed(4));
  }
  // This comes before the list of unread cells, so a row with unreadable calories is refused for
  // having none.
  if (nutrition.calories === undefined) return refuse(say('bulk_import.problems.no_calories'));
  // One unreadable figure refuses the whole row, so that no food is imported with a value silently
  // left out. Cells that merely say there is no value are let through.
  const unread = figures
    .filter(({ number, value }) => number === undefined && !saysNothing(String(value ?? '')))
    .map(({ title, value }) => `${title} "${String(value)}"`);
  if (unread.length)
    return refuse(say('bulk_import.problems.no_number', { cells: unread.join(', ') }));
  // Nobody knows what a piece weighs. But what the values are for is 100 g.
  const isFor100 = !hundreds && figures.some(({ isPer100 }) => isPer100);
  return {
    name: text('name'),
    brand: text('brand') || null,
    barcode: barcodeOf(text('barcode')),
    portion: isFor100 ? 100 : (size ?? 100),
    unit: isFor100 ? 'g' : unit,
    category: text('category') || null,
    nutrition,
  };
}

const failed = (message: string, raw: unknown): FoodImportResult => ({
  valid: [],
  errors: [{ row: 0, message, raw }],
  unused: [],
});

/**
 * The property `message` is what tells an error from a food, so a food must never get one. Both
 * lists keep the order of the file.
 */
function sorted(rows: (ImportedFood | FoodImportError)[], unused: string[]): FoodImportResult {
  const isError = (row: ImportedFood | FoodImportError) => 'message' in row;
  return {
    valid: rows.filter((row): row is ImportedFood => !isError(row)),
    errors: rows.filter((row): row is FoodImportError => isError(row)),
    unused,
  };
}

/** Finds out how the values are written. */
const writingIn = (foods: readonly StatedFood[], usual: DecimalSign, language = '') =>
  writingOf(
    foods.flatMap((food) =>
      [...food.values()].filter(({ id }) => isFigure(id)).map(({ value }) => String(value ?? '')),
    ),
    usual,
    language,
  );

export function parseFoodsJson(text: string, say: Say): FoodImportResult {
  let parsed: unknown;
  try {
    parsed = JSON.parse(text);
  } catch (error) {
    return failed(say('bulk_import.problems.bad_json', { reason: (error as Error).message }), text);
  }
  // The list may be the whole document or stand under `foods`. The optional chaining is for the
  // document `null`, which is valid JSON.
  const list = Array.isArray(parsed) ? parsed : (parsed as Row | null)?.foods;
  if (!Array.isArray(list))
    return failed(say('bulk_import.problems.no_list', { example: '{ foods: [...] }' }), parsed);
  // One reader serves the whole list, and `unused()` is asked at the end, when the titles of the
  // last row have been seen as well.
  const { stated, unused } = titleReader();
  const foods = list.map((row: unknown) => {
    // A null keeps its place in the list, so that the numbers of later rows and their raw values
    // still fit.
    if (typeof row !== 'object' || !row) return null;
    const { nutrition, ...fields } = row as Row;
    // What stands inside `nutrition` counts more than what stands beside it.
    const inside = Object.entries(nutrition ?? {}).filter(([, value]) => value !== null);
    // In a Map the later entry wins, so the order of the two spreads decides. Nulls were dropped
    // from `inside`, since they would replace a good value beside it.
    return new Map([...stated(Object.entries(fields)), ...stated(inside)]);
  });
  const writing = writingIn(
    foods.filter((food) => !!food),
    '.',
  );
  const read = foods.map((food, place) =>
    food
      ? foodFrom(food, list[place], place + 1, say, writing)
      : { row: place + 1, message: say('bulk_import.problems.no_object'), raw: list[place] },
  );
  return sorted(read, unused());
}

/** Reads a table. `language` is the one of the app. */
export function parseFoodsCsv(text: string, say: Say, language = ''): FoodImportResult {
  const table = runToEnd(readTable(text));
  if (!table.rows.length) return failed(say('bulk_import.problems.no_rows'), text);
  // The same text can be read in several ways. The first reading whose titles include a name and
  // calories is taken. The titles are tried with readers of their own, apart from the one that
  // reports unused columns.
  const found = [...readingsOf(table)].find(({ titles }) => {
    const ids = titles.map((title) => titleReader().columnOf(title)?.id);
    return ids.includes('name') && ids.includes('calories');
  });
  if (!found) {
    const got = table.titles.join(', ');
    return failed(say('bulk_import.problems.no_columns', { got }), table.titles);
  }
  const { titles, rows, separator } = found;
  const { stated, unused } = titleReader();
  // A row shorter than the titles is filled up with empty cells.
  const foods = rows.map(({ cells }) =>
    stated(titles.map((title, at) => [title, cells[at] ?? ''])),
  );
  // Where semicolons separate the cells, a comma is the usual decimal sign. The figures themselves
  // and the language are considered too.
  const writing = writingIn(foods, separator === ';' ? ',' : '.', language);
  const read = rows.map(({ line, cells }, place) =>
    foodFrom(foods[place]!, cells, line, say, writing),
  );
  return sorted(read, unused());
}

export function previewFoods(
  { valid, ...others }: FoodImportResult,
  barcodes: ReadonlySet<string>,
): FoodImportPreview {
  // Foods without a barcode are never duplicates. Two rows of the file with the same new barcode
  // both stay valid, as they are compared with `barcodes` alone.
  const isKnown = ({ barcode }: ImportedFood) => barcode !== null && barcodes.has(barcode);
  return {
    valid: valid.filter((food) => !isKnown(food)),
    duplicates: valid.filter(isKnown),
    ...others,
  };
}

/**
 * The CSV template writes these values by position, so their order must be that of
 * `FOOD_IMPORT_FIELDS`.
 */
const EXAMPLE = {
  name: 'Example Food',
  brand: 'Example Brand',
  barcode: '',
  portion: 100,
  unit: 'g',
  category: '',
};
const EXAMPLE_NUTRITION: NutritionMap = { calories: 200, fat: 8, carbohydrates: 25, proteins: 5 };

export function foodImportJsonTemplate(): string {
  // Nutrients without an example are 0 here, while the CSV template passes them on as undefined.
  const nutrition = Object.fromEntries(
    NUTRIMENTS.map(({ id }) => [id, EXAMPLE_NUTRITION[id] ?? 0]),
  );
  return JSON.stringify({ foods: [{ ...EXAMPLE, nutrition }] }, null, 2);
}

export const foodImportCsvTemplate = (): string =>
  csvLine([...FOOD_IMPORT_FIELDS, ...NUTRIMENTS.map(({ id }) => id)]) +
  csvLine([...Object.values(EXAMPLE), ...NUTRIMENTS.map(({ id }) => EXAMPLE_NUTRITION[id])]);
