import { get } from 'svelte/store';
import { accountGeneration } from '@/app/session';
import type { RowId, TempId } from '@/domain/ids';
import { remapTempIds, type IdMap } from '@/domain/temp-ids';
import { now } from '@/platform/clock';
import { makeRoom } from './copies';
import { ALL, openOfflineDb, type OfflineDb, type Turn } from './database';
import { nameOf, type NewEntry, type OutboxEntry } from './entries';
import { changeState, offlineState } from './state';

let ids: IdMap = {};

/** The server's id of a row that was made here without it, as soon as there is one; else the id itself. */
export const mapTempId = <Id extends RowId>(id: Id) => ids[id] ?? id;

let made = 0;
export const newTempId = () => -(now().getTime() * 1000 + (++made % 1000)) as TempId;

/** Those that this page is telling the server of in requests of their own. */
const underWay = new Set<number>();
/** This page, for as long as it is one person's. */
export const thisPage = () => `${performance.timeOrigin} ${accountGeneration()}`;
/** A change that this page has written down and still works on. After its end it waits like any other. */
export const isDraft = ({ page }: OutboxEntry) => page === thisPage();
export const isUnderWay = (entry: OutboxEntry) => underWay.has(entry.seq) || isDraft(entry);

const count = (entries: OutboxEntry[]) =>
  entries.reduce((sum, entry) => sum + ((entry.type === 'diary' && entry.changes) || 1), 0);

/** In the order of the queue, with the ids that the server knows. */
export async function entriesIn(turn: Turn): Promise<OutboxEntry[]> {
  const entries = (await turn.objectStore('outbox').getAll()) as OutboxEntry[];
  ids = ((await turn.objectStore('meta').get('idMap')) as IdMap | undefined) ?? {};
  changeState({ pending: count(entries.filter((entry) => !isUnderWay(entry))) });
  return remapTempIds(entries, mapTempId);
}
export const readOutbox = async (db: OfflineDb) =>
  (await db.read(['outbox', 'meta'], entriesIn)) ?? [];

/** The time zone is set by the app, so nobody would miss it. */
const isByPerson = (entry: OutboxEntry) => entry.type !== 'setting' || entry.key !== 'timezone';
/** All that somebody has done and that still waits, also what is under way at this moment. */
export const pendingCount = async () =>
  count((await readOutbox(await openOfflineDb())).filter(isByPerson));

/**
 * Puts entries into the outbox, so that no reload and no end of the browser loses them. `make` gets the
 * entries that wait already, and may replace them. Returns an empty list if there is no room.
 */
export async function keepEntries(
  db: OfflineDb,
  make: (turn: Turn, waiting: OutboxEntry[]) => Promise<NewEntry[]>,
): Promise<OutboxEntry[]> {
  const add = () =>
    db.write(['outbox', 'meta'], async (turn) => {
      const kept: OutboxEntry[] = [];
      for (const entry of await make(turn, await entriesIn(turn)))
        kept.push({ ...entry, seq: await turn.objectStore('outbox').add(entry) });
      return kept;
    });
  const kept = (await add()) ?? (await makeRoom(db), await add()) ?? [];
  if (kept.some((entry) => !entry.tried && !isDraft(entry))) tell();
  return kept;
}

/** Until `send` has ended, no flush sends these entries. */
export async function onTheirOwn<Answer>(
  entries: OutboxEntry[],
  send: () => Promise<Answer>,
): Promise<Answer> {
  for (const { seq } of entries) underWay.add(seq);
  try {
    return await send();
  } finally {
    for (const { seq } of entries) underWay.delete(seq);
  }
}

/**
 * The server dates what it is told by when it hears it. What has been changed again while a request was
 * under way is newer than that, so it counts as changed now, whether the request was answered or not.
 */
async function renew(turn: Turn, sent: OutboxEntry[]): Promise<void> {
  const names = new Set(sent.map(nameOf));
  const known = new Set(sent.map(({ seq }) => seq));
  const outbox = turn.objectStore('outbox');
  let at = now().getTime();
  for (const entry of (await outbox.getAll()) as OutboxEntry[]) {
    if (known.has(entry.seq) || !names.has(nameOf(entry))) continue;
    // One after the other, as they were made.
    at += 1;
    await outbox.put({ ...entry, at, ...('note_at' in entry && entry.note_at && { note_at: at }) });
  }
}
/** For those of which no answer came. */
export const noAnswer = (db: OfflineDb, sent: OutboxEntry[]) =>
  db.write(['outbox'], (turn) => renew(turn, sent));

/** From now on the server may have them, whether it answers or not. */
export const markTried = (db: OfflineDb, entries: OutboxEntry[]) =>
  db.write(['outbox'], async (turn) => {
    const store = turn.objectStore('outbox');
    for (const { seq } of entries) {
      const kept = (await store.get(seq)) as OutboxEntry | undefined;
      if (kept && !kept.tried) await store.put({ ...kept, tried: true });
    }
  });

/** By kind of thing, how often the server took a write of it. */
const taken = new Map<string, number>();
let takenElsewhere = 0;
/** An answer that was asked for at another count may be older than what is here. */
export const timesTaken = (kind: string) => (taken.get(kind) ?? 0) + takenElsewhere;

let channel: BroadcastChannel | undefined;
const tell = (news: object = {}) => channel?.postMessage({ type: 'outbox', ...news });
export const tellSynced = () => tell({ synced: true });

/** Hears from the other tabs of this browser: they share the outbox. */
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

/** The server has them: they leave the outbox, and in the same moment the copies know it. False if they can't. */
export async function settle(
  db: OfflineDb,
  entries: OutboxEntry[],
  kinds: Iterable<string>,
  inform: (turn: Turn) => Promise<unknown> = async () => {},
): Promise<boolean> {
  async function forget(turn: Turn) {
    for (const { seq } of entries) await turn.objectStore('outbox').delete(seq);
    await renew(turn, entries);
    return true;
  }
  // First, so that no answer from before is kept after this.
  for (const kind of kinds) taken.set(kind, (taken.get(kind) ?? 0) + 1);
  const all = async (turn: Turn) => (await inform(turn), forget(turn));
  // Copies that find no room are no reason to send anything twice.
  const isDone = (await db.write(ALL, all)) || (await db.write(['outbox'], forget));
  if (get(offlineState).pending) await readOutbox(db);
  tell();
  return !!isDone;
}

/** No page stays open for more of them. */
const REMEMBERED = 1000;

export const learnIds = async (turn: Turn, learnt: IdMap) => {
  const known = (await turn.objectStore('meta').get('idMap')) as IdMap | undefined;
  const all = Object.entries({ ...known, ...learnt });
  await turn.objectStore('meta').put(Object.fromEntries(all.slice(-REMEMBERED)), 'idMap');
};
