/*
 * Brings the diary into line with what the server reports, in two ways: whole days are replaced or
 * deleted, and single entries are taken out of the lists of a day. Both ways run in one
 * transaction and write nothing once `current()` is false. They meet in `diary_tombstones`:
 * deletions from the server are stored there as synced, while only pending ones hold back a whole
 * day.
 */
import type { LocalId } from '@/domain/ids';
import {
  dayListNames,
  listOfTombstone,
  makeLists,
  type DateKey,
  type DayListName,
  type ListEntry,
} from '@/domain/records';
import { DAY_COLUMNS, dayColumns, fromJson, type WireDay } from '@/domain/wire';
import { serverNowIso } from '@/platform/server-clock';
import { always, transaction, type Current } from './connection';
import type { Applied } from './pulled';
import { listed, writer } from './rows';

const takeDays = writer('diary', 'date, user_id', [
  ...DAY_COLUMNS,
  'user_id',
  'server_id',
  'notes_dirty',
  'updated_at',
  'deleted_at',
  'sync_status',
]);

/**
 * Stores days from the server. A day with changes that the server doesn't have yet stays as it is,
 * whatever the times say: the server merges it with the next push and then sends it again. Days
 * that were deleted on the server are always deleted here.
 */
export const dbUpsertDiaryFromServer = (
  days: WireDay[],
  current: Current = always,
): Promise<Applied<WireDay>> =>
  transaction(async (sql) => {
    const applied: Applied<WireDay> = { unsent: [], unfit: [] };
    // The empty result looks the same as one where every day was stored, so it doesn't tell the
    // caller that nothing was written.
    if (!current()) return applied;
    const dates = listed(days.map(({ date }) => date));
    // An unsent change can sit in three places. Deleting an entry or marking a day complete may
    // leave the row of the day itself synced, so looking at `diary` alone would overwrite such a
    // day.
    const unsent = await sql.query<{ date: DateKey }>(
      `SELECT date FROM diary WHERE user_id = 1 AND sync_status = 'pending'
         AND date IN (SELECT value FROM json_each(?1))
       UNION SELECT date FROM diary_completion_ops WHERE date IN (SELECT value FROM json_each(?1))
       UNION SELECT date FROM diary_tombstones WHERE user_id = 1 AND sync_status = 'pending'
         AND date IN (SELECT value FROM json_each(?1))`,
      [dates],
    );
    const pending = new Set(unsent.map(({ date }) => date));
    const gone = days.filter((day) => day.deleted_at);
    const taken: WireDay[] = [];
    // A missing date is tested first, since such a day has no key. If only Monday is pending, then
    // Monday goes to `unsent`, Tuesday to `taken` and a day without a date to `unfit`.
    for (const day of days.filter((one) => !one.deleted_at))
      (!day.date ? applied.unfit : pending.has(day.date) ? applied.unsent : taken).push(day);
    // The deletion comes first, so a day that was deleted and made anew in the same batch ends up
    // stored. It also goes by date, because a row made here may have no server id yet.
    await sql.runAll([
      {
        statement: `DELETE FROM diary WHERE server_id IN (SELECT value FROM json_each(?))
          OR (user_id = 1 AND date IN (SELECT value FROM json_each(?)))`,
        values: [listed(gone.map(({ id }) => id)), listed(gone.map(({ date }) => date))],
      },
      takeDays(
        taken.map((day) => ({
          ...dayColumns(day),
          user_id: 1,
          server_id: day.id ?? null,
          notes_dirty: 0,
          updated_at: day.updated_at ?? null,
          deleted_at: null,
          sync_status: 'synced',
        })),
      ),
    ]);
    return applied;
  });

/** A deleted entry of a day, as the server reports it. */
export interface Tombstone {
  date: DateKey;
  kind: string;
  uuid: string;
  deleted_at?: string | null;
}

const bury = writer('diary_tombstones', 'user_id, date, kind, uuid', [
  'user_id',
  'date',
  'kind',
  'uuid',
  'deleted_at',
  'sync_status',
]);

/** Removes entries that were deleted on the server. This doesn't count as a change to be sent. */
export const dbApplyServerTombstones = (tombstones: Tombstone[], current: Current = always) =>
  transaction(async (sql) => {
    const told = tombstones.filter((one) => one?.date && one.kind && one.uuid);
    if (!current() || !told.length) return;
    const now = serverNowIso();
    // An unknown kind gives a key that matches no list. Its tombstone is stored all the same, but
    // no entry is removed.
    const gone = new Set(
      told.map(({ date, kind, uuid }) => [date, listOfTombstone(kind), uuid].join(' ')),
    );
    const days = await sql.query<{ id: LocalId; date: DateKey } & Record<DayListName, string>>(
      `SELECT id, date, ${dayListNames.join(', ')} FROM diary
       WHERE user_id = 1 AND date IN (SELECT value FROM json_each(?))`,
      [listed(new Set(told.map(({ date }) => date)))],
    );
    const changed = days.flatMap(({ id, date, ...lists }) => {
      const there = makeLists((list) => fromJson<ListEntry[]>(lists[list], []));
      const left = makeLists((list) =>
        there[list].filter(({ uuid }) => !gone.has([date, list, uuid].join(' '))),
      );
      // Filtering can only shorten a list, so comparing lengths is enough: three entries before
      // and two after mean a change.
      const isSame = dayListNames.every((list) => left[list].length === there[list].length);
      return isSame ? [] : { id, ...left };
    });
    // The update leaves `sync_status` and `updated_at` alone, so a pending day stays pending and a
    // synced one isn't sent again.
    await sql.runAll([
      bury(
        told.map(({ date, kind, uuid, deleted_at }) => ({
          user_id: 1,
          date,
          kind,
          uuid,
          deleted_at: deleted_at || now,
          sync_status: 'synced',
        })),
      ),
      {
        statement: `UPDATE diary SET
          ${dayListNames.map((list) => `${list} = changed.value ->> '${list}'`).join(', ')}
          FROM json_each(?) AS changed WHERE diary.id = changed.value ->> 'id'`,
        values: [JSON.stringify(changed)],
      },
    ]);
  });
