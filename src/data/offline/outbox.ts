import { accountGeneration } from '@/app/session';
import { getSetting, isSet, SECRETS } from '@/app/settings';
import type { RowId, TempId } from '@/domain/ids';
import { remapTempIds, type IdMap } from '@/domain/temp-ids';
import { now } from '@/platform/clock';
import { makeRoom } from './copies';
import {
  ALL_STORES,
  currentPerson,
  openOfflineDb,
  type OfflineDb,
  type Transaction,
} from './database';
import type { NewEntry, OutboxEntry } from './entries';
import { fromLastVersion } from './last-version';
import { photosOf } from './photo-store';
import { changeOfflineState } from './state';

let ids: IdMap = {};

/** Returns the server id of a row that was created here. Returns the id itself if there is none yet. */
export const mapTempId = <Id extends RowId>(id: Id) => ids[id] ?? id;

let made = 0;
export const newTempId = () => -(now().getTime() * 1000 + (++made % 1000)) as TempId;

/** Entries that this page is sending in requests of their own. */
const underWay = new Set<number>();
/** Identifies this page for as long as the same person is signed in. */
export const thisPage = () => `${performance.timeOrigin} ${accountGeneration()}`;
/**
 * Whether this page is still working on a change. Once the page is closed, the change waits like
 * any other.
 */
export const isDraft = ({ page }: OutboxEntry) => page === thisPage();
export const isUnderWay = (entry: OutboxEntry) => underWay.has(entry.seq) || isDraft(entry);

/**
 * Whether a key or password was changed, but its page was closed before the browser had stored it. The
 * page may have sent it all the same.
 */
export const isLostSecret = (entry: OutboxEntry) =>
  entry.type === 'setting' && SECRETS.has(entry.key) && getSetting(entry.key) === null;

/** Settings that only the app itself changes. */
const BY_ITSELF = ['timezone', 'guessed'];
const isByPerson = (entry: OutboxEntry) =>
  entry.type !== 'setting' ||
  !(BY_ITSELF.includes(entry.key) || (getSetting(entry.key) !== null && !isSet(entry.key)));
/** Counts what the person has changed. What the app has guessed is sent, but nobody has to know. */
const count = (entries: OutboxEntry[]) =>
  entries
    .filter(isByPerson)
    .reduce((sum, entry) => sum + ((entry.type === 'diary' && entry.changes) || 1), 0);

/** Photos that couldn't be sent so far, by name, each with whether its person has heard of it. */
type LatePhotos = Record<string, boolean>;
const LATE = 'latePhotos';
export const latePhotosIn = async (transaction: Transaction): Promise<LatePhotos> =>
  ((await transaction.objectStore('meta').get(LATE)) as LatePhotos | undefined) ?? {};
export async function noteLatePhotos(db: OfflineDb, late: LatePhotos): Promise<void> {
  await db.write(['meta'], (transaction) => transaction.objectStore('meta').put(late, LATE));
  await readOutbox(db);
  tell();
}

/** Counts photos, except those that a waiting change names, because that is counted already. */
function countAlone(photos: string[], entries: OutboxEntry[]): number {
  const changes = photos.length ? JSON.stringify(entries) : '';
  return photos.filter((name) => !changes.includes(name)).length;
}

let waits = false;
/** Whether anything waits for the server, also what doesn't count as the person's change. */
export const isAnythingWaiting = () => waits;

/** Returns all entries in their order. Ids that the server has replaced are up to date. */
export async function entriesIn(transaction: Transaction): Promise<OutboxEntry[]> {
  const stored = (await transaction.objectStore('outbox').getAll()) as OutboxEntry[];
  const entries = stored.map(fromLastVersion);
  ids = ((await transaction.objectStore('meta').get('idMap')) as IdMap | undefined) ?? {};
  const waiting = entries.filter((entry) => !isUnderWay(entry));
  const photos = Object.keys(await latePhotosIn(transaction));
  waits = waiting.length + photos.length > 0;
  changeOfflineState({ pending: count(waiting) + countAlone(photos, entries) });
  return remapTempIds(entries, mapTempId);
}
export const readOutbox = async (db: OfflineDb) =>
  (await db.read(['outbox', 'meta'], entriesIn)) ?? [];

/**
 * Counts the person's changes and photos that the server doesn't have yet, including those that are
 * being sent.
 */
export async function pendingCount(): Promise<number> {
  const entries = await readOutbox(await openOfflineDb());
  return count(entries) + countAlone(await photosOf(currentPerson()), entries);
}

