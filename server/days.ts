import { listMark } from '@/domain/list-mark';
import { mergeDay, type DayVersion } from '@/domain/merge-day';
import {
  dayListNames,
  dayLists,
  eachList,
  makeLists,
  type DateKey,
  type DayContent,
  type DayLists,
  type DayMarks,
  type DayTimes,
  type EditTimes,
} from '@/domain/records';
import type { Sql } from './database';
import { changeOf } from './day-change';
import { serverTime, stamp, type Clock } from './times';
import { LONGEST_TEXT, toJson } from './to-json';

type Cells<Parts> = {
  [Part in keyof Parts]: NonNullable<Parts[Part]> extends object
    ? string
    : Exclude<Parts[Part], undefined>;
};
/** The columns with a day's content. Lists and objects are JSON, everything else is stored as it is. */
export type DayCells = Cells<DayContent & DayTimes> & { marked_at: string };
interface Row extends DayCells {
  id: number;
  date: DateKey;
  deleted_at: number | null;
  changed_at: number;
}

/** Says whether a day or one of its meals is marked as complete, and since when. */
interface Mark {
  slot?: number;
  completed: boolean;
  at?: string | null;
}

const present = (stats: DayVersion['body_stats']) =>
  Object.fromEntries(Object.entries(stats).filter(([, value]) => value !== null));

interface Day extends DayContent {
  date: DateKey;
  notes_updated_at: string | null;
}

export const blankDay = (date: DateKey): Day => ({
  date,
  ...makeLists(() => []),
  body_stats: {},
  notes: null,
  notes_updated_at: null,
  completed_at: null,
  completed_meals: [],
});

const dayOf = (row: Row): Day => ({
  date: row.date,
  ...makeLists((list) => JSON.parse(row[list])),
  body_stats: present(JSON.parse(row.body_stats)),
  notes: row.notes,
  notes_updated_at: row.notes_updated_at,
  completed_at: row.completed_at,
  completed_meals: JSON.parse(row.completed_meals),
});
/**
 * Returns a day as clients get it. It says when each part was written, because a phone may have to
 * bring the day back to a server that has lost it.
 */
const wire = (row: Row) =>
  ({
    id: row.id,
    ...dayOf(row),
    edited_at: JSON.parse(row.edited_at) as Record<string, EditTimes>,
    body_stats_at: JSON.parse(row.body_stats_at) as Record<string, string>,
    marked_at: Object.fromEntries(
      Object.entries<number>(JSON.parse(row.marked_at)).map(([name, at]) => [name, stamp(at)]),
    ),
    updated_at: stamp(row.changed_at),
    deleted_at: row.deleted_at && stamp(row.deleted_at),
  }) satisfies DayTimes & Record<string, unknown>;

/** A day that was saved, as it was before and as it is now. */
export interface SavedDay {
  owner: number;
  date: DateKey;
  before: DayVersion;
  after: DayVersion;
}

/** Everybody's diary, with one row for each day. */
export class Days {
  /** Called when the transaction that saved a day is committed. */
  onsaved?: (day: SavedDay) => void;

  constructor(readonly sql: Sql) {}

  get(owner: number, date: DateKey) {
    const row = this.#row(owner, date);
    return row && !row.deleted_at ? wire(row) : undefined;
  }

  /** Whether anything was ever saved for this day. */
  has = (owner: number, date: DateKey): boolean => !!this.#row(owner, date);

  list(owner: number, from: DateKey = '') {
    return this.sql
      .all<Row>(
        `SELECT * FROM diary WHERE owner = ? AND date >= ? AND deleted_at IS NULL
         ORDER BY date DESC`,
        owner,
        from,
      )
      .map(wire);
  }

  changedSince(owner: number, since: number) {
    return this.sql
      .all<Row>('SELECT * FROM diary WHERE owner = ? AND changed_at > ?', owner, since)
      .map(wire);
  }

  /**
   * Returns the days that have changed since a client read the whole list. By `mark` the client
   * checks that its list is complete now.
   */
  newsSince(owner: number, since: number) {
    const all = this.sql.all<{ changed_at: number }>(
      'SELECT changed_at FROM diary WHERE owner = ? AND deleted_at IS NULL',
      owner,
    );
    const mark = listMark(all.map(({ changed_at }) => changed_at));
    return { changed: this.changedSince(owner, since), mark };
  }

  isDeleted(owner: number, date: DateKey, uuid: string): boolean {
    return !!this.sql.get(
      'SELECT 1 FROM diary_tombstones WHERE owner = ? AND date = ? AND uuid = ?',
      owner,
      date,
      uuid,
    );
  }

  tombstonesSince(owner: number, since: number) {
    return this.sql
      .all<{ date: DateKey; kind: string; uuid: string; changed_at: number }>(
        'SELECT * FROM diary_tombstones WHERE owner = ? AND changed_at > ?',
        owner,
        since,
      )
      .map(({ date, kind, uuid, changed_at }) => ({
        date,
        kind,
        uuid,
        deleted_at: stamp(changed_at),
      }));
  }

