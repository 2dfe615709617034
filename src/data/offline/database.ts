import {
  deleteDB,
  openDB,
  type DBSchema,
  type IDBPDatabase,
  type IDBPTransaction,
  type StoreNames,
} from 'idb';
import { storedUserId } from '@/app/session';
import type { ActivitySum, DateKey } from '@/domain/records';
import type { IdMap } from '@/domain/temp-ids';
import { translate } from '@/i18n';
import { isNewBrowser } from '@/platform/new-browser';
import type { NewEntry, OutboxEntry, Row } from './entries';
import { movePhotos } from './photo-store';
import { takeOutPhotos } from './photos-in-text';

interface Stores extends DBSchema {
  /** Records as the server last sent them, one by one. */
  diary: { key: DateKey; value: Row };
  foods: { key: number; value: Row };
  meals: { key: number; value: Row };
  recipes: { key: number; value: Row };
  activity: { key: number; value: Row };
  fasts: { key: number; value: Row };
  activity_sums: { key: DateKey; value: ActivitySum & { date: DateKey } };
  /** Other answers, by the path of their request. */
  reads: { key: string; value: { key: string; body: unknown; at: number } };
  /** Whole lists in parts, and the server ids of rows that were created here. */
  meta: { key: string | [list: string, from: number]; value: unknown };
  outbox: { key: number; value: OutboxEntry | NewEntry };
}
type StoreName = StoreNames<Stores>;
export type Transaction = IDBPTransaction<Stores, StoreName[], 'readwrite'>;

const VERSION = 4;
const KEYS: Record<StoreName, string | null> = {
  diary: 'date',
  foods: 'id',
  meals: 'id',
  recipes: 'id',
  activity: 'id',
  fasts: 'id',
  activity_sums: 'date',
  reads: 'key',
  meta: null,
  outbox: 'seq',
};
export const ALL_STORES = Object.keys(KEYS) as StoreName[];
export const COPY_STORES = ALL_STORES.filter((store) => store !== 'outbox');

function connect(name: string, ended: () => void): Promise<IDBPDatabase<Stores> | null> {
  if (!globalThis.indexedDB) return Promise.resolve(null);
  return new Promise((resolve) => {
    openDB<Stores>(name, VERSION, {
      upgrade(database) {
        for (const store of ALL_STORES)
          if (!database.objectStoreNames.contains(store))
            database.createObjectStore(store, {
              keyPath: KEYS[store],
              autoIncrement: store === 'outbox',
            });
      },
      blocked: () => resolve(null),
      blocking(_now, _next, event) {
        (event.target as IDBDatabase).close();
        ended();
      },
      terminated: ended,
    }).then(resolve, () => resolve(null));
  });
}

/** The user of a server without accounts. */
const SINGLE = 'single';

/**
 * Returns whose data is shown. If nobody is signed in it is not the last person, because a new
 * server may have taken the place of theirs.
 */
export const currentPerson = () => storedUserId() ?? SINGLE;

/**
 * The copies and the outbox of one person. If the browser can't store anything, or the person has
 * signed out, reads find nothing and writes do nothing.
 */
export class OfflineDb {
  constructor(
    private readonly person: string,
    private connection: IDBPDatabase<Stores> | null,
  ) {}

  /**
   * Throws if somebody else is signed in, so that one person's changes are never sent with
   * another's session.
   */
  checkPerson(): void {
    if (this.person !== currentPerson()) throw new Error(translate('errors.account_changed'));
  }

  /** Reads from several stores at the same moment. Returns undefined if that fails. */
  read<Found>(stores: StoreName[], work: (transaction: Transaction) => Promise<Found>) {
    return this.#take('readonly', stores, work);
  }
  /** Writes everything or nothing. Returns undefined if it was nothing. */
  write<Done>(stores: StoreName[], work: (transaction: Transaction) => Promise<Done>) {
    return this.#take('readwrite', stores, work);
  }
  close(): void {
    this.connection?.close();
    this.connection = null;
  }
  /** Empties some stores for good: answers that are still under way aren't stored any more. */
  async end(stores: StoreName[]): Promise<void> {
    const last = new OfflineDb(this.person, this.connection);
    this.connection = null;
    await last.write(stores, async (transaction) => {
      for (const store of stores) await transaction.objectStore(store).clear();
    });
    last.close();
  }

