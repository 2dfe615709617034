/** A row in which the name of a meal is edited. */
export interface MealRow {
  id: number;
  text: string;
  /** The stored name. Null if the row is new or empty. */
  kept: string | null;
}

const isName = (text: string) => !!text.trim();

/** Makes sure that there is one empty row, at the end. */
export const withNewMeal = (rows: readonly MealRow[]): MealRow[] => [
  ...rows.filter(({ text }) => isName(text)),
  { id: Math.max(0, ...rows.map(({ id }) => id)) + 1, text: '', kept: null },
];

/** Returns the names to store, and the rows after that. If no row has a name, nothing changes. */
export function keepNames(rows: readonly MealRow[]): { names: string[]; rows: MealRow[] } {
  const names = rows.map(({ text }) => text).filter(isName);
  const after = rows.map((row) => ({ ...row, kept: isName(row.text) ? row.text : null }));
  return { names, rows: names.length ? after : [...rows] };
}

/**
 * Updates the rows when the stored names have changed, for example on another device. Text that is
 * being typed stays in the row of its name.
 */
export function followNames(rows: readonly MealRow[], names: readonly string[]): MealRow[] {
  const before = rows.filter(({ kept }) => kept !== null);
  const free = new Set(before);
  const take = (row: MealRow | undefined) => (row && free.delete(row) ? row : undefined);
  // Names are matched by their place first, then anywhere in the list. The rest are renamed.
  const found = names.map((name, place) =>
    before[place]?.kept === name ? take(before[place]) : undefined,
  );
  names.forEach((name, at) => (found[at] ??= take([...free].find(({ kept }) => kept === name))));
  names.forEach((_, at) => (found[at] ??= take(before[at])));

  let id = Math.max(0, ...rows.map((row) => row.id));
  const followed = names.map((name, at): MealRow => {
    const row = found[at];
    return {
      id: row?.id ?? ++id,
      text: row && row.text !== row.kept ? row.text : name,
      kept: name,
    };
  });
  rows.forEach((row, place) => row.kept === null && followed.splice(place, 0, row));
  return followed;
}
