/*
 * Gives access to the browser's tables for single records, for diary days and for complete
 * exports. The functions get their connection from `openBrowserDatabase`, so the first call opens
 * and upgrades the database, later ones share it, and after a failed opening they reject until the
 * page is loaded again. The diary functions build on the general ones. Exporting, importing and
 * clearing go through `TABLE_NAMES` and also cover the settings, which are kept outside this
 * database.
 */
import { isDateKey } from '@/domain/dates';
import type { DateKey } from '@/domain/records';
import { foldSearchText } from '@/domain/search';
import { nowIso } from '@/platform/clock';
import { pause } from '@/platform/pause';
import { openBrowserDatabase, TABLE_NAMES } from './browser-database';
import { clearSettings, getAllSettings, isSetting, setSetting } from './storage';

/*
 * Reads and writes the records of the browser's own database. No part of the app calls this, and none
 * should: screens get the user's data from `ZvApi`. It is for tests and tools that look into this
 * database, or repair records of the first versions.
 */

interface StoredRecord {
  /**
   * Missing in a new record, which the table then numbers itself.
   */
  id?: number;
  dateTime?: string;
  [field: string]: unknown;
}
interface StoredDay extends StoredRecord {
  date?: DateKey;
}

export async function add(table: string, record: StoredRecord): Promise<IDBValidKey> {
  // Rejects if the id is taken, while `put` replaces that record. The time is filled in because a
  // record without one is absent from the `dateTime` index.
  return (await openBrowserDatabase()).add(table, {
    ...record,
    dateTime: record.dateTime ?? nowIso(),
  });
}
export async function put(table: string, record: StoredRecord): Promise<IDBValidKey> {
  return (await openBrowserDatabase()).put(table, record);
}
export async function get(table: string, key: IDBValidKey): Promise<StoredRecord | undefined> {
  return (await openBrowserDatabase()).get(table, key);
}
export async function getAll(table: string): Promise<StoredRecord[]> {
  return (await openBrowserDatabase()).getAll(table);
}
/**
 * On `categories`, whose index has an entry for each element, this finds the records whose list
 * contains the value.
 */
export async function getByIndex(
  table: string,
  index: string,
  value: IDBValidKey,
): Promise<StoredRecord[]> {
  return (await openBrowserDatabase()).getAllFromIndex(table, index, value);
}
export const getByIndexRange = async (
  table: string,
  index: string,
  low: IDBValidKey,
  high: IDBValidKey,
): Promise<StoredRecord[]> =>
  (await openBrowserDatabase()).getAllFromIndex(table, index, IDBKeyRange.bound(low, high));

async function remove(table: string, key: IDBValidKey): Promise<void> {
  await (await openBrowserDatabase()).delete(table, key);
}
export { remove as delete };
export async function clear(table: string): Promise<void> {
  await (await openBrowserDatabase()).clear(table);
}
export async function count(table: string): Promise<number> {
  return (await openBrowserDatabase()).count(table);
}

export async function searchFoods(query: string): Promise<StoredRecord[]> {
  const wanted = foldSearchText(query);
  return (await getAll('foodList')).filter(({ name, brand }) =>
    [name, brand].some((text) => foldSearchText(text).includes(wanted)),
  );
}

/** Days of the first versions have no `date`. The one that is found gets it. */
export async function getDate(date: DateKey): Promise<StoredDay | null> {
  try {
    const [day] = await getByIndex('diary', 'date', date);
    if (day) return day;
  } catch (error) {
    console.warn(
      '[DB] date index lookup failed (index may not exist yet):',
      (error as Error).message,
    );
  }
  await pause(80);
  // Reached if the index has no such day or can't be read. A day with a `date` is judged by that
  // alone; otherwise a `dateTime` of 2024-03-05T08:00:00Z matches 2024-03-05.
  const day = (await getAll('diary')).find((one: StoredDay) =>
    one.date ? one.date === date : one.dateTime?.startsWith(date),
  );
  if (!day || day.date) return day ?? null;
  console.log('[DB] repairing legacy entry: adding date field', date, 'to id', day.id);
  const repaired = { ...day, date };
  // A failed write is ignored: the caller still gets the date, and the next search tries again.
  await put('diary', repaired).catch(() => {});
  return repaired;
}
export { getDate as getDiaryForDate };

export async function saveDate(date: DateKey, day: StoredRecord): Promise<IDBValidKey> {
  // Taking over the id found here makes `put` replace the whole day, so fields missing in the new
  // one are gone.
  const [before] = await getByIndex('diary', 'date', date);
  return before ? put('diary', { ...day, id: before.id, date }) : add('diary', { ...day, date });
}

export async function getDiaryRange(from: DateKey, to: DateKey): Promise<StoredDay[]> {
  // Date keys compare as text in the order of the calendar. Both ends count, and days without a
  // `date` are left out.
  return (await getAll('diary')).filter(
    ({ date }: StoredDay) => date !== undefined && date >= from && date <= to,
  );
}

export async function getAllDates(): Promise<DateKey[]> {
  return (await getAll('diary')).map(({ date }) => date).filter(isDateKey);
}

export async function exportAll(): Promise<Record<string, unknown>> {
  const tables = await Promise.all(TABLE_NAMES.map(async (name) => [name, await getAll(name)]));
  return { ...Object.fromEntries(tables), settings: getAllSettings(), exportedAt: nowIso() };
}

export async function importAll(data: Record<string, unknown>): Promise<void> {
  const database = await openBrowserDatabase();
  for (const name of TABLE_NAMES) {
    const records = data[name];
    if (!Array.isArray(records)) continue;
    const transaction = database.transaction(name, 'readwrite');
    // A record that `put` refuses doesn't end the transaction by itself, and without the abort the
    // clearing would be committed.
    try {
      await transaction.store.clear();
      for (const record of records) await transaction.store.put(record);
    } catch (error) {
      // Everything stays as it was before.
      transaction.abort();
      // Waits until the table is rolled back. The abort makes `done` reject, which must not hide
      // the first error.
      await transaction.done.catch(() => {});
      throw error;
    }
  }
  if (data.settings && typeof data.settings === 'object')
    for (const [key, value] of Object.entries(data.settings)) setSetting(key, value);
}

/** Deletes all records, and the settings of all users on this device. The device's own settings stay. */
export async function clearAll(): Promise<void> {
  for (const name of TABLE_NAMES) await clear(name);
  await clearSettings(isSetting);
}
