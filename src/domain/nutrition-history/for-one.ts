import type { NutrientColumn } from '../column-titles';
import { asWritten } from '../csv';
import type { TableRow } from '../table';

type Column = NutrientColumn & { at: number };
/** Returns the text in a column of a line. */
export type Cell = (column: number) => string;

export const cellsOf =
  ({ cells }: TableRow): Cell =>
  (column) =>
    asWritten(cells[column]?.trim() ?? '');

/** This many lines show what the columns of a table mean. */
export const ENOUGH = 200;

/** Whether two numbers are the same but for rounding. */
const isAbout = (one: number, other: number) => Math.abs(one - other) <= 0.05 * other;

/** What the values of a column are for, if that isn't all that was eaten. The amounts may prove it. */
export type ForOne = 'serving' | 'piece' | 'proven' | undefined;

/**
 * Tells which nutrients are for one piece or serving. "Calories per serving" say so themselves. "Calories"
 * are, if "Total calories" are as many times as much as was eaten. So are the nutrients without a total of
 * their own that stand before the total energy. Totals come first in the list.
 */
export function markForOne(
  columns: readonly Column[],
  rows: readonly TableRow[],
  figure: (column: Column, text: string) => number | undefined,
  timesOf: (cell: Cell) => number,
): (Column & { forOne: ForOne })[] {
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
  const alike = ({ id }: Column) => columns.filter((one) => one.id === id && !one.isPer100);
  const said = columns.map((column) => {
    const isProven = !column.isPer100 && alike(column).some((other) => isTotal(column, other));
    return { ...column, forOne: isProven ? 'proven' : column.per } as Column & { forOne: ForOne };
  });
  const energies = said.filter(({ id, isPer100 }) => id === 'calories' && !isPer100);
  const total = energies.find(({ forOne }) => !forOne)?.at ?? Infinity;
  const usual = energies.find(({ forOne }) => forOne)?.forOne;
  const isAlone = (column: Column) => alike(column).length === 1 && column.at < total;
  return said
    .map((column) => (isAlone(column) ? { ...column, forOne: column.forOne ?? usual } : column))
    .sort((one, other) => Number(!!one.forOne) - Number(!!other.forOne));
}
