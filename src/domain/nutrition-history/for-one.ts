import type { NutrientColumn } from '../column-titles';
import type { TableRow } from '../table';

type Column = NutrientColumn & { at: number };
/** Returns the text in a column of a line. */
export type Cell = (column: number) => string;

export const cellsOf =
  ({ cells }: TableRow): Cell =>
  (column) =>
    cells[column]?.trim() ?? '';

/** This many lines show how two columns belong together. */
const ENOUGH = 200;

/** Whether two numbers are the same but for rounding. */
const isAbout = (one: number, other: number) => Math.abs(one - other) <= 0.05 * other;

/**
 * Tells which nutrients are for one piece or serving: "Calories" are, if "Total calories" are that many times
 * as much. So are the nutrients that have no totals and stand before those of the energy. Totals come first
 * in the list.
 */
export function markForOne(
  columns: readonly Column[],
  rows: readonly TableRow[],
  figure: (column: Column, text: string) => number | undefined,
  timesOf: (cell: Cell) => number,
): (Column & { isForOne: boolean })[] {
  const some = rows.slice(0, ENOUGH).map(cellsOf);
  function isTotal(column: Column, other: Column): boolean {
    let votes = 0;
    for (const cell of some) {
      const [one, whole] = [column, other].map((each) => figure(each, cell(each.at)));
      if (one && whole && !isAbout(one, whole))
        votes += isAbout(one * timesOf(cell), whole) ? 1 : -1;
    }
    return votes > 0;
  }
  const whole = columns.filter(({ isPer100 }) => !isPer100);
  const alike = (column: Column) => whole.filter(({ id }) => id === column.id);
  const totalOf = (column: Column) => alike(column).find((other) => isTotal(column, other));
  const totals = new Map(whole.map((column) => [column, totalOf(column)]));
  const energy = whole
    .map((column) => column.id === 'calories' && totals.get(column))
    .find(Boolean);
  const isBefore = (column: Column) =>
    !!energy && whole.includes(column) && alike(column).length === 1 && column.at < energy.at;
  return columns
    .map((column) => ({ ...column, isForOne: !!totals.get(column) || isBefore(column) }))
    .sort((one, other) => Number(one.isForOne) - Number(other.isForOne));
}
