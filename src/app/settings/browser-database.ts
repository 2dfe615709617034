import { openDB, type IDBPDatabase } from 'idb';

/** The tables of the browser's own database, with their indexes. An upgrade only adds to them. */
const TABLES: Record<string, string[]> = {
  foodList: ['dateTime', 'barcode', 'name', 'brand', 'categories'],
  diary: ['dateTime', 'date'],
  meals: ['dateTime', 'name', 'categories'],
  recipes: ['dateTime', 'name', 'categories'],
};
export const TABLE_NAMES = Object.keys(TABLES);

let opening: Promise<IDBPDatabase> | undefined;

/** Opens the database once. If that fails, it stays closed until the page is loaded again. */
export const openBrowserDatabase = () => (opening ??= open());

function open(): Promise<IDBPDatabase> {
  return new Promise((resolve, reject) => {
    openDB('zelvora', 2, {
      upgrade(database, _from, _to, transaction) {
        for (const [name, indexes] of Object.entries(TABLES)) {
          const table = database.objectStoreNames.contains(name)
            ? transaction.objectStore(name)
            : database.createObjectStore(name, { keyPath: 'id', autoIncrement: true });
          for (const index of indexes)
            if (!table.indexNames.contains(index))
              table.createIndex(index, index, { multiEntry: index === 'categories' });
        }
      },
      blocked: () => reject(new Error('Another tab holds an older database open.')),
      blocking: (_now, _next, event) => (event.target as IDBDatabase).close(),
    }).then(resolve, reject);
  });
}
