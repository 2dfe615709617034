import { ServerError } from '@/app/server/request';
import type { RowId } from '@/domain/ids';
import type { DateKey } from '@/domain/records';
import { tempIdsIn } from '@/domain/temp-ids';
import { translate } from '@/i18n';
import {
  ALL_STORES,
  COPY_STORES,
  isBeingMade,
  openOfflineDb,
  type OfflineDb,
  type Transaction,
} from './database';
import { nameOf, type NewEntry, type OutboxEntry } from './entries';
import { flushSoon, flushWaiting, retryLater } from './flush';
import {
  entriesIn,
  isDraft,
  isUnderWay,
  keepEntries,
  sendOnTheirOwn,
  readOutbox,
  settle,
  timesTaken,
} from './outbox';
import { isRefusal, needsConnection } from './server';
import { isOnline } from './state';

/** A request that a screen has made. */
export interface Call {
  path: string;
  /** The ":id" in "/api/foods/:id". */
  id: RowId;
  /** The ":date" in "/api/diary/:date". */
  date: DateKey;
  query: URLSearchParams;
  body: Record<string, unknown>;
  /** When the person asked for it. The server gets this time with the request. */
  made: string;
  /** Whether only the server itself may answer. */
  isWhole?: boolean;
  /** Sends the request to the server, with another body if one is given. */
  send<Answer>(body?: unknown): Promise<Answer>;
}

interface Reading<Answer> {
  /** The kind of record that it reads. */
  kind: string;
  /** Stores the server's answer. */
  keep(transaction: Transaction, answer: Answer): Promise<unknown>;
  /** Returns the stored answer, or undefined if there is none. */
  recall(transaction: Transaction): Promise<Answer | undefined>;
  /** Adds the waiting changes to an answer. Returns undefined if nothing is known. */
  show(answer: Answer | undefined, waiting: OutboxEntry[]): Answer | undefined;
}

/** Returns the server's answer or, if it is away, the stored one. Waiting changes are always added. */
export async function readOrRecall<Answer>(call: Call, reading: Reading<Answer>): Promise<Answer> {
  const { kind, keep, recall, show } = reading;
  const opening = openOfflineDb();
  const before = timesTaken(kind);
  let answer: Answer;
  try {
    answer = await call.send<Answer>();
  } catch (error) {
    if (!(error as ServerError).offline || call.isWhole) throw error;
    const db = await opening;
    const known = await db.read(ALL_STORES, async (transaction) =>
      show(await recall(transaction), await entriesIn(transaction)),
    );
    if (known === undefined) throw error;
    return known;
  }
  const waiting = isBeingMade() ? [] : await readOutbox(await opening);
  // The server has accepted a change meanwhile, and the answer may or may not contain it. So it is
  // read again.
  if (timesTaken(kind) !== before) return readOrRecall(call, reading);
  void opening.then((db) => db.write(COPY_STORES, (transaction) => keep(transaction, answer)));
  const shown = show(answer, waiting);
  if (shown === undefined) throw new ServerError(translate('server.nothing_here'), { status: 404 });
  return shown;
}

interface Writing<Answer> {
  kind: string;
  /** The entry for the outbox. */
  entry: NewEntry;
  /** Sends the change in a request of its own, if nothing else has to be sent before it. */
  send(): Promise<Answer>;
  /** Updates the copies with the server's answer. */
  keep?(transaction: Transaction, answer: Answer): Promise<unknown>;
  /** Returns what the screen shows until the server has answered. */
  preview(transaction: Transaction, waiting: OutboxEntry[]): Promise<Answer>;
  isAhead?(entry: OutboxEntry): boolean;
  mayGo?: boolean;
  /** Returns the entry to store, if it replaces others that wait. */
  join?(transaction: Transaction, waiting: OutboxEntry[]): Promise<NewEntry>;
}

const linksOf = (entry: NewEntry) =>
  entry.type === 'catalog' && entry.action === 'create' ? entry.data : entry;

/**
 * Stores a change in the outbox, then sends it. So neither a closed page nor a lost answer loses
 * it. If the server refuses the change, it is dropped and this rejects.
 */
export async function storeAndSend<Answer>(writing: Writing<Answer>): Promise<Answer> {
  const { kind, entry, send, keep, preview, isAhead = () => true, mayGo = true } = writing;
  const { join = async () => entry } = writing;
  const db = await openOfflineDb();
  // If two requests about one record ran at the same time, the slower one would win.
  const goesFirst = (one: OutboxEntry) => nameOf(one) === nameOf(entry) || !isUnderWay(one);
  let isDirect = mayGo && isOnline() && !tempIdsIn(linksOf(entry)).size;
  const stored = await keepEntries(db, async (transaction, waiting) => {
    isDirect &&= !waiting.some((one) => !isDraft(one) && goesFirst(one) && isAhead(one));
    return [{ ...(await join(transaction, waiting)), tried: isDirect }];
  });
  const answered = isDirect && (await sendEntries(db, stored, kind, send, keep));
  if (answered) return answered.answer;
  if (!isDirect) {
    if (!stored.length) throw needsConnection();
    flushSoon();
  }
  return (await db.read(ALL_STORES, async (transaction) =>
    preview(transaction, await entriesIn(transaction)),
  ))!;
}

/**
 * Sends entries of the outbox in a request of their own. Without an answer, or if the server fails,
 * they stay in the outbox and are sent with everything else. If the server refuses them, they are
 * dropped.
 */
export async function sendEntries<Answer>(
  db: OfflineDb,
  entries: OutboxEntry[],
  kind: string,
  send: () => Promise<Answer>,
  keep?: Writing<Answer>['keep'],
): Promise<{ answer: Answer } | undefined> {
  try {
    db.checkPerson();
    const answer = await sendOnTheirOwn(entries, async () => {
      const answer = await send();
      await settle(db, entries, [kind], async (transaction) => keep?.(transaction, answer));
      return answer;
    });
    flushWaiting();
    return { answer };
  } catch (error) {
    if (!(error instanceof ServerError)) throw error;
    if (isRefusal(error)) await settle(db, entries, []).then(flushWaiting);
    if (!entries.length || isRefusal(error)) throw error;
    retryLater();
    return undefined;
  }
}
