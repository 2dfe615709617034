import { nutrientColumn, partsOfTitle, plainTitle } from './column-titles';
import { HISTORY_SOURCES } from './nutrition-history';
import { NUTRIMENTS } from './nutrients';
import { saysNothing } from './written-numbers';

export const FOOD_IMPORT_FIELDS = [
  'name',
  'brand',
  'barcode',
  'portion',
  'unit',
  'category',
] as const;
export type Field = (typeof FOOD_IMPORT_FIELDS)[number];

const { columns } = HISTORY_SOURCES.spreadsheet;
/** What people call the fields of a food, beside the template's own names. The surest ones come first. */
const TITLES = (
  [
    ['name', columns.name],
    ['brand', columns.brand],
    [
      'barcode',
      ['ean', 'upc', 'gtin', 'strichcode', 'código de barras', 'code barres', 'штрихкод'],
    ],
    // Beside "Serving Size", the "Qty" of a food is how many packets are in the cupboard.
    ['portion', columns.size],
    ['portion', [...columns.quantity, ...columns.weight]],
    ['servings', columns.servings],
    ['unit', columns.unit],
    ['category', ['categories', 'kategorie', 'categoría', 'catégorie', 'категория']],
  ] satisfies [Field | 'servings', string[]][]
).map(([field, titles]) => ({ field, titles: new Set([field, ...titles].map(plainTitle)) }));
export const NUTRIENT_IDS = new Set(NUTRIMENTS.map(({ id }) => id));

/** What a column contains. */
interface Column {
  /** A field of the food, or a nutrient. */
  id: string;
  /** The factor that converts a value to the nutrient's own unit. */
  factor: number;
  isPer100?: boolean;
  /** The unit in the title of the portions. */
  unit?: string;
  /** Of two columns with the same content, the lower one counts. */
  rank: number;
}

/** Returns what a column contains: by the template's names, or else by what people call it. */
function columnCalled(title: string): Column | undefined {
  const isOwn = NUTRIENT_IDS.has(title) || FOOD_IMPORT_FIELDS.some((field) => field === title);
  if (isOwn) return { id: title, factor: 1, rank: 0 };
  const nutrient = nutrientColumn(title);
  if (nutrient) return { ...nutrient, rank: nutrient.isPer100 ? 1 : nutrient.factor === 1 ? 2 : 3 };
  const { name, unit, per } = partsOfTitle(title);
  const place = per ? -1 : TITLES.findIndex(({ titles }) => titles.has(name));
  return place < 0 ? undefined : { id: TITLES[place]!.field, factor: 1, unit, rank: 2 + place };
}

/** One value of a food, as its file states it. */
export interface Stated extends Column {
  title: string;
  value: unknown;
}
export type StatedFood = Map<string, Stated>;

/** Reads the titles of a file. Each one is looked up only once. */
export function titleReader() {
  const known = new Map<string, Column | undefined>();
  function columnOf(title: string) {
    if (!known.has(title)) known.set(title, columnCalled(title));
    return known.get(title);
  }
  function stated(cells: readonly (readonly [title: string, value: unknown])[]): StatedFood {
    const food: StatedFood = new Map();
    for (const [title, value] of cells) {
      const column = columnOf(title);
      const other = column && food.get(column.id);
      if (!column || (other && other.rank < column.rank && !saysNothing(String(other.value ?? ''))))
        continue;
      food.set(column.id, { ...column, title, value });
    }
    return food;
  }
  const unused = () =>
    [...known].filter(([title, column]) => title && !column).map(([title]) => title);
  return { columnOf, stated, unused };
}
