import { openDB, type IDBPDatabase } from 'idb';

/** Where the browser keeps records of its own. It only ever grows: nothing is taken out on an upgrade. */
const TABLES: Record<string, string[]> = {
  foodList: ['dateTime', 'barcode', 'name', 'brand', 'categories'],
  diary: ['dateTime', 'date'],
  meals: ['dateTime', 'name', 'categories'],
  recipes: ['dateTime', 'name', 'categories'],
};
export const TABLE_NAMES = Object.keys(TABLES);

let opening: Promise<IDBPDatabase> | undefined;

/** Opens it once. A failure stays one until the page is loaded again. */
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
