/*
 * Checks readings and workouts that are sent in, stores them in SQLite, and returns them by day,
 * by metric or by what changed. Each row carries two times: `updated_at` decides which of two
 * versions wins, and `changed_at` decides what the next pull contains. Removed rows stay with
 * `deleted_at` set, so that `changedSince` can report them as deletions and a later write can
 * bring them back. A write that really changes a row of a recent day is announced through
 * `onmeasured`.
 */
import { DAY } from '@/domain/lengths-of-time';
import type { DateKey } from '@/domain/records';
import type { Sql } from './database';
import { readAll, anything, date, flag, maybe, number, refuse, readSent, text } from './input';
import { serverTime, stamp, type Clock } from './times';

export interface Reading {
  date: DateKey;
  source: string;
  metric_type: string;
  value: number | null;
  /** JSON. */
  metadata: string;
}
/** A reading, or a workout with its id at its source. */
export interface Measured {
  owner: number;
  date: DateKey;
  source: string;
  workout?: string;
}
type Stored<Row> = Row & { updated_at: number; deleted_at: number | null };

const reading = {
  date,
  source: text,
  metric_type: text,
  value: maybe(number),
  metadata: maybe(anything),
};
const workout = {
  activity_type: maybe(text),
  activity_name: maybe(text),
  start_time: maybe(text),
  duration_ms: maybe(number),
  distance_km: maybe(number),
  calories: maybe(number),
  avg_hr: maybe(number),
  max_hr: maybe(number),
  steps: maybe(number),
  has_gps: flag,
  gps_data: anything,
};
interface WorkoutRow {
  id: number;
  source: string;
  source_id: string;
  date: DateKey;
  /**
   * JSON of the fields that the validator `workout` lists. The columns beside it are those that
   * queries need for finding a row.
   */
  record: string;
}

/**
 * Lays the fields of the record out beside the columns. The times come after the record, as text
 * made by `stamp`, and a null `deleted_at` stays null.
 */
const workoutOf = ({ id, source, source_id, date, record, ...row }: Stored<WorkoutRow>) => ({
  id,
  source,
  source_id,
  date,
  ...JSON.parse(record),
  updated_at: stamp(row.updated_at),
  deleted_at: row.deleted_at && stamp(row.deleted_at),
});

/** In every time zone yesterday began less than this ago. */
const LATELY = 3 * DAY;

/** What wearables and scales have measured: a value for each day, source and metric, and workouts. */
export class Wellness {
  /** Called when something new is stored that was measured in the last days. */
  onmeasured?: (measured: Measured) => void;

  constructor(readonly sql: Sql) {}