  /** Merges a client's version of a day into the stored one. */
  save(owner: number, date: DateKey, body: Record<string, unknown>, clock: Clock) {
    const row = this.#open(owner, date, clock.now);
    const stored = this.#version(owner, row);
    const merged = mergeDay(stored, changeOf(body, stored, clock));
    this.#bury(owner, date, stored, merged, clock.now);
    const cells: Omit<DayCells, keyof DayMarks | 'marked_at'> = {
      ...eachList((list) => toJson(merged[list])),
      edited_at: JSON.stringify(merged.edited_at),
      body_stats: toJson(merged.body_stats),
      body_stats_at: JSON.stringify(merged.body_stats_at),
      notes: merged.notes?.slice(0, LONGEST_TEXT) ?? null,
      notes_updated_at: merged.notes_updated_at ?? null,
    };
    this.#put(row, cells, clock.now);
    this.sql.afterwards(() => this.onsaved?.({ owner, date, before: stored, after: merged }));
    return this.get(owner, date)!;
  }

  /**
   * Marks the day, or one of its meals, as complete or not. Of two marks the later one counts; a day
   * that is complete keeps the time when it first was.
   */
  mark(owner: number, date: DateKey, { slot, completed, at: time }: Mark, clock: Clock) {
    const row = this.#open(owner, date, clock.now);
    const at = serverTime(time, clock);
    const marked: Record<string, number> = JSON.parse(row.marked_at);
    const name = slot === undefined ? 'day' : String(slot);
    if (at >= (marked[name] ?? 0)) {
      const meals = new Set<number>(JSON.parse(row.completed_meals));
      if (slot !== undefined && completed) meals.add(slot);
      else if (slot !== undefined) meals.delete(slot);
      const day = completed ? (row.completed_at ?? stamp(at)) : null;
      this.#put(
        row,
        {
          completed_at: slot === undefined ? day : row.completed_at,
          completed_meals: JSON.stringify([...meals].sort((a, b) => a - b)),
          marked_at: JSON.stringify({ ...marked, [name]: at }),
        },
        clock.now,
      );
    }
    return this.get(owner, date)!;
  }

  /**
   * Deletes all days. Every entry leaves a tombstone, so that no device that was away brings it
   * back.
   */
  erase(owner: number, now: number): void {
    for (const { date } of this.list(owner)) {
      const row = this.#row(owner, date)!;
      const before = this.#version(owner, row);
      const nothing: Omit<DayVersion, keyof DayLists | keyof DayTimes> = {
        body_stats: Object.fromEntries(Object.keys(before.body_stats).map((key) => [key, null])),
        notes: '',
        deleted_uuids: eachList((list) => before[list].map(({ uuid }) => uuid)),
      };
      this.save(owner, date, nothing, { now, behind: 0 });
      this.sql.run(
        `UPDATE diary SET completed_at = NULL, completed_meals = '[]', marked_at = '{}',
           deleted_at = ?1, changed_at = ?1 WHERE id = ?2`,
        now,
        row.id,
      );
    }
  }

  #row = (owner: number, date: DateKey) =>
    this.sql.get<Row>('SELECT * FROM diary WHERE owner = ? AND date = ?', owner, date);

  /** Returns the row of a day, and makes it if it is missing. */
  #open(owner: number, date: DateKey, now: number): Row {
    this.sql.run(
      `INSERT INTO diary (owner, date, changed_at) VALUES (?, ?, ?)
       ON CONFLICT DO UPDATE SET deleted_at = NULL, changed_at = ?3 WHERE deleted_at IS NOT NULL`,
      owner,
      date,
      now,
    );
    return this.#row(owner, date)!;
  }

  #version(owner: number, row: Row): DayVersion {
    const deleted = (kind: string) =>
      this.sql
        .all<{ uuid: string }>(
          'SELECT uuid FROM diary_tombstones WHERE owner = ? AND date = ? AND kind = ?',
          owner,
          row.date,
          kind,
        )
        .map(({ uuid }) => uuid);
    return {
      ...makeLists((list) => JSON.parse(row[list])),
      edited_at: JSON.parse(row.edited_at),
      body_stats: JSON.parse(row.body_stats),
      body_stats_at: JSON.parse(row.body_stats_at),
      notes: row.notes,
      notes_updated_at: row.notes_updated_at,
      deleted_uuids: eachList((list) => deleted(dayLists[list].tombstone)),
    };
  }

  #bury(owner: number, date: DateKey, before: DayVersion, after: DayVersion, now: number): void {
    for (const list of dayListNames)
      for (const uuid of after.deleted_uuids[list].slice(before.deleted_uuids[list].length))
        this.sql.run(
          'INSERT INTO diary_tombstones (owner, date, kind, uuid, changed_at) VALUES (?, ?, ?, ?, ?)',
          owner,
          date,
          dayLists[list].tombstone,
          uuid,
          now,
        );
  }

  /** An unchanged day is not written, so nobody has to fetch it again. */
  #put(row: Row, next: Partial<Row>, now: number): void {
    const columns = Object.entries(next).filter(([key, value]) => row[key as keyof Row] !== value);
    if (!columns.length) return;
    this.sql.run(
      `UPDATE diary SET ${columns.map(([key]) => `${key} = ?`).join(', ')}, changed_at = ? WHERE id = ?`,
      ...columns.map(([, value]) => value as string | null),
      now,
      row.id,
    );
  }
}
