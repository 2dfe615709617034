/* Reads tables that other programs save, with commas, semicolons or tabs between the cells. */

const SEPARATORS = [',', ';', '\t'];

/** Finds the quotation mark that ends a text. Two marks in a row are one mark within the text. */
function closingMark(text: string, opening: number): number {
  let at = text.indexOf('"', opening + 1);
  while (at >= 0 && text[at + 1] === '"') at = text.indexOf('"', at + 2);
  return at;
}

/**
 * Returns the cells of a table. A quotation mark opens a cell only as its first character: `Pizza 12"` is a
 * name. Text behind the closing mark belongs to the cell, too. A mark that nobody closed is part of the text:
 * otherwise the next quoted cell would seem to close it, and swallow the lines between them.
 */
function* cells(text: string, separator: string) {
  const plain = new RegExp(`([^${separator}\\r\\n]*)(${separator}|\\r\\n|\\r|\\n|$)`, 'y');
  const endsAt = (at: number) => at === text.length || `${separator}\r\n`.includes(text[at]!);
  for (let at = 0; ; at = plain.lastIndex) {
    const close = text[at] === '"' ? closingMark(text, at) : -1;
    const quoted = text.slice(at + 1, Math.max(close, at + 1));
    const isQuoted = close >= 0 && (endsAt(close + 1) || !/[\r\n]/.test(quoted));
    plain.lastIndex = isQuoted ? close + 1 : at;
    const [, rest = '', end = ''] = plain.exec(text)!;
    const value = isQuoted ? quoted.replaceAll('""', '"') + rest : rest;
    yield { value, isLast: end !== separator };
    if (!end) return;
  }
}

/** No table has more columns. */
const WIDEST = 1000;

/** Returns the rows of a table, also the empty ones. A row that never ends is returned in pieces. */
function* rowsOf(text: string, separator: string): Generator<string[]> {
  let row: string[] = [];
  for (const { value, isLast } of cells(text, separator)) {
    row.push(value);
    if (!isLast && row.length < WIDEST) continue;
    yield row;
    row = [];
  }
}

const hasText = (row: string[]) => row.some((cell) => cell.trim());

/**
 * Divides a row of one cell once more if that gives as many cells as the table has. Some programs quote a line
 * as a whole, and people add lines by hand with another separator.
 */
function divided(row: string[], width = 1): string[] {
  if (row.length > 1 || width < 2) return row;
  const attempts = SEPARATORS.map((sign) => [...cells(row[0]!, sign)].map(({ value }) => value));
  return attempts.find(({ length }) => length === width) ?? row;
}

/** The separator is the sign that divides the first row into the most cells. A heading has only one cell. */
function separatorOf(text: string): string {
  const start = text.slice(0, 20_000);
  const widths = SEPARATORS.map((sign) => {
    const found: number[] = [];
    for (const row of rowsOf(start, sign)) if (hasText(row)) found.push(row.length);
    return found;
  });
  const first = widths[0]!.findIndex((_, place) => widths.some((row) => (row[place] ?? 0) > 1));
  const ofFirst = widths.map((row) => row[Math.max(0, first)] ?? 0);
  return SEPARATORS[ofFirst.indexOf(Math.max(...ofFirst))]!;
}

export interface TableRow {
  /** The number that a spreadsheet shows beside the row. */
  line: number;
  cells: string[];
}
export interface TextTable {
  separator: string;
  titles: string[];
  rows: TableRow[];
}

/** Reads a table whose first row has the titles. The caller of a long one can pause after each row. */
export function* readTable(text: string): Generator<void, TextTable> {
  // This line tells spreadsheets the separator. They don't show it, so it doesn't count.
  const [hint = '', said] = /^\uFEFF?"?sep=([,;\t])"?(?:\r\n|\r|\n)/i.exec(text) ?? [];
  const content = text.slice(hint.length).replace(/^\uFEFF/, '');
  const separator = said ?? separatorOf(content);
  const rows: TableRow[] = [];
  let line = 0;
  for (const row of rowsOf(content, separator)) {
    line += 1;
    if (hasText(row)) rows.push({ line, cells: divided(row, rows[0]?.cells.length) });
    yield;
  }
  const titles = rows.shift()?.cells.map((title) => title.trim()) ?? [];
  return { separator, titles, rows };
}

/** Does all steps of long work at once. */
export function runToEnd<Result>(steps: Generator<unknown, Result>): Result {
  for (;;) {
    const { done, value } = steps.next();
    if (done) return value;
  }
}
