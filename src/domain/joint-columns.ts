import { nutrientColumn } from './column-titles';
import type { TextTable } from './table';

const JOINT = /^(к?бжу|\p{L}+(?:\s*[/,|-]\s*\p{L}+){2,3})(?!\p{L})(.*)$/iu;
/** The letters that mean a nutrient only beside the others, as in "P/C/F". */
const INITIALS: Record<string, string> = { к: 'ккал', p: 'protein', c: 'carbs', f: 'fat' };

/** Returns the titles of the nutrients that share a column: "Б, г", "Ж, г" and "У, г" for "БЖУ, г". */
function titlesWithin(title: string): string[] | undefined {
  const [, names = '', rest = ''] = JOINT.exec(title.trim()) ?? [];
  const each = /^к?бжу$/i.test(names) ? [...names] : names.split(/\s*[/,|-]\s*/);
  const titles = each.map((name) => (INITIALS[name.toLowerCase()] ?? name) + rest);
  const ids = new Set(titles.map((one) => nutrientColumn(one)?.id));
  return names && ids.size === titles.length && !ids.has(undefined) ? titles : undefined;
}

/** Spreadsheets take "12/5/30" for a day in 2030. */
const AS_DAY = /^(\d\d?)[./](\d\d?)[./](?:19|20)(\d\d)$/;

/**
 * Divides "12/5/30". What has another number of figures stays whole, and is reported as unread. So does
 * "2030-05-12", of which nobody knows how it was typed.
 */
function figuresWithin(text: string, count: number): string[] {
  const figures =
    text
      .trim()
      .replace(AS_DAY, '$1/$2/$3')
      .match(/\d+([.,]\d+)?/g) ?? [];
  return figures.length === count && !/^\s*\d{4}-/.test(text)
    ? figures
    : [text, ...Array<string>(count - 1).fill('')];
}

/** Gives nutrients that share a column, as in "БЖУ: 12/5/30", a column each. */
function separateNutrients(table: TextTable): TextTable {
  const shared = table.titles.map(titlesWithin);
  if (!shared.some(Boolean)) return table;
  return {
    ...table,
    titles: table.titles.flatMap((title, at) => shared[at] ?? title),
    rows: table.rows.map(({ line, cells }) => ({
      line,
      cells: cells.flatMap((cell, at) =>
        shared[at] ? figuresWithin(cell, shared[at].length) : cell,
      ),
    })),
  };
}

/** How many lines may stand above the titles, such as "My week". */
const MOST_HEADINGS = 5;

/** Returns the ways to read a table whose titles may stand in one of the first lines. */
export function* readingsOf(table: TextTable): Generator<TextTable> {
  yield separateNutrients(table);
  for (const [place, { cells: titles }] of table.rows.slice(0, MOST_HEADINGS).entries())
    yield separateNutrients({ ...table, titles, rows: table.rows.slice(place + 1) });
}
