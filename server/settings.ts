import { SECRETS } from '@/app/settings/table';
import type { AppConfig } from './app-config';
import type { Sql } from './database';
import { refuse } from './input';
import type { Secrets } from './secrets';
import { serverTime, stamp, type Clock } from './times';

interface Row {
  key: string;
  value: string;
  updated_at: number;
  deleted_at: number | null;
}

/** In characters. The server reads some settings with every request. */
const LARGEST = 5_000_000;

/** Encrypted values begin with this. No JSON does. */
const SEALED = 'sealed:';
/** The JSON of a key that was removed. There is nothing to encrypt. */
const NOTHING = ['null', '""'];

const seal = (secrets: Secrets, json: string) => SEALED + secrets.seal(json);

/** Encrypts keys that an earlier version stored as plain text. Returns how many there were. */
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

/** Encrypts the keys in a database of an earlier version. Runs at each start. */
export function hideKeys(config: AppConfig): void {
  const { sql, secrets } = config;
  sql.write(() => {
    if (sealSettings(sql, secrets)) config.set(TO_COMPACT, 'true');
  });
  if (!config.get(TO_COMPACT)) return;
  try {
    // The plain text is still in unused pages of the file. This writes the file anew without them.
    sql.database.exec('VACUUM; PRAGMA wal_checkpoint(TRUNCATE);');
    config.forget(TO_COMPACT);
  } catch (error) {
    console.error('[database] not compacted, tried again at the next start:', error);
  }
}

/**
 * The settings of all people, each value as JSON. Keys for other services are encrypted. A key that
 * was encrypted on another machine can't be read, so it counts as missing. Then devices keep
 * theirs, and the next one that sends it stores it here again.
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

  /**
   * Returns what a device asks for. Deleted settings are null, so that the device gives them up, too.
   */
  forDevice(owner: number): Record<string, unknown> {
    const deleted = this.sql.all<Pick<Row, 'key'>>(
      'SELECT key FROM settings WHERE owner = ? AND deleted_at IS NOT NULL',
      owner,
    );
    return { ...Object.fromEntries(deleted.map(({ key }) => [key, null])), ...this.all(owner) };
  }

  get(owner: number, key: string): unknown {
    const row = this.#row(owner, key);
    return row && !row.deleted_at ? JSON.parse(row.value) : undefined;
  }

  /**
   * Returns the language for this server's letters and messages to a person. On a server without accounts,
   * devices don't store their settings here. They send the language together with their reminders.
   */
  language(owner: number): string {
    const { language } = { ...(this.get(owner, 'reminders') as { language?: unknown } | null) };
    return String(this.get(owner, 'language') ?? language ?? 'en');
  }

  /**
   * Returns a setting about watches. On a server without accounts, devices send all of these as one
   * setting.
   */
  ofWatches(owner: number, key: string): unknown {
    const watches = this.get(owner, 'watches') as Record<string, unknown> | null | undefined;
    return this.get(owner, key) ?? watches?.[key];
  }

  /** Returns since when a setting has had this value, or Infinity if it has another one. */
  since(owner: number, key: string, value: unknown): number {
    const isChosen = this.get(owner, key) === value;
    return isChosen ? this.#row(owner, key)!.updated_at : Infinity;
  }

  /** Stores a change. If a later one is there already, it stays, and is returned to the device. */
  put(owner: number, change: Record<string, unknown>, clock: Clock) {
    const key = String(change.key);
    const at = serverTime(change.updated_at as string, clock);
    const before = this.#row(owner, key);
    if (before && before.updated_at > at) return { key, row: wire(before) };
    const value = JSON.stringify(change.deleted_at ? null : (change.value ?? null));
    if (value.length > LARGEST) refuse('server.too_much', 413);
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

  /** Deletes all settings. Their rows stay, so that every device hears of it. */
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

  /** Decrypts the value. Returns no row if that fails. */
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
