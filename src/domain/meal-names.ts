/** A row in which the name of a meal is edited. */
export interface MealRow {
  id: number;
  text: string;
  /** The name as it is kept; null while there is none, the row being new or blank. */
  kept: string | null;
}

const isName = (text: string) => !!text.trim();

/** Has an empty row at the end, and no other. */
export const withNewMeal = (rows: readonly MealRow[]): MealRow[] => [
  ...rows.filter(({ text }) => isName(text)),
  { id: Math.max(0, ...rows.map(({ id }) => id)) + 1, text: '', kept: null },
];

/** The names to keep, and the rows as they are then. Where no row has a name all stays as it was. */
export function keepNames(rows: readonly MealRow[]): { names: string[]; rows: MealRow[] } {
  const names = rows.map(({ text }) => text).filter(isName);
  const after = rows.map((row) => ({ ...row, kept: isName(row.text) ? row.text : null }));
  return { names, rows: names.length ? after : [...rows] };
}

/**
 * The rows of the names as they are kept now: another device may have changed them. What is being
 * typed stays, in the row of the name that it changes.
 */
export function followNames(rows: readonly MealRow[], names: readonly string[]): MealRow[] {
  const before = rows.filter(({ kept }) => kept !== null);
  const free = new Set(before);
  const take = (row: MealRow | undefined) => (row && free.delete(row) ? row : undefined);
  // A name is the same where it stood, else wherever it went, else it has a new text.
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
