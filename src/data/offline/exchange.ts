import { ServerError } from '@/app/server/request';
import type { RowId } from '@/domain/ids';
import type { DateKey } from '@/domain/records';
import { tempIdsIn } from '@/domain/temp-ids';
import { translate } from '@/i18n';
import { ALL, COPIES, openOfflineDb, type OfflineDb, type Turn } from './database';
import { nameOf, type NewEntry, type OutboxEntry } from './entries';
import { flushSoon, flushWaiting, retryLater } from './flush';
import {
  entriesIn,
  isDraft,
  isUnderWay,
  keepEntries,
  noAnswer,
  onTheirOwn,
  readOutbox,
  settle,
  timesTaken,
} from './outbox';
import { pictureIn } from './pictures';
import { needsConnection } from './server';
import { isOnline } from './state';

/** A request that a screen made. */
export interface Call {
  path: string;
  /** Of "/api/foods/:id". */
  id: RowId;
  /** Of "/api/diary/:date". */
  date: DateKey;
  query: URLSearchParams;
  body: Record<string, unknown>;
  /** Only the server's own answer will do. */
  isWhole?: boolean;
  /** Asks the server itself, with another body if need be. */
  send<Answer>(body?: unknown): Promise<Answer>;
}

interface Reading<Answer> {
  /** Whose changes it shows. */
  kind: string;
  /** Remembers the server's answer. */
  keep(turn: Turn, answer: Answer): Promise<unknown>;
  /** What is remembered; undefined when nothing is. */
  recall(turn: Turn): Promise<Answer | undefined>;
  /** The same with what waits laid over; undefined when nothing is known. */
  show(answer: Answer | undefined, waiting: OutboxEntry[]): Answer | undefined;
}

/** The server's answer, or without it what is known here, and always with the changes that wait. */
export async function read<Answer>(call: Call, reading: Reading<Answer>): Promise<Answer> {
  const { kind, keep, recall, show } = reading;
  const opening = openOfflineDb();
  const before = timesTaken(kind);
  let answer: Answer;
  try {
    answer = await call.send<Answer>();
  } catch (error) {
    if (!(error as ServerError).offline || call.isWhole) throw error;
    const db = await opening;
    const known = await db.read(ALL, async (turn) =>
      show(await recall(turn), await entriesIn(turn)),
    );
    if (known === undefined) throw error;
    return known;
  }
  const db = await opening;
  const waiting = await readOutbox(db);
  // Meanwhile the server took a change: whether the answer knows of it nobody can tell.
  if (timesTaken(kind) !== before) return read(call, reading);
  void db.write(COPIES, (turn) => keep(turn, answer));
  const shown = show(answer, waiting);
  if (shown === undefined) throw new ServerError(translate('server.nothing_here'), { status: 404 });
  return shown;
}

interface Writing<Answer> {
  kind: string;
  /** How the outbox has it, should the server not be there. */
  entry: NewEntry;
  /** The request of its own, for as long as nothing waits before it. */
  send(): Promise<Answer>;
  /** Tells the copies what the server has made of it. */
  keep?(turn: Turn, answer: Answer): Promise<unknown>;
  /** What the screen sees until then. */
  preview(turn: Turn, waiting: OutboxEntry[]): Promise<Answer>;
  isAhead?(entry: OutboxEntry): boolean;
  mayGo?: boolean;
  /** The entry as it is kept, should it take the place of others that wait. */
  join?(turn: Turn, waiting: OutboxEntry[]): Promise<NewEntry>;
}

const linksOf = (entry: NewEntry) =>
  entry.type === 'catalog' && entry.action === 'create' ? entry.data : entry;

/**
 * Writes down what the person did, then tells the server. So a page that is closed, or an answer that
 * is lost, loses nothing; what the server refuses is forgotten, and the caller learns why.
 */
export async function write<Answer>(writing: Writing<Answer>): Promise<Answer> {
  const { kind, entry, send, keep, preview, isAhead = () => true, mayGo = true } = writing;
  const { join = async () => entry } = writing;
  const db = await openOfflineDb();
  // Of two requests about one record the slower one would win. Other records don't wait for its photo.
  const goesFirst = (one: OutboxEntry) =>
    nameOf(one) === nameOf(entry) || !(isUnderWay(one) || pictureIn(one));
  let isDirect = mayGo && isOnline() && !tempIdsIn(linksOf(entry)).size && !pictureIn(entry);
  const kept = await keepEntries(db, async (turn, waiting) => {
    isDirect &&= !waiting.some((one) => !isDraft(one) && goesFirst(one) && isAhead(one));
    return [{ ...(await join(turn, waiting)), tried: isDirect }];
  });
  const answered = isDirect && (await sendKept(db, kept, kind, send, keep));
  if (answered) return answered.answer;
  if (!isDirect) {
    if (!kept.length) throw needsConnection();
    flushSoon();
  }
  return (await db.read(ALL, async (turn) => preview(turn, await entriesIn(turn))))!;
}

/**
 * Sends entries of the outbox by a request of their own. Without an answer they stay in the outbox and are
 * sent with everything else; if the server refuses them, they are dropped.
 */
export async function sendKept<Answer>(
  db: OfflineDb,
  kept: OutboxEntry[],
  kind: string,
  send: () => Promise<Answer>,
  keep?: Writing<Answer>['keep'],
): Promise<{ answer: Answer } | undefined> {
  try {
    db.checkPerson();
    const answer = await onTheirOwn(kept, async () => {
      const answer = await send();
      await settle(db, kept, [kind], async (turn) => keep?.(turn, answer));
      return answer;
    });
    flushWaiting();
    return { answer };
  } catch (error) {
    if (!(error instanceof ServerError)) throw error;
    if (!error.offline) await settle(db, kept, []).then(flushWaiting);
    if (!kept.length || !error.offline) throw error;
    await noAnswer(db, kept);
    retryLater();
    return undefined;
  }
}