  async #take<Result>(
    mode: 'readonly' | 'readwrite',
    stores: StoreName[],
    work: (transaction: Transaction) => Promise<Result>,
  ): Promise<Result | undefined> {
    if (!this.connection) return undefined;
    try {
      const transaction = this.connection.transaction(stores, mode) as Transaction;
      const worked = work(transaction).catch((error) => {
        transaction.abort();
        throw error;
      });
      return (await Promise.all([worked, transaction.done]))[0];
    } catch (error) {
      console.warn('[offline] the copies of this browser failed:', (error as Error).message);
      return undefined;
    }
  }
}

const nameOf = (person: string) => `zelvora-offline-${person}`;

let isMade = false;
/** Whether this is a new browser whose database is still being made. Nothing waits in it. */
export const isBeingMade = () => isNewBrowser() && !isMade;

let opened: { person: string; db: Promise<OfflineDb> } | undefined;
/** Everybody whose database this page has opened. */
const people = new Set<string>();

/** Opens the database of the person signed in, and closes that of the person before. */
export function openOfflineDb(): Promise<OfflineDb> {
  const person = currentPerson();
  people.add(person);
  if (opened?.person !== person) opened = { person, db: open(person, opened) };
  return opened.db;
}

async function open(person: string, before: typeof opened): Promise<OfflineDb> {
  const forget = () => {
    if (opened?.person === person) opened = undefined;
  };
  const db = new OfflineDb(person, await connect(nameOf(person), forget));
  isMade = true;
  const old = await before?.db;
  const isMoved = before?.person === SINGLE && (await moveOutbox(old!, db));
  old?.close();
  if (isMoved) {
    void deleteDB(nameOf(SINGLE)).catch(() => {});
    await movePhotos(SINGLE, person);
  }
  await takeOutPhotos(db, person).catch(() => {});
  return db;
}

/**
 * Moves the outbox to an account. When a server gets accounts, the first one has the data from
 * before, and so does this browser.
 */
async function moveOutbox(from: OfflineDb, to: OfflineDb): Promise<boolean> {
  const waiting = await from.read(['outbox', 'meta'], async (transaction) => ({
    entries: await transaction.objectStore('outbox').getAll(),
    ids: await transaction.objectStore('meta').get('idMap'),
  }));
  const moved = await to.write(['outbox', 'meta'], async (transaction) => {
    for (const entry of waiting!.entries) {
      const { seq: _place, ...rest } = entry as OutboxEntry;
      await transaction.objectStore('outbox').add(rest as NewEntry);
    }
    const ids = await transaction.objectStore('meta').get('idMap');
    await transaction
      .objectStore('meta')
      .put({ ...(ids as IdMap), ...(waiting!.ids as IdMap) }, 'idMap');
    return true;
  });
  return !!moved;
}

/** Call this when the server has given up its accounts. What still waits goes on without one. */
export async function leaveAccount(): Promise<void> {
  const person = currentPerson();
  if (person === SINGLE) return;
  const to = new OfflineDb(SINGLE, await connect(nameOf(SINGLE), () => {}));
  const isMoved = await moveOutbox(await openOfflineDb(), to);
  to.close();
  if (isMoved) await clearOfflineDb(person);
  await movePhotos(person, SINGLE);
}

/**
 * Call this when another tab has signed the last person out. It has deleted their copies, but this tab
 * may have stored an answer after that. Changes that wait stay, because the session may only have
 * expired.
 */
export async function forgetLastCopies(): Promise<void> {
  const current = currentPerson();
  const last = opened;
  if (last && ![SINGLE, current].includes(last.person)) opened = undefined;
  for (const person of people) {
    if ([SINGLE, current].includes(person)) continue;
    people.delete(person);
    await end(person, last, COPY_STORES);
  }
}

async function end(person: string, last: typeof opened, stores: StoreName[]): Promise<void> {
  // Something may have asked for the next person's database already, which closes this one.
  const db =
    person === last?.person
      ? await last.db
      : new OfflineDb(person, await connect(nameOf(person), () => {}));
  await db.end(stores);
}

/** Deletes everything in a person's database for good. */
export async function clearOfflineDb(person: string): Promise<void> {
  const last = opened;
  if (last?.person === person) opened = undefined;
  await end(person, last, ALL_STORES);
}
