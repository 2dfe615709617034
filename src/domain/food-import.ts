import { csvLine } from './csv';
import { NUTRIMENTS } from './nutrients';
import type { NutritionMap } from './records';
import { readTable, runToEnd } from './table';
import type { Say } from './text-key';
import { decimalSign, saysNothing, writtenNumber, type DecimalSign } from './written-numbers';

export const FOOD_IMPORT_FIELDS = [
  'name',
  'brand',
  'barcode',
  'portion',
  'unit',
  'category',
] as const;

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
}
export interface FoodImportPreview extends FoodImportResult {
  /** Foods whose barcode the person has already. */
  duplicates: ImportedFood[];
}

type Row = Record<string, unknown>;

/** Reads a number or a text that is one. Blanks alone are 0. */
export function parseImportNumber(value: unknown, decimal: DecimalSign = '.'): number | undefined {
  if (typeof value === 'number') return Number.isFinite(value) ? value : undefined;
  const text = String(value ?? '');
  return text && !text.trim() ? 0 : writtenNumber(text, decimal);
}

const textOf = (value: unknown) => String(value || '').trim();

/**
 * Returns the barcode, unless a spreadsheet has shortened it to something like "4.00054E+12", which
 * many products would share.
 */
const barcodeOf = (value: unknown) =>
  /^\d+([.,]\d+)?e\+?\d+$/i.test(textOf(value)) ? null : textOf(value) || null;

const NUTRIENT_IDS = new Set(NUTRIMENTS.map(({ id }) => id));

/** Returns the value of a nutrient, or of the portion, in a row. */
function figureIn(row: Row, id: string): unknown {
  const inside = NUTRIENT_IDS.has(id) ? ((row.nutrition ?? {}) as Row)[id] : undefined;
  return inside ?? row[id];
}
const FIGURES = [...NUTRIENT_IDS, 'portion'];

export function validateImportRow(
  row: Row,
  number: number,
  say: Say,
  decimal: DecimalSign = '.',
): ImportedFood | FoodImportError {
  const refuse = (message: string) => ({ row: number, message, raw: row });
  const name = textOf(row.name);
  if (!name) return refuse(say('bulk_import.problems.no_name'));
  const nutrition: NutritionMap = {};
  const unread: string[] = [];
  for (const id of FIGURES) {
    const stated = figureIn(row, id);
    const value = parseImportNumber(stated, decimal);
    if (value !== undefined) nutrition[id] = value;
    else if (!saysNothing(String(stated ?? ''))) unread.push(`${id} "${String(stated)}"`);
  }
  const { portion = 100, ...nutrients } = nutrition;
  if (nutrients.calories === undefined) return refuse(say('bulk_import.problems.no_calories'));
  if (unread.length)
    return refuse(say('bulk_import.problems.no_number', { cells: unread.join(', ') }));
  return {
    name,
    brand: textOf(row.brand) || null,
    barcode: barcodeOf(row.barcode),
    portion: Number(portion),
    unit: textOf(row.unit) || 'g',
    category: textOf(row.category) || null,
    nutrition: nutrients,
  };
}

const failed = (message: string, raw: unknown): FoodImportResult => ({
  valid: [],
  errors: [{ row: 0, message, raw }],
});

function sorted(rows: (ImportedFood | FoodImportError)[]): FoodImportResult {
  const isError = (row: ImportedFood | FoodImportError) => 'message' in row;
  return {
    valid: rows.filter((row): row is ImportedFood => !isError(row)),
    errors: rows.filter((row): row is FoodImportError => isError(row)),
  };
}

/** Finds the decimal sign that is used in the values. */
const decimalIn = (rows: readonly Row[], usual: DecimalSign) =>
  decimalSign(
    rows.flatMap((row) => FIGURES.map((id) => String(figureIn(row, id) ?? ''))),
    usual,
  );

export function parseFoodsJson(text: string, say: Say): FoodImportResult {
  let parsed: unknown;
  try {
    parsed = JSON.parse(text);
  } catch (error) {
    return failed(say('bulk_import.problems.bad_json', { reason: (error as Error).message }), text);
  }
  const list = Array.isArray(parsed) ? parsed : (parsed as Row | null)?.foods;
  if (!Array.isArray(list))
    return failed(say('bulk_import.problems.no_list', { example: '{ foods: [...] }' }), parsed);
  const isRow = (row: unknown): row is Row => typeof row === 'object' && !!row;
  const decimal = decimalIn(list.filter(isRow), '.');
  return sorted(
    list.map((row: unknown, place) =>
      isRow(row)
        ? validateImportRow(row, place + 1, say, decimal)
        : { row: place + 1, message: say('bulk_import.problems.no_object'), raw: row },
    ),
  );
}

export function parseFoodsCsv(text: string, say: Say): FoodImportResult {
  const { titles, rows, separator } = runToEnd(readTable(text));
  if (!rows.length) return failed(say('bulk_import.problems.no_rows'), text);
  if (!titles.includes('name') || !titles.includes('calories')) {
    const got = titles.join(', ');
    return failed(say('bulk_import.problems.no_columns', { got }), titles);
  }
  const known = titles.map(
    (title) => NUTRIENT_IDS.has(title) || FOOD_IMPORT_FIELDS.some((field) => field === title),
  );
  const foods = rows.map(({ line, cells }) => {
    const said = titles.flatMap((title, at) => (known[at] ? [[title, cells[at] ?? '']] : []));
    return { line, food: Object.fromEntries(said) as Row };
  });
  const decimal = decimalIn(
    foods.map(({ food }) => food),
    separator === ';' ? ',' : '.',
  );
  return sorted(foods.map(({ line, food }) => validateImportRow(food, line, say, decimal)));
}

export function previewFoods(
  { valid, errors }: FoodImportResult,
  barcodes: ReadonlySet<string>,
): FoodImportPreview {
  const isKnown = ({ barcode }: ImportedFood) => barcode !== null && barcodes.has(barcode);
  return {
    valid: valid.filter((food) => !isKnown(food)),
    duplicates: valid.filter(isKnown),
    errors,
  };
}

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
  const nutrition = Object.fromEntries(
    NUTRIMENTS.map(({ id }) => [id, EXAMPLE_NUTRITION[id] ?? 0]),
  );
  return JSON.stringify({ foods: [{ ...EXAMPLE, nutrition }] }, null, 2);
}

export const foodImportCsvTemplate = (): string =>
  csvLine([...FOOD_IMPORT_FIELDS, ...NUTRIMENTS.map(({ id }) => id)]) +
  csvLine([...Object.values(EXAMPLE), ...NUTRIMENTS.map(({ id }) => EXAMPLE_NUTRITION[id])]);
