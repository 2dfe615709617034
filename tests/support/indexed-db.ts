/*
 * Gives a Node process an IndexedDB that outlives it, by keeping a copy of the databases in memory
 * in one file. `keepDatabasesIn` first rebuilds what the file holds, then wraps
 * `IDBDatabase.prototype.transaction`, so that each completed transaction that may write saves its
 * database again. It has to be awaited before other code opens a database, or that code could find
 * it missing or half restored.
 */
import 'fake-indexeddb/auto';
import { existsSync, readFileSync, renameSync, writeFileSync } from 'node:fs';
import { deserialize, serialize } from 'node:v8';

interface KeptStore {
  name: string;
  options: IDBObjectStoreParameters;
  records: [IDBValidKey, unknown][];
}
interface KeptDatabase {
  name: string;
  version: number;
  stores: KeptStore[];
}

interface RawStore {
  keyPath: string | null;
  autoIncrement: boolean;
  records: { values(): Iterable<{ key: IDBValidKey; value: unknown }> };
}
/** How the stand-in for IndexedDB stores a database in memory. */
interface RawDatabase {
  _rawDatabase: { rawObjectStores: Map<string, RawStore> };
}

function lookInto(database: IDBDatabase): KeptDatabase {
  const { rawObjectStores } = (database as unknown as RawDatabase)._rawDatabase;
  const stores = [...rawObjectStores].map(([name, { keyPath, autoIncrement, records }]) => ({
    name,
    options: { keyPath, autoIncrement },
    records: Array.from(records.values(), ({ key, value }) => [key, value] as const),
  }));
  return { name: database.name, version: database.version, stores } as KeptDatabase;
}

const restore = ({ name, version, stores }: KeptDatabase) =>
  new Promise<void>((resolve, reject) => {
    const opening = indexedDB.open(name, version);
    opening.onerror = () => reject(opening.error);
    opening.onupgradeneeded = () => {
      for (const { name, options, records } of stores) {
        const store = opening.result.createObjectStore(name, options);
        // A store with a key path reads the key from the value, and `put` throws if it gets one as
        // well.
        for (const [key, value] of records) store.put(value, options.keyPath ? undefined : key);
      }
    };
    opening.onsuccess = () => {
      // A connection left open would block a later upgrade or deletion of this database.
      opening.result.close();
      resolve();
    };
  });

/**
 * Stores this process's IndexedDB in a file. Whatever a transaction has written is still there
 * after a kill.
 */
export async function keepDatabasesIn(file: string): Promise<void> {
  const databases = new Map<string, KeptDatabase>(
    existsSync(file) ? deserialize(readFileSync(file)) : [],
  );
  for (const database of databases.values()) await restore(database);

  const { prototype } = IDBDatabase;
  const begin = prototype.transaction;
  prototype.transaction = function (...scope) {
    const transaction = begin.apply(this, scope);
    // The listener is added before the caller has the transaction, so the file is written before
    // the caller's own listeners hear of the end. An aborted transaction never completes and saves
    // nothing.
    if (transaction.mode !== 'readonly')
      transaction.addEventListener('complete', () => {
        databases.set(this.name, lookInto(this));
        writeFileSync(`${file}.new`, serialize(databases));
        // Renaming replaces the file in one step. A kill during the writing leaves the earlier
        // file whole.
        renameSync(`${file}.new`, file);
      });
    return transaction;
  };
}
