import type { DayVersion } from '@/domain/merge-day';
import { inParts } from '@/domain/parts';
import type { DateKey } from '@/domain/records';
import type { WireDay } from '@/domain/wire';
import { now } from '@/platform/clock';
import type { OfflineDb, Transaction } from './database';
import type { Row, Table } from './entries';
import { layOverDay } from './merge';

/*
 * The last answers of the server. The lists of all foods, meals, recipes and days are stored in
 * parts: writing thousands of rows one by one would take seconds, and so would reading the whole
 * list to find one row. A row in its own store is complete as well, and newer than the one in the
 * list.
 */

export type RowStore = 'diary' | 'foods' | 'meals' | 'recipes' | 'activity' | 'fasts';

const keyOf = (store: RowStore, row: Row) => (store === 'diary' ? row.date! : row.id) as number;
const listName = (store: RowStore) => `all ${store}`;

/**
 * Rows in a part. The key of a part is that of its first row, and the key of the first part comes
 * before all others.
 */
const PART = 200;
const FIRST = -Infinity;

const wholeList = (store: RowStore) => IDBKeyRange.bound([listName(store)], [listName(store), []]);

/** Returns the list as the server last sent it, without rows that were read or written since. */
export async function listIn(
  transaction: Transaction,
  store: RowStore,
): Promise<Row[] | undefined> {
  const parts = (await transaction.objectStore('meta').getAll(wholeList(store))) as Row[][];
  return parts.length ? parts.flat() : undefined;
}

/** Returns the part of a list in which a row would be, or undefined if there is no list. */
async function partWith(transaction: Transaction, store: RowStore, key: Row['id'] | string) {
  const name = listName(store);
  const upTo = IDBKeyRange.bound([name], [name, key]);
  const last = await transaction.objectStore('meta').openCursor(upTo, 'prev');
  return last?.value as Row[] | undefined;
}

/**
 * Returns undefined if the server never sent the list. Days that were read one by one don't make up
 * the whole diary.
 */
export async function rowsIn(
  transaction: Transaction,
  store: RowStore,
): Promise<Row[] | undefined> {
  const list = await listIn(transaction, store);
  const newer = await transaction.objectStore(store).getAll();
  if (!list && (store === 'diary' || !newer.length)) return undefined;
  const rows = new Map((list ?? []).map((row) => [keyOf(store, row), row]));
  for (const row of newer) rows.set(keyOf(store, row), { ...rows.get(keyOf(store, row)), ...row });
  return [...rows.values()].filter((row) => !row.deleted_at);
}

export async function rowIn(
  transaction: Transaction,
  store: RowStore,
  key: Row['id'] | string,
): Promise<Row | undefined> {
  const row =
    (await transaction.objectStore(store).get(key as never)) ??
    (await partWith(transaction, store, key))?.find((one) => keyOf(store, one) === key);
  return row?.deleted_at ? undefined : row;
}

/** Returns a day. If the list of all days lacks it, the day is empty; without a list it is unknown. */
export async function dayIn(transaction: Transaction, date: DateKey): Promise<WireDay | undefined> {
  const day = (await rowIn(transaction, 'diary', date)) as WireDay | undefined;
  return day ?? ((await partWith(transaction, 'diary', date)) && { date });
}

export const keepRow = (transaction: Transaction, store: RowStore, row: Row) =>
  transaction.objectStore(store).put(row);

/** Recipes are meals in a store of their own. A deleted one no longer says which it was. */
const storesOf = (table: Table, { is_recipe, deleted_at }: Row): RowStore[] =>
  table !== 'meals'
    ? [table]
    : deleted_at
      ? ['meals', 'recipes']
      : [is_recipe ? 'recipes' : 'meals'];

/** Stores a record as the server has it now, or the changes that it has accepted. */
export async function noteRow(transaction: Transaction, table: Table, row: Row): Promise<void> {
  for (const store of storesOf(table, row))
    await keepRow(transaction, store, {
      ...(await transaction.objectStore(store).get(row.id)),
      ...row,
    });
}

export async function noteDay(
  transaction: Transaction,
  date: DateKey,
  change: DayVersion,
): Promise<void> {
  const day = await dayIn(transaction, date);
  // A single change doesn't make a whole day.
  if (day) await keepRow(transaction, 'diary', layOverDay(day, change) as Row);
}

export async function keepList(
  transaction: Transaction,
  store: RowStore,
  rows: Row[],
): Promise<void> {
  const name = listName(store);
  const meta = transaction.objectStore('meta');
  const inOrder = rows.toSorted((a, b) => (keyOf(store, a) < keyOf(store, b) ? -1 : 1));
  const [first = [], ...others] = inParts(inOrder, PART);
  await meta.delete(wholeList(store));
  await meta.put(first, [name, FIRST]);
  for (const part of others) await meta.put(part, [name, keyOf(store, part[0]!)]);
  await transaction.objectStore(store).clear();
}

/** Replaces the rows that an answer is about. Those that it lacks are deleted. */
export async function replaceCachedRows(
  transaction: Transaction,
  store: RowStore,
  rows: Row[],
  isMeant: (row: Row) => boolean,
): Promise<void> {
  for (const row of await transaction.objectStore(store).getAll())
    if (isMeant(row)) await transaction.objectStore(store).delete(keyOf(store, row));
  for (const row of rows) await keepRow(transaction, store, row);
}

/**
 * Remembers that the server has sent the whole list, even if it was empty. For lists whose rows are
 * only stored one by one.
 */
export const noteWholeList = (transaction: Transaction, store: RowStore) =>
  transaction.objectStore('meta').put([], [listName(store), FIRST]);

const READS = 300;
let reads = 0;

/** Stores an answer under the path of its request. */
export async function cacheRead(
  transaction: Transaction,
  path: string,
  body: unknown,
): Promise<void> {
  const store = transaction.objectStore('reads');
  await store.put({ key: path, body, at: now().getTime() });
  if (++reads % 25) return;
  const oldestFirst = (await store.getAll()).sort((one, other) => one.at - other.at);
  for (const { key } of oldestFirst.slice(0, -READS)) await store.delete(key);
}

/** Makes room for the outbox by deleting copies that the server can send again. */
export const makeRoom = (db: OfflineDb) =>
  db.write(['reads', 'activity_sums'], async (transaction) => {
    await transaction.objectStore('reads').clear();
    await transaction.objectStore('activity_sums').clear();
  });
