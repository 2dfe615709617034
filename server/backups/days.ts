/*
 * Writes the diary of a backup into the live one as if it were a new change, so that devices
 * accept it at their next sync. The backup must already be attached to the connection as `old`.
 * For each day that either side knows, the lists are merged with their tombstones, the other cells
 * are taken from the backup with fresh times, and the row is replaced.
 */
import { randomUUID } from 'node:crypto';
import { dayLists, eachList, type DayListName, type ListEntry } from '@/domain/records';
import type { Sql } from '../database';
import type { DayCells } from '../days';
import { stamp } from '../times';

interface Day extends DayCells {
  id: number;
  owner: number;
  date: string;
  deleted_at: number | null;
}

/** A day without any entries. */
const blank: DayCells = {
  ...eachList(() => '[]'),
  edited_at: '{}',
  body_stats: '{}',
  body_stats_at: '{}',
  notes: null,
  notes_updated_at: null,
  completed_at: null,
  completed_meals: '[]',
  marked_at: '{}',
};

const keysOf = (...records: string[]) =>
  new Set(records.flatMap((record) => Object.keys(JSON.parse(record))));
const each = <Value>(keys: Set<string>, value: (key: string) => Value) =>
  JSON.stringify(Object.fromEntries([...keys].map((key) => [key, value(key)])));

/**
 * Returns the entries of a backup. An entry that was changed or deleted since then gets a new uuid.
 * Under the old one, devices would keep their own version, because it is later.
 */
function entriesOf(
  before: ListEntry[],
  now: ListEntry[],
  isGone: (uuid: string) => boolean,
): ListEntry[] {
  const known = new Map(now.map((entry) => [entry.uuid, JSON.stringify(entry)]));
  return before.map((entry) => {
    const here = known.get(entry.uuid);
    // An entry that is missing here without a tombstone was never deleted, so it can keep its
    // uuid. Entries are compared as JSON text, so even another order of keys counts as a change,
    // which costs no more than a new uuid.
    const isSame = here === undefined ? !isGone(entry.uuid) : here === JSON.stringify(entry);
    return isSame ? entry : { ...entry, uuid: randomUUID() };
  });
}

/** Puts every day of everybody back to how it was in the attached backup. */
export function goBackToDays(sql: Sql, now: number): void {
  const at = stamp(now);
  const dayIn = (place: string, owner: number, date: string) =>
    sql.get<Day>(`SELECT * FROM ${place}.diary WHERE owner = ? AND date = ?`, owner, date);

  function goBackToList(list: DayListName, { owner, date }: Day, [there, here]: string[]) {
    const kind = dayLists[list].tombstone;
    const before: ListEntry[] = JSON.parse(there!);
    const present: ListEntry[] = JSON.parse(here!);
    const isGone = (uuid: string) =>
      !!sql.get(
        `SELECT 1 FROM main.diary_tombstones
         WHERE owner = ? AND date = ? AND kind = ? AND uuid = ?`,
        owner,
        date,
        kind,
        uuid,
      );
    const entries = entriesOf(before, present, isGone);
    // Holds the uuids after the renaming. The old uuid of a changed entry is therefore not among
    // them and gets a tombstone, so devices drop their version and take the restored copy.
    const left = new Set(entries.map(({ uuid }) => uuid));
    for (const { uuid } of present)
      if (!left.has(uuid))
        sql.run(
          'INSERT OR REPLACE INTO main.diary_tombstones VALUES (?, ?, ?, ?, ?)',
          owner,
          date,
          kind,
          uuid,
          now,
        );
    return JSON.stringify(entries);
  }

  const days = sql.all<Pick<Day, 'owner' | 'date'>>(
    'SELECT owner, date FROM main.diary UNION SELECT owner, date FROM old.diary',
  );
  for (const { owner, date } of days) {
    const here = dayIn('main', owner, date);
    const there = dayIn('old', owner, date);
    const day = (here ?? there)!;
    const present = here ?? blank;
    const before = there ?? blank;
    const stats = JSON.parse(before.body_stats);
    // Takes the keys of both sides: with a weight of 90 and a waist of 70 now, and a weight of 80
    // in the backup, the result is a weight of 80 and a waist of null. Without that null, nothing
    // would tell devices that the waist is gone.
    const statKeys = keysOf(present.body_stats, before.body_stats);
    // A day that exists only in the backup gets its old id back, unless another day has taken it
    // since. REPLACE would delete that other day.
    const isFree = here ?? !sql.get('SELECT 1 FROM main.diary WHERE id = ?', day.id);
    const cells: DayCells = {
      ...eachList((list) => goBackToList(list, day, [before[list], present[list]])),
      edited_at: before.edited_at,
      body_stats: each(statKeys, (key) => stats[key] ?? null),
      body_stats_at: each(statKeys, () => at),
      notes: before.notes,
      notes_updated_at: (before.notes ?? present.notes) ? at : null,
      completed_at: before.completed_at,
      completed_meals: before.completed_meals,
      marked_at: each(keysOf(present.marked_at, before.marked_at), () => now),
    };
    // Columns and values come from the same object, so their order matches. A day that the backup
    // lacks keeps a row, marked as deleted now.
    const names = Object.keys(cells);
    sql.run(
      `INSERT OR REPLACE INTO main.diary
         (id, owner, date, deleted_at, changed_at, ${names.join(', ')})
       VALUES (?, ?, ?, ?, ?, ${names.map(() => '?').join(', ')})`,
      isFree ? day.id : null,
      owner,
      date,
      there ? there.deleted_at : now,
      now,
      ...Object.values(cells),
    );
  }
  // Runs last, so tombstones that are already here, including those just written, keep their
  // times.
  sql.run(
    `INSERT OR IGNORE INTO main.diary_tombstones
     SELECT owner, date, kind, uuid, ?1 FROM old.diary_tombstones`,
    now,
  );
}
