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
