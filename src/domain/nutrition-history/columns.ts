import { NUTRIMENTS } from '../nutrients';
import { SaidError } from '../text-key';
import { nutrientColumn, plainTitle } from './nutrients';
import type { Columns, HistorySource } from './sources';

function nutrientsIn(titles: readonly string[], percentages: HistorySource['percentages'] = []) {
  return titles.flatMap((title, at) => {
    const column = nutrientColumn(title);
    if (!column) return [];
    const { id } = column;
    const daily = NUTRIMENTS.find((one) => one.id === id)?.dv ?? 0;
    return [{ id, at, factor: percentages.includes(id) ? daily / 100 : column.factor }];
  });
}

/** Finds the columns of a file by their titles. A missing column has the place -1. */
export function columnsOf(
  { columns, percentages, onlyTotals }: HistorySource,
  titles: readonly string[],
) {
  const plain = titles.map(plainTitle);
  const placeOf = (field: keyof Columns) =>
    (columns[field] ?? []).map((title) => plain.indexOf(plainTitle(title))).find((at) => at >= 0) ??
    -1;
  const nutrients = nutrientsIn(titles, percentages);
  const energy = nutrients.find(({ id }) => id === 'calories')?.at ?? -1;
  const [date, name, meal] = [placeOf('date'), placeOf('name'), placeOf('meal')];
  if (date < 0 || energy < 0 || (name < 0 && meal < 0)) {
    if (date >= 0 && energy >= 0 && onlyTotals)
      throw new SaidError('This file has only the totals of each day.', { key: onlyTotals });
    throw new SaidError('This file has no columns for the date, the name and the calories.', {
      key: 'server.file_without_columns',
    });
  }
  const others = {
    brand: placeOf('brand'),
    time: placeOf('time'),
    notes: placeOf('notes'),
    quantity: placeOf('quantity'),
    unit: placeOf('unit'),
    deleted: placeOf('deleted'),
  };
  const isRead = new Set([
    date,
    name,
    meal,
    ...nutrients.map(({ at }) => at),
    ...Object.values(others),
  ]);
  return {
    ...others,
    nutrients,
    energy,
    date,
    meal,
    hasFoods: name >= 0,
    name: name < 0 ? meal : name,
    /** The titles of the columns that are not imported. */
    unused: titles.filter((title, at) => title.trim() && !isRead.has(at)),
  };
}