  /**
   * Dates are compared as text, which works because year, month and day stand in that order. At
   * noon UTC on 2026-06-10 the limit is 2026-06-07, and that day itself still counts.
   */
  #tell(measured: Measured): void {
    const recent = new Date(Date.now() - LATELY).toISOString().slice(0, 10);
    if (measured.date >= recent) this.sql.afterwards(() => this.onmeasured?.(measured));
  }

  /**
   * Both ends belong to the span.
   */
  between(owner: number, from: DateKey, to: DateKey): Reading[] {
    return this.sql.all(
      `SELECT date, source, metric_type, value, metadata FROM wellness
       WHERE owner = ? AND date BETWEEN ? AND ? AND deleted_at IS NULL ORDER BY date, source`,
      owner,
      from,
      to,
    );
  }

  of(owner: number, metric: string): Reading[] {
    return this.sql.all(
      `SELECT date, source, metric_type, value, metadata FROM wellness
       WHERE owner = ? AND metric_type = ? AND deleted_at IS NULL ORDER BY date`,
      owner,
      metric,
    );
  }

  /**
   * Nulls and zeros are passed over, so an older positive value wins over a newer zero. The row
   * has no `metric_type` and no `metadata`.
   */
  latest(owner: number, metric: string) {
    return this.sql.get<Reading>(
      `SELECT date, value, source FROM wellness
       WHERE owner = ? AND metric_type = ? AND value > 0 AND deleted_at IS NULL
       ORDER BY date DESC LIMIT 1`,
      owner,
      metric,
    );
  }

  /** Stores a reading. Of two values the later one stays. */
  put(owner: number, body: Record<string, unknown>, clock: Clock) {
    const { date, source, metric_type, value, metadata } = readAll(body, reading);
    // The condition at the end leaves the row alone if the sent version is older, or if it brings
    // nothing new. With 100 stored as `updated_at`, a value from 90 is ignored and one from 100 is
    // accepted. A repeated value doesn't move `changed_at`, so it isn't pulled again. `IS NOT` is
    // used for the value because `<>` with a null would never be true.
    const { changes } = this.sql.run(
      `INSERT INTO wellness (owner, date, source, metric_type, value, metadata, updated_at, changed_at)
       VALUES (?, ?, ?, ?, ?, ?, ?, ?)
       ON CONFLICT DO UPDATE SET value = excluded.value, metadata = excluded.metadata,
         deleted_at = NULL, updated_at = excluded.updated_at, changed_at = excluded.changed_at
       WHERE excluded.updated_at >= updated_at AND
         (value IS NOT excluded.value OR metadata <> excluded.metadata OR deleted_at IS NOT NULL)`,
      owner,
      date,
      source,
      metric_type,
      value,
      typeof metadata === 'string' ? metadata : JSON.stringify(metadata ?? {}),
      serverTime(body.updated_at, clock),
      clock.now,
    );
    // `changes` is 0 if the condition above refused the write, and then nobody is told.
    if (changes) this.#tell({ owner, date, source });
    return { date, source, metric_type };
  }

  remove(
    owner: number,
    { date, source, metric_type }: Omit<Reading, 'value' | 'metadata'>,
    now: number,
  ) {
    // The row stays, emptied, and the new `changed_at` brings it into the deletions of the next
    // pull. `updated_at` isn't touched, so a `put` at least as late as the last stored version
    // revives the reading.
    this.sql.run(
      `UPDATE wellness SET value = NULL, metadata = '{}', deleted_at = ?1, changed_at = ?1
       WHERE owner = ?2 AND date = ?3 AND source = ?4 AND metric_type = ?5`,
      now,
      owner,
      date,
      source,
      metric_type,
    );
  }

  workouts(owner: number, from: DateKey, to: DateKey) {
    // The start time is inside the record, so it is extracted for sorting. Workouts without one
    // come last within their day, and the id settles ties.
    return this.sql
      .all<Stored<WorkoutRow>>(
        `SELECT * FROM workouts
         WHERE owner = ? AND date BETWEEN ? AND ? AND deleted_at IS NULL
         ORDER BY date DESC, json_extract(record, '$.start_time') DESC, id DESC`,
        owner,
        from,
        to,
      )
      .map(workoutOf);
  }

  workout(owner: number, source: string, sourceId: string) {
    const row = this.sql.get<Stored<WorkoutRow>>(
      `SELECT * FROM workouts
       WHERE owner = ? AND source = ? AND source_id = ? AND deleted_at IS NULL`,
      owner,
      source,
      sourceId,
    );
    return row && workoutOf(row);
  }

  /**
   * Stores a workout. One from the same source with the same id is overwritten, but its route
   * stays.
   */
  putWorkout(owner: number, body: Record<string, unknown>, clock: Clock): number {
    const { source, source_id, date: day } = readAll(body, { source: text, source_id: text, date });
    // In `json_patch` a null deletes the field, so nulls are dropped here and the stored values
    // survive. A record with 900 steps and 300 calories that gets 950 steps and null calories ends
    // with 950 and 300.
    const known = Object.entries(readSent(body, workout)).filter(([, value]) => value !== null);
    const record = JSON.stringify(Object.fromEntries(known));
    const { changes } = this.sql.run(
      `INSERT INTO workouts (owner, source, source_id, date, record, updated_at, changed_at)
       VALUES (?, ?, ?, ?, ?, ?, ?)
       ON CONFLICT DO UPDATE SET record = json_patch(record, excluded.record), date = excluded.date,
         deleted_at = NULL, updated_at = excluded.updated_at, changed_at = excluded.changed_at
       WHERE excluded.updated_at >= updated_at AND
         (json_patch(record, excluded.record) <> record OR deleted_at IS NOT NULL)`,
      owner,
      source,
      source_id,
      day,
      record,
      serverTime(body.updated_at, clock),
      clock.now,
    );
    if (changes) this.#tell({ owner, date: day, source, workout: source_id });
    // The id is looked up separately, because an upsert that changed nothing still has to return
    // the id of the stored row.
    const row = this.sql.get<{ id: number }>(
      'SELECT id FROM workouts WHERE owner = ? AND source = ? AND source_id = ?',
      owner,
      source,
      source_id,
    );
    return row?.id ?? refuse('server.workout_refused');
  }

  /**
   * Returns all readings that changed since a time. A first pull has years of them, so SQLite
   * writes them as JSON itself, which is much faster.
   */
  #readingsSince(owner: number, since: number): unknown[] {
    // An aggregate without groups gives one row even if nothing matches, here with an empty array,
    // so the result is never undefined. Dividing by 1000.0 instead of 1000 keeps the milliseconds.
    const { readings } = this.sql.get<{ readings: string }>(
      `SELECT json_group_array(json_object(
         'date', date, 'source', source, 'metric_type', metric_type,
         'value', value, 'metadata', metadata,
         'synced_at', strftime('%Y-%m-%dT%H:%M:%f+00:00', updated_at / 1000.0, 'unixepoch')
       )) AS readings
       FROM wellness WHERE owner = ? AND changed_at > ? AND deleted_at IS NULL`,
      owner,
      since,
    )!;
    return JSON.parse(readings);
  }

  changedSince(owner: number, since: number) {
    // Removed workouts are read too, since this one result is split below into living ones and
    // deletions. A row changed exactly at `since` is not included.
    const workouts = this.sql.all<Stored<WorkoutRow>>(
      'SELECT * FROM workouts WHERE owner = ? AND changed_at > ?',
      owner,
      since,
    );
    return {
      wellness: this.#readingsSince(owner, since),
      workouts: workouts.filter(({ deleted_at }) => !deleted_at).map(workoutOf),
      deletions: {
        workouts: workouts.filter(({ deleted_at }) => deleted_at).map(({ id }) => id),
        wellness: this.sql.all(
          `SELECT date, source, metric_type FROM wellness
           WHERE owner = ? AND changed_at > ? AND deleted_at IS NOT NULL`,
          owner,
          since,
        ),
      },
    };
  }

  erase(owner: number, now: number): void {
    // Readings that are still to be fetched aren't fetched any more.
    this.sql.run(
      `UPDATE wellness_days SET is_due = 0
       WHERE link IN (SELECT id FROM wellness_links WHERE owner = ?)`,
      owner,
    );
    // Unlike `remove`, this also moves `updated_at`. After an erasure at 1000, a version from 900
    // that a device sends late is ignored, so it can't bring the old value back.
    this.sql.run(
      `UPDATE wellness SET value = NULL, metadata = '{}', updated_at = ?1, deleted_at = ?1, changed_at = ?1
       WHERE owner = ?2 AND deleted_at IS NULL`,
      now,
      owner,
    );
    // The record must be emptied as well, because `putWorkout` merges into what is stored.
    // Otherwise a workout sent again would get its erased fields back.
    this.sql.run(
      `UPDATE workouts SET record = '{}', updated_at = ?1, deleted_at = ?1, changed_at = ?1
       WHERE owner = ?2 AND deleted_at IS NULL`,
      now,
      owner,
    );
  }
}
