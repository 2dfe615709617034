import { nutrientColumn, partsOfTitle, plainTitle, type TitleParts } from '../column-titles';
import { NUTRIMENTS } from '../nutrients';
import { SaidError } from '../text-key';
import { amountColumns } from './amount-columns';
import { MEAL_WORDS } from './meal-words';
import type { Columns, HistorySource } from './sources';
import { isSumName } from './sum-lines';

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
  const rank = ({ isPer100, per, factor }: (typeof found)[number]) =>
    Number(isPer100 || !!per) * 2 + Number(factor !== 1);
  return found.sort((one, other) => rank(one) - rank(other));
}

/** Whether each meal has a column, so that a line is a whole day and no food has its energy. */
const isWide = (titles: readonly TitleParts[]) =>
  [MEAL_WORDS.breakfast, MEAL_WORDS.dinner].every((names) =>
    titles.some(({ name }) => names.test(name)),
  );

/** Finds the columns of a file by their titles. A missing column has the place -1. */
export function columnsOf(
  { columns, percentages, onlyTotals, isTyped }: HistorySource,
  titles: readonly string[],
) {
  const parts = titles.map(partsOfTitle);
  const placesOf = (field: keyof Columns) =>
    (columns[field] ?? []).flatMap((title) => {
      const called = plainTitle(title);
      const at = parts.findIndex(({ name, per }) => name === called && !per);
      return at < 0 ? [] : [at];
    });
  const placeOf = (field: keyof Columns) => placesOf(field)[0] ?? -1;
  const nutrients = nutrientsIn(titles, percentages);
  const energy = nutrients.find(({ id }) => id === 'calories')?.at ?? -1;
  const date = placeOf('date');
  // In "Momento; Comida" the second one is the food, but in "Comida; Plato" the first is the meal.
  const [meal = -1, dish = -1] = placesOf('meal');
  const name = placesOf('name')[0] ?? dish;
  if (date < 0 || energy < 0 || (name < 0 && meal < 0) || isWide(parts)) {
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
  const amounts = amountColumns({
    titles: parts,
    placesOf,
    isFree: (at) => !isRead.has(at),
    name,
    needsWeight: nutrients.some(({ isPer100 }) => isPer100),
  });
  isRead.add(amounts.quantity);
  if (amounts.isCounted) isRead.add(amounts.servings);
  const energies = nutrients.filter(({ id }) => id === 'calories');
  const sum = titles.findIndex((title, at) => !isRead.has(at) && isSumName(title));
  return {
    ...others,
    ...amounts,
    unit: others.unit === amounts.quantity ? -1 : others.unit,
    nutrients,
    energy,
    /** A column called "Total". Only its numbers tell whether that is the energy of all that was eaten. */
    total: isTyped && sum >= 0 && energies.length === 1 ? { ...energies[0]!, at: sum } : undefined,
    date,
    meal,
    hasFoods: name >= 0,
    name: name < 0 ? meal : name,
    /** The titles of the columns that are not imported. */
    unused: titles.filter((title, at) => title.trim() && !isRead.has(at)),
  };
}
