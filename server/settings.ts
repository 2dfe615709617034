import { SECRETS } from '@/app/settings/table';
import type { AppConfig } from './app-config';
import type { Sql } from './database';
import type { Secrets } from './secrets';
import { serverTime, stamp, type Clock } from './times';

interface Row {
  key: string;
  value: string;
  updated_at: number;
  deleted_at: number | null;
}

/** A sealed value begins like this, and no JSON does. */
const SEALED = 'sealed:';
/** A key that was taken out again is no secret. */
const NOTHING = ['null', '""'];

const seal = (secrets: Secrets, json: string) => SEALED + secrets.seal(json);

/** Seals the keys that an earlier version kept in the clear, in this database or an attached one. */
export function sealSettings(sql: Sql, secrets: Secrets, database = 'main'): number {
  const open = sql.all<{ owner: number; key: string; value: string }>(
    `SELECT owner, key, value FROM ${database}.settings
     WHERE key IN (SELECT value FROM json_each(?1)) AND value NOT LIKE '${SEALED}%'
     AND value NOT IN (SELECT value FROM json_each(?2))`,
    JSON.stringify([...SECRETS]),
    JSON.stringify(NOTHING),
  );
  for (const { owner, key, value } of open)
    sql.run(
      `UPDATE ${database}.settings SET value = ? WHERE owner = ? AND key = ?`,
      seal(secrets, value),
      owner,
      key,
    );
  return open.length;
}

const TO_COMPACT = 'to_compact';

/** To be called at each start: a database of an earlier version has people's keys in the clear. */
export function hideKeys(config: AppConfig): void {
  const { sql, secrets } = config;
  sql.write(() => {
    if (sealSettings(sql, secrets)) config.set(TO_COMPACT, 'true');
  });
  if (!config.get(TO_COMPACT)) return;
  try {
    // Until then they still stand in pages of the file that hold nothing any more.
    sql.database.exec('VACUUM; PRAGMA wal_checkpoint(TRUNCATE);');
    config.forget(TO_COMPACT);
  } catch (error) {
    console.error('[database] not compacted, tried again at the next start:', error);
  }
}

/**
 * The settings of everybody, each value as JSON. Whoever gets hold of the database can't read people's keys
 * for other services. One that was sealed on another machine is as good as not there, so that its person's
 * devices keep theirs and bring it back.
 */
export class Settings {
  constructor(
    readonly sql: Sql,
    readonly secrets: Secrets,
  ) {}

  all(owner: number): Record<string, unknown> {
    const rows = this.sql.all<Row>(
      'SELECT * FROM settings WHERE owner = ? AND deleted_at IS NULL',
      owner,
    );
    return Object.fromEntries(
      rows.flatMap(this.#open).map(({ key, value }) => [key, JSON.parse(value)]),
    );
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
    const value = JSON.stringify(change.deleted_at ? null : (change.value ?? null));
    const isSecret = SECRETS.has(key) && !NOTHING.includes(value);
    this.sql.run(
      `INSERT OR REPLACE INTO settings (owner, key, value, updated_at, deleted_at, changed_at)
       VALUES (?, ?, ?, ?, ?, ?)`,
      owner,
      key,
      isSecret ? seal(this.secrets, value) : value,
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
      .flatMap(this.#open)
      .map(wire);
  }

  #row(owner: number, key: string): Row | undefined {
    const row = this.sql.get<Row>('SELECT * FROM settings WHERE owner = ? AND key = ?', owner, key);
    return row && this.#open(row)[0];
  }

  /** The row as it was saved, or none. */
  #open = (row: Row): Row[] => {
    if (!row.value.startsWith(SEALED)) return [row];
    const value = this.secrets.open(row.value.slice(SEALED.length));
    return value === undefined ? [] : [{ ...row, value }];
  };
}

const wire = ({ key, value, updated_at, deleted_at }: Row) => ({
  key,
  value,
  updated_at: stamp(updated_at),
  deleted_at: deleted_at && stamp(deleted_at),
});
