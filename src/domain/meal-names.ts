/** A row in which the name of a meal is edited. */
export interface MealNameRow {
  id: number;
  text: string;
  /** The stored name. Null if the row is new or empty. */
  stored: string | null;
}

const isName = (text: string) => !!text.trim();

/** Makes sure that there is one empty row, at the end. */
export const withNewMeal = (rows: readonly MealNameRow[]): MealNameRow[] => [
  ...rows.filter(({ text }) => isName(text)),
  { id: Math.max(0, ...rows.map(({ id }) => id)) + 1, text: '', stored: null },
];

/** Returns the names to store, and the rows after that. If no row has a name, nothing changes. */
export function keepNames(rows: readonly MealNameRow[]): { names: string[]; rows: MealNameRow[] } {
  const names = rows.map(({ text }) => text).filter(isName);
  const after = rows.map((row) => ({ ...row, stored: isName(row.text) ? row.text : null }));
  return { names, rows: names.length ? after : [...rows] };
}

/**
 * Updates the rows when the stored names have changed, for example on another device. Text that is
 * being typed stays in the row of its name.
 */
export function followNames(rows: readonly MealNameRow[], names: readonly string[]): MealNameRow[] {
  const before = rows.filter(({ stored }) => stored !== null);
  const free = new Set(before);
  const take = (row: MealNameRow | undefined) => (row && free.delete(row) ? row : undefined);
  // Names are matched by their place first, then anywhere in the list. The rest are renamed.
  const found = names.map((name, place) =>
    before[place]?.stored === name ? take(before[place]) : undefined,
  );
  names.forEach(
    (name, at) => (found[at] ??= take([...free].find(({ stored }) => stored === name))),
  );
  names.forEach((_, at) => (found[at] ??= take(before[at])));

  let id = Math.max(0, ...rows.map((row) => row.id));
  const followed = names.map((name, at): MealNameRow => {
    const row = found[at];
    return {
      id: row?.id ?? ++id,
      text: row && row.text !== row.stored ? row.text : name,
      stored: name,
    };
  });
  rows.forEach((row, place) => row.stored === null && followed.splice(place, 0, row));
  return followed;
}
