import { chmodSync, mkdirSync } from 'node:fs';
import { join } from 'node:path';
import { DatabaseSync } from '@photostructure/sqlite';
import { versions } from './schema';

export type Database = InstanceType<typeof DatabaseSync>;
type Value = string | number | null;

/**
 * SQLite's error codes for a file with damaged contents, and for one that is no database at all.
 */
const DAMAGED = [11, 26];
/** Its codes for a file that this program may not write to, or not even open. */
const DENIED = [8, 14];

/**
 * Opens the server's database, which is one file. A change is on the disk before its request is
 * answered.
 */
export function openDatabase(folder: string): Database {
  mkdirSync(folder, { recursive: true, mode: 0o700 });
  const file = join(folder, 'server.db');
  try {
    return open(file, folder);
  } catch (error) {
    const { errcode = 0 } = error as { errcode?: number };
    if (DENIED.includes(errcode))
      throw new Error(`You may not write to ${file}. Run this as the user whom it belongs to.`, {
        cause: error,
      });
    if (!DAMAGED.includes(errcode)) throw error;
    const advice = 'Move it away, start again, create an account and restore your newest backup.';
    throw new Error(`${file} is damaged. ${advice}`, { cause: error });
  }
}

/**
 * Closes the database. Afterwards everything is in its one file, because people copy only that file
 * while their server is off.
 */
export function closeDatabase(database: Database): void {
  // Another program may be reading the file. This waits only briefly for it, because the machine
  // may be shutting down.
  database.exec('PRAGMA busy_timeout = 100; PRAGMA wal_checkpoint(TRUNCATE)');
  database.close();
}

/** Lets only the server's own user read the diary, as it does with the key of its secrets. */
function keepPrivate(file: string): void {
  // A server that was killed leaves two more files. SQLite gives new ones the rights of the first.
  for (const path of [file, `${file}-wal`, `${file}-shm`])
    try {
      chmodSync(path, 0o600);
    } catch {
      // It isn't there, or it is on a network drive that has no such rights.
    }
}

function open(file: string, folder: string): Database {
  const database = new DatabaseSync(file);
  keepPrivate(file);
  database.exec(`PRAGMA busy_timeout = 5000; PRAGMA journal_mode = WAL;
    PRAGMA synchronous = FULL; PRAGMA foreign_keys = ON;`);
  const sql = new Sql(database);
  sql.write(() => {
    const { user_version } = sql.get<{ user_version: number }>('PRAGMA user_version')!;
    if (user_version > versions.length)
      throw new Error(`The data in ${folder} was written by a newer Zelvora.`);
    for (const version of versions.slice(user_version)) database.exec(version);
    database.exec(`PRAGMA user_version = ${versions.length}`);
  });
  return database;
}

/** Statements are prepared once and then used as often as needed. */
export class Sql {
  #prepared = new Map<string, ReturnType<Database['prepare']>>();
  #depth = 0;
  #after: (() => void)[] = [];

  constructor(readonly database: Database) {}

  all<Row>(text: string, ...values: Value[]): Row[] {
    return this.#statement(text).all(...values) as Row[];
  }
  get<Row>(text: string, ...values: Value[]): Row | undefined {
    return this.#statement(text).get(...values) as Row | undefined;
  }
  run(text: string, ...values: Value[]): { id: number; changes: number } {
    const { lastInsertRowid, changes } = this.#statement(text).run(...values);
    return { id: Number(lastInsertRowid), changes: Number(changes) };
  }

  /**
   * Runs some work in a transaction: all of its changes are kept, or none. If a `write` inside of
   * another one fails, the outer one can go on.
   */
  write<Result>(work: () => Result): Result {
    const name = `step_${this.#depth}`;
    this.database.exec(this.#depth ? `SAVEPOINT ${name}` : 'BEGIN IMMEDIATE');
    this.#depth += 1;
    const waiting = this.#after.length;
    let done = false;
    try {
      const result = work();
      done = true;
      return result;
    } finally {
      this.#depth -= 1;
      if (!done) this.#after.length = waiting;
      if (this.#depth) this.database.exec(`${done ? '' : `ROLLBACK TO ${name};`} RELEASE ${name}`);
      else this.#end(done);
    }
  }

  #end(done: boolean): void {
    const after = this.#after.splice(0);
    this.database.exec(done ? 'COMMIT' : 'ROLLBACK');
    for (const work of after) work();
  }

  /**
   * Runs some work after the current transaction is committed, and never if it is rolled back. The work
   * must not fail.
   */
  afterwards(work: () => void): void {
    if (this.#depth) this.#after.push(work);
    else work();
  }

  /**
   * The server's time in milliseconds. It rises with every call, also when the machine's clock goes
   * back or the server was away, so a pull never misses what was written after the one before.
   */
  tick(): number {
    const { at } = this.get<{ at: number }>(
      'UPDATE clock SET at = max(at + 1, ?) RETURNING at',
      Date.now(),
    )!;
    return at;
  }

  /** The same time, but without moving it on. */
  get time(): number {
    const { at } = this.get<{ at: number }>('SELECT at FROM clock')!;
    return Math.max(at, Date.now());
  }

  #statement(text: string) {
    const known = this.#prepared.get(text);
    if (known) return known;
    const statement = this.database.prepare(text);
    this.#prepared.set(text, statement);
    return statement;
  }
}