/**
 * Stores entries in the outbox, so that no reload or crash loses them. `make` gets the entries that
 * are waiting, and may replace them. Returns an empty list if there is no room.
 */
export async function keepEntries(
  db: OfflineDb,
  make: (transaction: Transaction, waiting: OutboxEntry[]) => Promise<NewEntry[]>,
): Promise<OutboxEntry[]> {
  const add = () =>
    db.write(['outbox', 'meta'], async (transaction) => {
      const stored: OutboxEntry[] = [];
      for (const entry of await make(transaction, await entriesIn(transaction)))
        stored.push({ ...entry, seq: await transaction.objectStore('outbox').put(entry) });
      return stored;
    });
  const stored = (await add()) ?? (await makeRoom(db), await add()) ?? [];
  if (stored.some((entry) => !entry.tried && !isDraft(entry))) tell();
  return stored;
}

const requests = new Set<Promise<unknown>>();
/** Resolves when no entry is being sent in a request of its own any more. */
export const whenAnswered = () => Promise.allSettled(requests);

/** Makes sure that these entries aren't sent with the rest of the outbox before `send` has ended. */
export async function sendOnTheirOwn<Answer>(
  entries: OutboxEntry[],
  send: () => Promise<Answer>,
): Promise<Answer> {
  for (const { seq } of entries) underWay.add(seq);
  const request = send();
  requests.add(request);
  try {
    return await request;
  } finally {
    requests.delete(request);
    for (const { seq } of entries) underWay.delete(seq);
  }
}

/** Notes that the server may have these entries from now on, even if no answer comes. */
export const markTried = (db: OfflineDb, entries: OutboxEntry[]) =>
  db.write(['outbox'], async (transaction) => {
    const store = transaction.objectStore('outbox');
    for (const { seq } of entries) {
      const entry = (await store.get(seq)) as OutboxEntry | undefined;
      if (entry && !entry.tried) await store.put({ ...entry, tried: true });
    }
  });

/** How often the server has accepted a change, by kind of record. */
const taken = new Map<string, number>();
let takenElsewhere = 0;
/**
 * Returns a count that goes up with every accepted change. If it has gone up during a read, the
 * answer may be out of date.
 */
export const timesTaken = (kind: string) => (taken.get(kind) ?? 0) + takenElsewhere;

let channel: BroadcastChannel | undefined;
const tell = (news: object = {}) => channel?.postMessage({ type: 'outbox', ...news });
export const tellSynced = () => tell({ synced: true });

/** Listens to other tabs of this browser, because they share the outbox. */
export function followTabs(onSynced: () => void): void {
  if (!globalThis.BroadcastChannel) return;
  channel = new BroadcastChannel('zelvora-offline');
  channel.onmessage = async ({ data }) => {
    if (data?.type !== 'outbox') return;
    takenElsewhere += 1;
    await readOutbox(await openOfflineDb());
    if (data.synced) onSynced();
  };
}

/**
 * Removes accepted entries from the outbox and updates the copies in one transaction. Returns false
 * if it fails.
 */
export async function settle(
  db: OfflineDb,
  entries: OutboxEntry[],
  kinds: Iterable<string>,
  inform: (transaction: Transaction) => Promise<unknown> = async () => {},
): Promise<boolean> {
  async function forget(transaction: Transaction) {
    for (const { seq } of entries) await transaction.objectStore('outbox').delete(seq);
    return true;
  }
  // This comes first, so that no older answer is stored from now on.
  for (const kind of kinds) taken.set(kind, (taken.get(kind) ?? 0) + 1);
  const all = async (transaction: Transaction) => (await inform(transaction), forget(transaction));
  // If there is no room for the copies, the entries are removed all the same, because otherwise
  // they would be sent again.
  const isDone = (await db.write(ALL_STORES, all)) || (await db.write(['outbox'], forget));
  if (waits) await readOutbox(db);
  tell();
  return !!isDone;
}

/** More ids than a page needs while it is open. */
const REMEMBERED = 1000;

export const learnIds = async (transaction: Transaction, learnt: IdMap) => {
  const known = (await transaction.objectStore('meta').get('idMap')) as IdMap | undefined;
  const all = Object.entries({ ...known, ...learnt });
  await transaction.objectStore('meta').put(Object.fromEntries(all.slice(-REMEMBERED)), 'idMap');
};
