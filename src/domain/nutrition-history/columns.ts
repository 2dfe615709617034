import { nutrientColumn, partsOfTitle, plainTitle, type TitleParts } from '../column-titles';
import { NUTRIMENTS } from '../nutrients';
import { SaidError } from '../text-key';
import { unitGrams } from '../units';
import type { Columns, HistorySource } from './sources';
import { unitFromFile } from './values';

/** Finds the nutrients. If one has several columns, the one in its own unit comes first. */
function nutrientsIn(titles: readonly string[], percentages: HistorySource['percentages'] = []) {
  const found = titles.flatMap((title, at) => {
    const column = nutrientColumn(title);
    if (!column) return [];
    const daily = NUTRIMENTS.find(({ id }) => id === column.id)?.dv ?? 0;
    return [
      { ...column, at, factor: percentages.includes(column.id) ? daily / 100 : column.factor },
    ];
  });
  const rank = ({ isPer100, factor }: (typeof found)[number]) =>
    Number(isPer100) * 2 + Number(factor !== 1);
  return found.sort((one, other) => rank(one) - rank(other));
}

/** Finds the columns of a file by their titles. A missing column has the place -1. */
export function columnsOf(
  { columns, percentages, onlyTotals }: HistorySource,
  titles: readonly string[],
) {
  const parts = titles.map(partsOfTitle);
  const placesOf = (field: keyof Columns) =>
    (columns[field] ?? []).flatMap((title) => {
      const called = plainTitle(title);
      const at = parts.findIndex(({ name }) => name === called);
      return at < 0 ? [] : [at];
    });
  const placeOf = (field: keyof Columns) => placesOf(field)[0] ?? -1;
  const nutrients = nutrientsIn(titles, percentages);
  const energy = nutrients.find(({ id }) => id === 'calories')?.at ?? -1;
  const date = placeOf('date');
  // In "Momento; Comida" the second one is the food, but in "Comida; Plato" the first is the meal.
  const [meal = -1, dish = -1] = placesOf('meal');
  const name = placesOf('name')[0] ?? dish;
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
  // The title of the amounts may be their unit alone: "Gramm".
  const isUnit = ({ name, unit }: TitleParts, at: number) =>
    unit && name === unit && !isRead.has(at);
  const size = placeOf('size');
  const amounts = (['quantity', 'servings', 'size', 'weight'] as const).flatMap(placesOf);
  // "Serving Size" and "Qty" are a size and how many of it, but "Amount (g)" is all that was eaten.
  const [count = -1] = [...placesOf('quantity'), ...placesOf('servings')];
  const isCounted = size >= 0 && count >= 0 && !unitGrams(unitFromFile(parts[count]!.unit));
  const quantity = isCounted ? size : (amounts[0] ?? parts.findIndex(isUnit));
  const servings = isCounted ? count : placeOf('servings');
  isRead.add(quantity).add(isCounted ? count : quantity);
  return {
    ...others,
    quantity,
    /** How many servings were eaten. */
    servings,
    /** Whether the quantity is only the size of one serving. */
    isCounted,
    nutrients,
    energy,
    date,
    meal,
    hasFoods: name >= 0,
    name: name < 0 ? meal : name,
    /** The unit in the title of the amounts, such as "Menge (g)". */
    unitOfAmounts: parts[quantity]?.unit ?? '',
    /** The titles of the columns that are not imported. */
    unused: titles.filter((title, at) => title.trim() && !isRead.has(at)),
  };
}
