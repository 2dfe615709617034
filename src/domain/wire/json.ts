/** A value in a column of the database. */
export type Cell = string | number | null;
/** Exactly these columns. */
export type Cells<Columns extends readonly string[]> = Record<Columns[number], Cell>;

/** Returns the value of a JSON column or field, or `otherwise` if it can't be read. */
export function fromJson<Value extends object>(stored: unknown, otherwise: Value): Value {
  let value = stored;
  if (typeof stored === 'string')
    try {
      value = JSON.parse(stored);
    } catch {
      return otherwise;
    }
  const fits =
    typeof value === 'object' && value && Array.isArray(value) === Array.isArray(otherwise);
  return fits ? (value as Value) : otherwise;
}

/** Returns the text for a JSON column. A text stays as it is. */
export const toJson = (value: unknown, otherwise: object): string =>
  typeof value === 'string' && value ? value : JSON.stringify(value || otherwise);

export const textOrNull = (value: unknown): string | null =>
  value === null || value === undefined || value === '' ? null : String(value);

export const numberOrNull = (value: unknown): number | null =>
  textOrNull(value) !== null && Number.isFinite(Number(value)) ? Number(value) : null;

export const zeroOrOne = (value: unknown): 0 | 1 => (value ? 1 : 0);

/** Returns the value of a JSON text. A text that isn't JSON is returned as it is. */
export function jsonValue(stored: unknown): unknown {
  if (typeof stored !== 'string') return stored ?? null;
  try {
    return JSON.parse(stored);
  } catch {
    return stored;
  }
}
