import type { Sql } from './database';
import { serverTime, stamp, type Clock } from './times';

interface Row {
  key: string;
  value: string;
  updated_at: number;
  deleted_at: number | null;
}

/** The settings of everybody, each value as JSON. */
export class Settings {
  constructor(readonly sql: Sql) {}

  all(owner: number): Record<string, unknown> {
    const rows = this.sql.all<Row>(
      'SELECT * FROM settings WHERE owner = ? AND deleted_at IS NULL',
      owner,
    );
    return Object.fromEntries(rows.map(({ key, value }) => [key, JSON.parse(value)]));
  }

  get(owner: number, key: string): unknown {
    const row = this.#row(owner, key);
    return row && !row.deleted_at ? JSON.parse(row.value) : undefined;
  }

  /** Since when a setting has had this value; never counts as for ever ahead. */
  since(owner: number, key: string, value: unknown): number {
    const isChosen = this.get(owner, key) === value;
    return isChosen ? this.#row(owner, key)!.updated_at : Infinity;
  }

  /** The later change wins; the loser hears what counts. */
  put(owner: number, change: Record<string, unknown>, clock: Clock) {
    const key = String(change.key);
    const at = serverTime(change.updated_at as string, clock);
    const before = this.#row(owner, key);
    if (before && before.updated_at > at) return { key, row: wire(before) };
    this.sql.run(
      `INSERT OR REPLACE INTO settings (owner, key, value, updated_at, deleted_at, changed_at)
       VALUES (?, ?, ?, ?, ?, ?)`,
      owner,
      key,
      JSON.stringify(change.value ?? null),
      at,
      change.deleted_at ? at : null,
      clock.now,
    );
    return { key };
  }

  /** Every device hears that they are gone. */
  erase(owner: number, now: number): void {
    this.sql.run(
      `UPDATE settings SET value = 'null', updated_at = ?1, deleted_at = ?1, changed_at = ?1
       WHERE owner = ?2 AND deleted_at IS NULL`,
      now,
      owner,
    );
  }

  changedSince(owner: number, since: number) {
    return this.sql
      .all<Row>('SELECT * FROM settings WHERE owner = ? AND changed_at > ?', owner, since)
      .map(wire);
  }

  #row = (owner: number, key: string) =>
    this.sql.get<Row>('SELECT * FROM settings WHERE owner = ? AND key = ?', owner, key);
}

const wire = ({ key, value, updated_at, deleted_at }: Row) => ({
  key,
  value,
  updated_at: stamp(updated_at),
  deleted_at: deleted_at && stamp(deleted_at),
});
