/**
 * The cells of a table in text. A double quote opens a cell only as its first character: "Pizza 12""
 * is a name. Whatever follows the closing one belongs to the cell, too.
 */
function* cells(text: string, separator: string) {
  const cell = new RegExp(
    `(?:"([^"]*(?:""[^"]*)*)")?([^${separator}\\r\\n]*)(${separator}|\\r\\n|\\r|\\n|$)`,
    'y',
  );
  for (let start = 0; ; start = cell.lastIndex) {
    cell.lastIndex = start;
    const [, quoted = '', plain = '', end = ''] = cell.exec(text)!;
    const value = quoted.replaceAll('""', '"') + plain;
    yield { value, start, stop: cell.lastIndex - end.length, isLast: end !== separator };
    if (!end) return;
  }
}

/** The lines of a table, each as it stands; line breaks in quotes belong to their cell. */
export function splitCsvRecords(text: string, separator = ','): string[] {
  const whole = text.replace(/^\uFEFF/, '');
  const records: string[] = [];
  let begin = 0;
  for (const { start, stop, isLast } of cells(whole, separator)) {
    begin = begin < 0 ? start : begin;
    if (!isLast) continue;
    records.push(whole.slice(begin, stop));
    begin = -1;
  }
  return records.filter((record) => record.trim());
}

export const splitCsvFields = (record: string, separator = ','): string[] =>
  [...cells(record, separator)].map(({ value }) => value);

/** Spreadsheets take cells that begin like this for formulas, and run them. */
const FORMULA = /^[=+\-@\t\r]/;

const harmless = (text: string) => (FORMULA.test(text) ? `'${text}` : text);
const quoted = (text: string) => `"${text.replaceAll('"', '""')}"`;

/** A cell as it is written: a text never ends it early, and never runs as a formula. */
export function csvCell(value: unknown): string {
  if (value === null || value === undefined) return '';
  const text = typeof value === 'string' ? harmless(value) : String(value);
  return /[",\n\r]/.test(text) ? quoted(text) : text;
}

/** The same in quotation marks, whatever stands in it. */
export const csvText = (text: string): string => quoted(harmless(text));

export const csvLine = (values: readonly unknown[]): string => `${values.map(csvCell).join(',')}\n`;

/** What a file says; one that is not UTF-8 was saved by a spreadsheet, as Windows-1252. */
export function decodeText(bytes: BufferSource): string {
  try {
    return new TextDecoder('utf-8', { fatal: true }).decode(bytes);
  } catch {
    return new TextDecoder('windows-1252').decode(bytes);
  }
}
