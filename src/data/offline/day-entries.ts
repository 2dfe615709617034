import { mergeDay, type ChangedFields } from '@/domain/merge-day';
import {
  dayListNames,
  eachList,
  makeLists,
  type DateKey,
  type DayFields,
  type DayListName,
  type DiaryWritePayload,
  type Draft,
  type ListEntry,
} from '@/domain/records';
import { changedStats, fromJson, noteOrNull } from '@/domain/wire';
import { now } from '@/platform/clock';
import { knownBehind } from './clock';
import { openOfflineDb, type Transaction } from './database';
import { isoTime, nameOf, type DayEntry, type NewEntry, type OutboxEntry } from './entries';
import { flushWaiting } from './flush';
import { changeOf } from './merge';
import { isUnderWay, keepEntries, readOutbox, thisPage } from './outbox';
import { needsConnection } from './server';

type NewDayEntry = Extract<NewEntry, { type: 'diary' }>;

type Lists = Partial<Record<DayListName, unknown>>;
const entriesOf = (day: Lists) =>
  dayListNames.flatMap((name) => fromJson<ListEntry[]>(day[name], []));

/** The server's times end like this, and so does a time right after one of them. */
const OF_SERVER = '+00:00';

/**
 * Returns the corrected entries whose time says only that they are later than the version before.
 * They have such a time if this browser's clock was behind.
 */
function vaguelyDated(change: Lists, before: Lists): string[] {
  const known = new Map(entriesOf(before).map(({ uuid, updatedAt }) => [uuid, updatedAt]));
  return entriesOf(change).flatMap(({ uuid, updatedAt }) =>
    known.has(uuid) && known.get(uuid) !== updatedAt && updatedAt?.endsWith(OF_SERVER) ? uuid : [],
  );
}

/**
 * Gives corrected entries the time at which the outbox noted them, by the server's clock. Otherwise they
 * would lose against older corrections of other devices.
 */
export function dateCorrections<Day extends Lists>(
  day: Day,
  corrected?: Record<string, number>,
  behind = 0,
): Day {
  if (!corrected) return day;
  const dated = (entry: ListEntry): ListEntry => {
    const at = corrected[entry.uuid];
    const time = at ? isoTime(at + behind).replace('Z', OF_SERVER) : '';
    return time > (entry.updatedAt ?? '') ? { ...entry, updatedAt: time } : entry;
  };
  return { ...day, ...eachList((name) => fromJson<ListEntry[]>(day[name], []).map(dated)) };
}

/**
 * Returns what is sent if a change goes in a request of its own. It says when the change was made:
 * the request may arrive after a later one, of another tab or of the page that was opened next.
 * Without it the server dates the change by the moment at which it arrives.
 */
export function requestOf({ day, corrected, at, note_at, seen }: NewDayEntry) {
  const client_behind = knownBehind();
  const change = dateCorrections(day, corrected, client_behind);
  if (client_behind === undefined) return change;
  const noted = note_at ? { notes_updated_at: isoTime(note_at) } : {};
  // Older servers know only `client_now`, and date the change by its arrival, as before.
  const client_now = now().toISOString();
  return { ...change, ...noted, updated_at: isoTime(at), seen, client_now, client_behind };
}

/**
 * Makes an outbox entry from a changed day. It contains only the measurements and notes that the
 * person changed, so that an old value never overwrites a new one.
 */
export function dayEntry(
  date: DateKey,
  { notes, made_from: before = {}, draft, ...rest }: DiaryWritePayload,
): NewDayEntry {
  const at = draft?.at ?? now().getTime();
  const isNoted = noteOrNull(notes) !== noteOrNull(before.notes);
  // The new note would replace one that nobody has seen on this device.
  if (isNoted && before._unread) throw needsConnection();
  const changed = {
    body_stats: changedStats(before.body_stats, rest.body_stats),
    notes: isNoted ? notes : undefined,
  } satisfies ChangedFields;
  const corrected = vaguelyDated(rest, before).map((uuid) => [uuid, at]);
  return {
    type: 'diary',
    date,
    at,
    ...(corrected.length && { corrected: Object.fromEntries(corrected) }),
    note_at: isNoted ? at : null,
    server_id: before.id,
    day: { ...rest, ...changed },
  };
}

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
  const entry = { ...dayEntry(date, change), page: thisPage() };
  return (
    await keepEntries(db, async (_, waiting) => {
      // A change that waits may just have got a later time.
      const about = waiting.filter((one) => nameOf(one) === nameOf(entry));
      const at = Math.max(entry.at, ...about.map((one) => one.at + 1));
      return [{ ...entry, at, note_at: entry.note_at && at }];
    })
  )[0];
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
 * Another change of the day may have been accepted since the draft was stored. Then the draft has
 * got a later time.
 */
const placeAndTime = ({ note_at }: NewDayEntry, { seq, seen, at }: Draft) => ({
  seq,
  seen,
  at,
  note_at: note_at && at,
});

/** Whether a change contains nothing whose time matters. */
function isUndated({ note_at, day }: DayEntry): boolean {
  const isIn: Record<keyof DayFields, boolean> = {
    body_stats: !!Object.keys(day.body_stats ?? {}).length,
    notes: note_at !== null,
  };
  return !Object.values(isIn).includes(true);
}

/**
 * Puts a change in the place of its draft, with its time, and joins it with the last one of the same
 * day that waits. Otherwise the outbox would hold hundreds of copies of a day with hundreds of
 * changes.
 */
export async function joinDay(
  transaction: Transaction,
  change: NewDayEntry,
  waiting: OutboxEntry[],
  draft?: Draft,
): Promise<NewDayEntry> {
  const outbox = transaction.objectStore('outbox');
  const entry = {
    ...change,
    ...(draft && placeAndTime(change, ((await outbox.get(draft.seq)) as DayEntry) ?? draft)),
  };
  const last = waiting.findLast(
    (one): one is DayEntry => one.type === 'diary' && one.date === entry.date && !isUnderWay(one),
  );
  if (!last || last.tried || !isUndated(last)) return entry;
  const before = (await outbox.get(last.seq)) as DayEntry | undefined;
  if (!before) return entry;
  await outbox.delete(last.seq);
  const merged = mergeDay(changeOf(before), changeOf(entry as DayEntry));
  const { deleted_uuids } = merged;
  const changes = (before.changes ?? 1) + 1;
  const day = { ...entry.day, ...makeLists((list) => merged[list]), deleted_uuids };
  const corrected = { ...before.corrected, ...entry.corrected };
  return { ...entry, changes, day, corrected };
}
