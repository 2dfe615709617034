import { csvLine, splitCsvFields, splitCsvRecords } from './csv';
import { NUTRIMENTS } from './nutrients';
import type { NutritionMap } from './records';
import type { Say } from './text-key';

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
  /** In the list, or as a spreadsheet counts its lines; 0 for the whole of it. */
  row: number;
  message: string;
  raw: unknown;
}
export interface FoodImportResult {
  valid: ImportedFood[];
  errors: FoodImportError[];
}
export interface FoodImportPreview extends FoodImportResult {
  /** Their barcode is that of a food which is already there. */
  duplicates: ImportedFood[];
}

type Row = Record<string, unknown>;

const DECIMAL = /^[+-]?(\d+\.?\d*|\.\d+)(e[+-]?\d+)?$/i;

/** A number as people and programs write it with a point; blanks alone are 0. */
export function parseImportNumber(value: unknown): number | undefined {
  if (value === null || value === undefined || value === '') return undefined;
  const text = String(value).trim();
  if (text && !DECIMAL.test(text)) return undefined;
  const number = Number(text);
  return Number.isFinite(number) ? number : undefined;
}

const textOf = (value: unknown) => String(value || '').trim();

export function validateImportRow(
  row: Row,
  number: number,
  say: Say,
): ImportedFood | FoodImportError {
  const refuse = (message: string) => ({ row: number, message, raw: row });
  const name = textOf(row.name);
  if (!name) return refuse(say('bulk_import.problems.no_name'));
  const inside = (row.nutrition ?? {}) as Row;
  const valueOf = (id: string) => parseImportNumber(inside[id] ?? row[id]);
  const calories = valueOf('calories');
  if (calories === undefined) return refuse(say('bulk_import.problems.no_calories'));
  const nutrition: NutritionMap = { calories };
  for (const { id } of NUTRIMENTS) {
    const value = valueOf(id);
    if (value !== undefined) nutrition[id] = value;
  }
  return {
    name,
    brand: textOf(row.brand) || null,
    barcode: textOf(row.barcode) || null,
    portion: parseImportNumber(row.portion) ?? 100,
    unit: textOf(row.unit) || 'g',
    category: textOf(row.category) || null,
    nutrition,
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
  return sorted(
    list.map((row: unknown, place) =>
      typeof row === 'object' && row
        ? validateImportRow(row as Row, place + 1, say)
        : { row: place + 1, message: say('bulk_import.problems.no_object'), raw: row },
    ),
  );
}

const NUTRIENT_IDS = new Set(NUTRIMENTS.map(({ id }) => id));

export function parseFoodsCsv(text: string, say: Say): FoodImportResult {
  const [first, ...records] = splitCsvRecords(text);
  if (!first || !records.length) return failed(say('bulk_import.problems.no_rows'), text);
  const columns = splitCsvFields(first).map((cell) => cell.trim());
  if (!columns.includes('name') || !columns.includes('calories')) {
    const got = columns.join(', ');
    return failed(say('bulk_import.problems.no_columns', { got }), first);
  }
  return sorted(
    records.map((record, place) => {
      const cells = splitCsvFields(record);
      const row: Row = {};
      const nutrition: Row = {};
      columns.forEach((column, at) => {
        if (NUTRIENT_IDS.has(column)) nutrition[column] = cells[at] ?? '';
        else if (FOOD_IMPORT_FIELDS.some((field) => field === column)) row[column] = cells[at];
      });
      return validateImportRow({ ...row, nutrition }, place + 2, say);
    }),
  );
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
