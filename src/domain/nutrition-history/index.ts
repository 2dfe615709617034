import { readingsOf } from '../joint-columns';
import { readTable, type TextTable } from '../table';
import { foldSearchText } from '../search';
import { columnsOf } from './columns';
import { lineReader, type Habits, type HistoryItem, type Unread } from './lines';
import { MEAL_WORDS } from './meal-words';
import { HISTORY_SOURCES, type HistorySource, type HistorySourceId } from './sources';

export type { HistoryItem, Unread } from './lines';
export { partsOfAmount, unitFromFile } from './values';
export { HISTORY_SOURCES, isHistorySource, type HistorySourceId } from './sources';

export interface History {
  items: HistoryItem[];
  unread: Unread[];
  /** The titles of the columns that are not imported. */
  unused: string[];
}

/** Finds the line with the titles. */
function withTitles(source: HistorySource, table: TextTable) {
  let problem: unknown;
  for (const found of readingsOf(table))
    try {
      return { ...found, columns: columnsOf(source, found.titles) };
    } catch (error) {
      problem ??= error;
    }
  throw problem;
}

/** Reads a file of another tracker. Years of days take seconds, so the caller can pause after each line. */
export function* readHistory(
  id: HistorySourceId,
  text: string,
  habits: Habits,
): Generator<void, History> {
  const source = HISTORY_SOURCES[id];
  const { columns, ...table } = withTitles(source, yield* readTable(text));
  const { read, unused } = lineReader(source, table, columns, habits);
  const history: History = { items: [], unread: [], unused };
  for (const row of table.rows) {
    const { item, unread } = read(row);
    if (item) history.items.push(item);
    history.unread.push(...unread);
    yield;
  }
  return history;
}

/** Returns a name in the form in which meal names are compared: without case and the "s" of a plural. */
const sound = (name: string) => name.trim().toLowerCase().replace(/s$/, '');

/** Whether one is the beginning of the other, as "Mittag" and "Mittagessen" are. */
const isShort = (one: string, other: string) =>
  Math.min(one.length, other.length) > 3 && (one.startsWith(other) || other.startsWith(one));

/**
 * Finds the meal that a label means, by its stored name or by the one that the person reads, or else by what
 * the same meal is called in another language. Any other label means the last meal.
 */
export function mealMeant(
  label: string,
  mealNames: readonly string[],
  shownNames: readonly string[] = [],
) {
  const said = sound(label);
  const names = [mealNames, shownNames].map((list) => list.map(sound));
  const usual = Object.values(MEAL_WORDS).find((words) => words.test(foldSearchText(said)));
  const places = [
    ...names.map((list) => list.indexOf(said)),
    ...names.map((list) => list.findIndex((name) => isShort(name, said))),
    ...names.map((list) => list.findIndex((name) => usual?.test(foldSearchText(name)))),
  ];
  const place = places.find((one) => one >= 0) ?? -1;
  return { meal: place < 0 ? mealNames.length - 1 : place, isKnown: place >= 0 || !label };
}
