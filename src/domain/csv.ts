/** Spreadsheets run cells that begin like this as formulas. */
const FORMULA = /^[=+\-@\t\r]/;

const harmless = (text: string) => (FORMULA.test(text) ? `'${text}` : text);
/** Returns a text as it was before it was made harmless. */
export const asWritten = (text: string): string =>
  text.startsWith("'") && FORMULA.test(text.slice(1)) ? text.slice(1) : text;
const quoted = (text: string) => `"${text.replaceAll('"', '""')}"`;

/** Returns the text of a cell. Its content can neither end the cell early nor run as a formula. */
export function csvCell(value: unknown): string {
  if (value === null || value === undefined) return '';
  const text = typeof value === 'string' ? harmless(value) : String(value);
  return /[",\n\r]/.test(text) ? quoted(text) : text;
}

/** Returns the text of a cell in quotation marks. Its content can't run as a formula. */
export const csvText = (text: string): string => quoted(harmless(text));

export const csvLine = (values: readonly unknown[]): string => `${values.map(csvCell).join(',')}\n`;
