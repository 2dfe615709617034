import { readTable } from '../table';
import { columnsOf } from './columns';
import { lineReader, type HistoryItem, type Unread } from './lines';
import { HISTORY_SOURCES, type HistorySourceId } from './sources';

export type { HistoryItem, Unread } from './lines';
export { unitFromFile } from './values';
export { HISTORY_SOURCES, isHistorySource, type HistorySourceId } from './sources';

export interface History {
  items: HistoryItem[];
  unread: Unread[];
  /** The titles of the columns that are not imported. */
  unused: string[];
}

/** Reads a file of another tracker. Years of days take seconds, so the caller can pause after each line. */
export function* readHistory(
  id: HistorySourceId,
  text: string,
  { monthFirst }: { monthFirst: boolean },
): Generator<void, History> {
  const table = yield* readTable(text);
  const source = HISTORY_SOURCES[id];
  const columns = columnsOf(source, table.titles);
  const read = lineReader(source, table, columns, monthFirst);
  const history: History = { items: [], unread: [], unused: columns.unused };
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

/**
 * Finds the meal that a label means, by its stored name or by the one that the person reads. A label that
 * is neither means the last meal.
 */
export function mealMeant(
  label: string,
  mealNames: readonly string[],
  shownNames: readonly string[] = [],
) {
  const isMeant = (name: string) => sound(name) === sound(label);
  const places = [mealNames, shownNames].map((names) => names.findIndex(isMeant));
  const place = places.find((one) => one >= 0) ?? -1;
  return { meal: place < 0 ? mealNames.length - 1 : place, isKnown: place >= 0 || !label };
}
