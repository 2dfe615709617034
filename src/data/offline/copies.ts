import type { DayVersion } from '@/domain/merge-day';
import { inParts } from '@/domain/parts';
import type { DateKey } from '@/domain/records';
import type { WireDay } from '@/domain/wire';
import { now } from '@/platform/clock';
import type { OfflineDb, Turn } from './database';
import type { Row, Table } from './entries';
import { layOverDay } from './merge';

/*
 * What the server last said. Of foods, meals, recipes and days there is its whole list, in parts:
 * thousands of rows take seconds to write one by one, and to find one nobody reads them all. A row in a
 * store of its own is whole too, and newer than the list.
 */

export type RowStore = 'diary' | 'foods' | 'meals' | 'recipes' | 'activity' | 'fasts';

const keyOf = (store: RowStore, row: Row) => (store === 'diary' ? row.date! : row.id) as number;
const listName = (store: RowStore) => `all ${store}`;

/** Rows in a part. Each part is kept by the first key in it; that of the first one stands before all others. */
const PART = 200;
const FIRST = -Infinity;

const wholeList = (store: RowStore) => IDBKeyRange.bound([listName(store)], [listName(store), []]);

/** The list as the server last sent it, without rows that were read or written since. */
export async function listIn(turn: Turn, store: RowStore): Promise<Row[] | undefined> {
  const parts = (await turn.objectStore('meta').getAll(wholeList(store))) as Row[][];
  return parts.length ? parts.flat() : undefined;
}

/** That part of a list in which a row would be; undefined when there is no list. */
async function partWith(turn: Turn, store: RowStore, key: Row['id'] | string) {
  const name = listName(store);
  const upTo = IDBKeyRange.bound([name], [name, key]);
  const last = await turn.objectStore('meta').openCursor(upTo, 'prev');
  return last?.value as Row[] | undefined;
}

/** undefined when the server was never heard on it. Days that were read one by one are no list of all. */
export async function rowsIn(turn: Turn, store: RowStore): Promise<Row[] | undefined> {
  const list = await listIn(turn, store);
  const newer = await turn.objectStore(store).getAll();
  if (!list && (store === 'diary' || !newer.length)) return undefined;
  const rows = new Map((list ?? []).map((row) => [keyOf(store, row), row]));
  for (const row of newer) rows.set(keyOf(store, row), { ...rows.get(keyOf(store, row)), ...row });
  return [...rows.values()].filter((row) => !row.deleted_at);
}

export async function rowIn(
  turn: Turn,
  store: RowStore,
  key: Row['id'] | string,
): Promise<Row | undefined> {
  const row =
    (await turn.objectStore(store).get(key as never)) ??
    (await partWith(turn, store, key))?.find((one) => keyOf(store, one) === key);
  return row?.deleted_at ? undefined : row;
}

/** A day that the list of all days lacks is an empty one; of any other nobody knows. */
export async function dayIn(turn: Turn, date: DateKey): Promise<WireDay | undefined> {
  const day = (await rowIn(turn, 'diary', date)) as WireDay | undefined;
  return day ?? ((await partWith(turn, 'diary', date)) && { date });
}

export const keepRow = (turn: Turn, store: RowStore, row: Row) => turn.objectStore(store).put(row);

/** Recipes are meals, kept apart. What is deleted no longer says which it was. */
const storesOf = (table: Table, { is_recipe, deleted_at }: Row): RowStore[] =>
  table !== 'meals'
    ? [table]
    : deleted_at
      ? ['meals', 'recipes']
      : [is_recipe ? 'recipes' : 'meals'];

/** A record as the server has it now, or what it was told of it. */
export async function noteRow(turn: Turn, table: Table, row: Row): Promise<void> {
  for (const store of storesOf(table, row))
    await keepRow(turn, store, { ...(await turn.objectStore(store).get(row.id)), ...row });
}

export async function noteDay(turn: Turn, date: DateKey, change: DayVersion): Promise<void> {
  const day = await dayIn(turn, date);
  // One change is not yet a day.
  if (day) await keepRow(turn, 'diary', layOverDay(day, change) as Row);
}

export async function keepList(turn: Turn, store: RowStore, rows: Row[]): Promise<void> {
  const name = listName(store);
  const meta = turn.objectStore('meta');
  const inOrder = rows.toSorted((a, b) => (keyOf(store, a) < keyOf(store, b) ? -1 : 1));
  const [first = [], ...others] = inParts(inOrder, PART);
  await meta.delete(wholeList(store));
  await meta.put(first, [name, FIRST]);
  for (const part of others) await meta.put(part, [name, keyOf(store, part[0]!)]);
  await turn.objectStore(store).clear();
}

/** For the rows that an answer speaks of: those that it no longer has are gone. */
export async function replaceCachedRows(
  turn: Turn,
  store: RowStore,
  rows: Row[],
  isMeant: (row: Row) => boolean,
): Promise<void> {
  for (const row of await turn.objectStore(store).getAll())
    if (isMeant(row)) await turn.objectStore(store).delete(keyOf(store, row));
  for (const row of rows) await keepRow(turn, store, row);
}

/** Where each row is kept on its own: that the server was heard on all of them, even if there are none. */
export const noteHeard = (turn: Turn, store: RowStore) =>
  turn.objectStore('meta').put([], [listName(store), FIRST]);

const READS = 300;
let reads = 0;

/** Keeps an answer by the path that was asked for it. */
export async function cacheRead(turn: Turn, path: string, body: unknown): Promise<void> {
  const store = turn.objectStore('reads');
  await store.put({ key: path, body, at: now().getTime() });
  if (++reads % 25) return;
  const oldestFirst = (await store.getAll()).sort((one, other) => one.at - other.at);
  for (const { key } of oldestFirst.slice(0, -READS)) await store.delete(key);
}

/** What can be had again from the server gives way to what can't. */
export const makeRoom = (db: OfflineDb) =>
  db.write(['reads', 'activity_sums'], async (turn) => {
    await turn.objectStore('reads').clear();
    await turn.objectStore('activity_sums').clear();
  });
