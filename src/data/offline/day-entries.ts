import { mergeDay, type DayVersion } from '@/domain/merge-day';
import {
  dayListNames,
  makeLists,
  type DateKey,
  type DiaryDay,
  type DiaryWritePayload,
  type Draft,
  type ListEntry,
} from '@/domain/records';
import { changedStats, noteOrNull } from '@/domain/wire';
import { nowIso } from '@/platform/clock';
import { serverNowIso } from '@/platform/server-clock';
import { openOfflineDb, type Transaction } from './database';
import { madeAt, type DayEntry, type NewEntry, type OutboxEntry } from './entries';
import { flushWaiting } from './flush';
import { isUnderWay, keepEntries, readOutbox, thisPage } from './outbox';
import { needsConnection } from './server';

type NewDayEntry = Extract<NewEntry, { type: 'diary' }>;

/** Returns the entries of a changed day that are new or were edited. */
function changedEntries(before: Partial<DiaryDay>, after: DiaryWritePayload) {
  const entriesOf = (day: Partial<DiaryDay>) =>
    dayListNames.flatMap((list): ListEntry[] => day[list] ?? []);
  const known = new Map(entriesOf(before).map(({ uuid, updatedAt }) => [uuid, updatedAt]));
  const isChanged = ({ uuid, updatedAt }: ListEntry) =>
    !known.has(uuid) || known.get(uuid) !== updatedAt;
  return makeLists((list) => (after[list] as ListEntry[]).filter(isChanged));
}

/**
 * Returns only what a changed day has anew, so that an old value never replaces a new one. What has no time
 * was changed at `made`.
 */
function changeIn({ made_from: before = {}, ...day }: DiaryWritePayload, made: string): DayVersion {
  const lists = changedEntries(before, day);
  const uuids = dayListNames.flatMap((list) => lists[list].map(({ uuid }) => uuid));
  const body_stats = changedStats(before.body_stats, day.body_stats);
  const isNoted = noteOrNull(day.notes) !== noteOrNull(before.notes);
  const timeOf = (name: string) => day.body_stats_at?.[name] ?? made;
  return {
    ...lists,
    edited_at: Object.fromEntries(
      Object.entries(day.edited_at ?? {}).filter(([uuid]) => uuids.includes(uuid)),
    ),
    body_stats,
    body_stats_at: Object.fromEntries(Object.keys(body_stats).map((name) => [name, timeOf(name)])),
    notes: isNoted ? day.notes : undefined,
    notes_updated_at: isNoted ? (day.notes_updated_at ?? made) : undefined,
    deleted_uuids: day.deleted_uuids,
  };
}

/** Makes an outbox entry from a changed day. */
export function dayEntry(date: DateKey, day: DiaryWritePayload, made: string): NewDayEntry {
  const { made_from: before } = day;
  const change = changeIn(day, made);
  // The new note would replace one that nobody has seen on this device.
  if (change.notes !== undefined && before?._unread) throw needsConnection();
  return { type: 'diary', date, ...madeAt(made), server_id: before?.id, day: change };
}

/**
 * Returns what is sent if a change goes in a request of its own. By `client_now` the server converts times
 * of this device's clock.
 */
export const requestOf = ({ day }: NewDayEntry) => ({ ...day, client_now: nowIso() });

/**
 * Puts a change into the outbox before its day is read from the server, so that it isn't lost if
 * the page is closed. It is made from the day as it is shown, and `saveDiaryDate` replaces it with
 * the final one. Returns nothing if there was no room.
 */
export async function writeDown(
  date: DateKey,
  change: DiaryWritePayload,
): Promise<Draft | undefined> {
  const db = await openOfflineDb();
  const entry = { ...dayEntry(date, change, serverNowIso()), page: thisPage() };
  return (await keepEntries(db, async () => [entry]))[0];
}

/** Removes a draft whose person knows that the change has failed. */
export async function crossOut({ seq }: Draft): Promise<void> {
  const db = await openOfflineDb();
  await db.write(['outbox'], (transaction) => transaction.objectStore('outbox').delete(seq));
  flushWaiting();
}

/** Sends a draft as it is. */
export async function sendDraft({ seq }: Draft): Promise<void> {
  const db = await openOfflineDb();
  await db.write(['outbox'], async (transaction) => {
    const outbox = transaction.objectStore('outbox');
    const draft = await outbox.get(seq);
    if (draft) await outbox.put({ ...draft, page: undefined });
  });
  await readOutbox(db);
  flushWaiting();
}

/**
 * Removes the draft of a change, and joins the change with the last one of the same day that waits.
 * Otherwise the outbox would hold hundreds of changes of a day.
 */
export async function joinDay(
  transaction: Transaction,
  change: NewDayEntry,
  waiting: OutboxEntry[],
  draft?: Draft,
): Promise<NewDayEntry> {
  const outbox = transaction.objectStore('outbox');
  if (draft) await outbox.delete(draft.seq);
  const last = waiting.findLast(
    (one): one is DayEntry => one.type === 'diary' && one.date === change.date && !isUnderWay(one),
  );
  // Another page is still working on a draft of its own.
  if (!last || last.page) return change;
  await outbox.delete(last.seq);
  return { ...change, day: mergeDay(last.day, change.day), changes: (last.changes ?? 1) + 1 };
}
