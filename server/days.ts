import type { DateKey, DiaryItem, WaterLog } from '@/domain/records';
import { mergeDay, type DayVersion } from '@/domain/merge-day';
import type { Sql } from './database';
import { changeOf } from './day-change';
import { serverTime, stamp, type Clock } from './times';

interface Row {
  id: number;
  date: DateKey;
  items: string;
  water: string;
  body_stats: string;
  body_stats_at: string;
  notes: string | null;
  notes_updated_at: string | null;
  completed_at: string | null;
  completed_meals: string;
  marked_at: string;
  deleted_at: number | null;
  changed_at: number;
}

/** A day, or one of its meals, is complete or not, since a time. */
interface Mark {
  slot?: number;
  completed: boolean;
  at?: string | null;
}

const present = (stats: DayVersion['body_stats']) =>
  Object.fromEntries(Object.entries(stats).filter(([, value]) => value !== null));

export const blankDay = (date: DateKey) => ({
  date,
  items: [],
  body_stats: {},
  water: [],
  notes: null,
  notes_updated_at: null,
  completed_at: null,
  completed_meals: [],
});

function wire(row: Row) {
  return {
    id: row.id,
    date: row.date,
    items: JSON.parse(row.items) as DiaryItem[],
    body_stats: present(JSON.parse(row.body_stats)),
    water: JSON.parse(row.water) as WaterLog[],
    notes: row.notes,
    notes_updated_at: row.notes_updated_at,
    completed_at: row.completed_at,
    completed_meals: JSON.parse(row.completed_meals) as number[],
    updated_at: stamp(row.changed_at),
    deleted_at: row.deleted_at && stamp(row.deleted_at),
  };
}

/** Whose day was saved, and what it was before. */
export interface SavedDay {
  owner: number;
  date: DateKey;
  before: DayVersion;
  after: DayVersion;
}

/** The diary of everybody, a row a day. */
export class Days {
  /** Called once a saved day stands. */
  onsaved?: (day: SavedDay) => void;

  constructor(readonly sql: Sql) {}

  get(owner: number, date: DateKey) {
    const row = this.#row(owner, date);
    return row && !row.deleted_at ? wire(row) : undefined;
  }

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

  /** Merges what a client sends of a day into what is there. */
  save(owner: number, date: DateKey, body: Record<string, unknown>, clock: Clock) {
    const row = this.#open(owner, date, clock.now);
    const stored = this.#version(owner, row);
    const merged = mergeDay(stored, changeOf(body, stored, clock));
    this.#bury(owner, date, stored, merged, clock.now);
    this.#put(
      row,
      {
        items: JSON.stringify(merged.items),
        water: JSON.stringify(merged.water),
        body_stats: JSON.stringify(merged.body_stats),
        body_stats_at: JSON.stringify(merged.body_stats_at),
        notes: merged.notes ?? null,
        notes_updated_at: merged.notes_updated_at ?? null,
      },
      clock.now,
    );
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

  /** Every entry leaves a tombstone, so that no device that was away brings it back. */
  erase(owner: number, now: number): void {
    for (const { date } of this.list(owner)) {
      const row = this.#row(owner, date)!;
      const { items, water, body_stats } = this.#version(owner, row);
      const uuids = (entries: { uuid: string }[]) => entries.map(({ uuid }) => uuid);
      const nothing = Object.fromEntries(Object.keys(body_stats).map((key) => [key, null]));
      const deleted_uuids = { items: uuids(items), water: uuids(water) };
      this.save(owner, date, { body_stats: nothing, notes: '', deleted_uuids }, { now, behind: 0 });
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

  /** The row of a day, made when it is missing. */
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
    const uuids = (kind: string) =>
      this.sql
        .all<{ uuid: string }>(
          'SELECT uuid FROM diary_tombstones WHERE owner = ? AND date = ? AND kind = ?',
          owner,
          row.date,
          kind,
        )
        .map(({ uuid }) => uuid);
    return {
      items: JSON.parse(row.items),
      water: JSON.parse(row.water),
      body_stats: JSON.parse(row.body_stats),
      body_stats_at: JSON.parse(row.body_stats_at),
      notes: row.notes,
      notes_updated_at: row.notes_updated_at,
      deleted_uuids: { items: uuids('item'), water: uuids('water') },
    };
  }

  #bury(owner: number, date: DateKey, before: DayVersion, after: DayVersion, now: number): void {
    const buried = [
      ['item', before.deleted_uuids.items, after.deleted_uuids.items],
      ['water', before.deleted_uuids.water, after.deleted_uuids.water],
    ] as const;
    for (const [kind, known, uuids] of buried)
      for (const uuid of uuids.slice(known.length))
        this.sql.run(
          'INSERT INTO diary_tombstones (owner, date, kind, uuid, changed_at) VALUES (?, ?, ?, ?, ?)',
          owner,
          date,
          kind,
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
