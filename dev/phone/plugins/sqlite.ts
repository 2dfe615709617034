/*
 * Runs the page's SQL on real SQLite files. `createConnection` reserves a name, `open` puts a
 * database behind it, and `closeConnection` removes both. Changes go through `#change`, which can
 * wrap them in a transaction and counts the changed rows, while `query` only converts its rows for
 * the page. All calls share the map of connections, whose keys combine mode and database, such as
 * `RW_notes`.
 */
import { DatabaseSync } from '@photostructure/sqlite';
import { Plugin } from '../plugin';

type Database = InstanceType<typeof DatabaseSync>;
type Value = string | number | boolean | null | { type: 'Buffer'; data: number[] };
interface Named {
  database: string;
  readonly?: boolean;
}
interface Running extends Named {
  /** Whether the call has a transaction of its own. */
  transaction?: boolean;
}

/** The SQLite plugin as it behaves on Android, with all its oddities. */
export class Sqlite extends Plugin {
  readonly name = 'CapacitorSQLite';
  /** Null until the connection is opened. */
  readonly #connections = new Map<string, Database | null>();

  readonly methods = {
    clearEncryptionSecret: () => this.close(),

    // Brings both sides to the same set of connections, or to none. If the page knows RW_a and
    // RW_b while the phone has RW_a and RW_c, RW_c is closed first; RW_b is missing, so RW_a is
    // closed too and the result is false. An empty list from the page also gives false.
    checkConnectionsConsistency: (page: { dbNames: string[]; openModes: string[] }) => {
      const known = page.dbNames.map((name, index) => `${page.openModes[index]}_${name}`);
      for (const name of this.#connections.keys()) if (!known.includes(name)) this.#close(name);
      const result = known.length > 0 && known.every((name) => this.#connections.has(name));
      if (!result) this.close();
      return { result };
    },

    createConnection: (options: Named & { encrypted?: boolean }) => {
      const name = connectionName(options);
      if (options.encrypted) throw new Error('This phone has no encrypted databases');
      if (this.#connections.has(name))
        throw new Error(`Connection ${options.database} already exists`);
      this.#connections.set(name, null);
    },

    open: (options: Named) => {
      const name = connectionName(options);
      if (!this.#connections.has(name)) throw new Error(noConnection(options));
      // Opening twice is no error: the first database stays, along with a transaction that it may
      // have open.
      if (this.#connections.get(name)) return;
      const database = new DatabaseSync(this.file(options.database), {
        readOnly: options.readonly ?? false,
      });
      // Changing the journal mode writes to the file, which a read-only connection can't do.
      if (!options.readonly)
        database.exec('PRAGMA journal_mode = WAL; PRAGMA synchronous = NORMAL');
      // SQLite keeps this setting per connection and not in the file, so it is set at each
      // opening.
      database.exec('PRAGMA foreign_keys = ON');
      this.#connections.set(name, database);
    },

    closeConnection: (options: Named) => {
      if (!this.#close(connectionName(options))) throw new Error(noConnection(options));
    },

    beginTransaction: (options: Named) => {
      begin(this.#writable(options));
      return { changes: { changes: 0 } };
    },
    commitTransaction: (options: Named) => {
      commit(this.#writable(options));
      return { changes: { changes: 0 } };
    },
    rollbackTransaction: (options: Named) => {
      rollback(this.#writable(options));
      return { changes: { changes: 0 } };
    },
    isTransactionActive: (options: Named) => ({ result: this.#writable(options).isTransaction }),

    execute: (options: Running & { statements: string }) =>
      this.#change(options, (database) => {
        // Each statement runs before the next one is prepared, because preparing looks up the
        // tables: an INSERT can then use a table that the script has just created.
        for (const statement of splitScript(options.statements)) database.prepare(statement).run();
      }),

    run: (options: Running & { statement: string; values: Value[] }) =>
      this.#change(options, (database) => {
        database.prepare(options.statement).run(...options.values.map(bound));
      }),

    executeSet: (
      options: Running & { set: { statement: string; values: Value[] | Value[][] }[] },
    ) =>
      this.#change(options, (database) => {
        for (const { statement, values } of options.set) {
          const prepared = database.prepare(statement);
          // `[1, 2]` is one row and `[[1, 2], [3, 4]]` is two. An empty list becomes one row
          // without values, so the statement still runs once.
          const rows = (Array.isArray(values[0]) ? values : [values]) as Value[][];
          for (const row of rows) prepared.run(...row.map(bound));
        }
      }),

    query: (options: Named & { statement: string; values: Value[] }) => {
      const rows = this.#open(options)
        .prepare(options.statement)
        .all(...options.values.map(bound)) as Record<string, unknown>[];
      // JSON would write a Uint8Array as an object with the keys "0", "1" and so on, so blobs
      // become plain arrays of bytes.
      for (const row of rows)
        for (const [column, value] of Object.entries(row))
          if (value instanceof Uint8Array) row[column] = [...value];
      return { values: rows };
    },
  };

  /** Returns the path of a database. */
  file(database: string): string {
    return this.device.file(`${database}SQLite.db`);
  }

  override close(): void {
    for (const name of [...this.#connections.keys()]) this.#close(name);
  }

  /**
   * Returns whether the name was known. One that was created but never opened counts too: it has
   * nothing to close and is just removed.
   */
  #close(name: string): boolean {
    const database = this.#connections.get(name);
    // Statements that are not collected yet would keep a closed database locked.
    if (database) rollback(database);
    database?.close();
    return this.#connections.delete(name);
  }

  /**
   * Tells two failures apart: undefined means that nobody created the connection, null that it
   * still has to be opened.
   */
  #open(options: Named): Database {
    const database = this.#connections.get(connectionName(options));
    if (database === undefined) throw new Error(noConnection(options));
    if (!database) throw new Error(`database ${options.database} not opened`);
    return database;
  }

  #writable(options: Named): Database {
    // Leaves out `readonly`, so the name starts with RW. If only RO_notes exists, a change to
    // "notes" fails with "No available connection".
    return this.#open({ database: options.database });
  }

  /**
   * Runs a change. If it fails, it also ends a transaction that was open before, whoever began it.
   */
  #change({ transaction = true, ...options }: Running, work: (database: Database) => void) {
    const database = this.#writable(options);
    // `total_changes()` counts from the opening of the connection, so only the difference belongs
    // to this call: 10 before and 13 after make 3. `lastId` also belongs to the connection, and
    // keeps its earlier value if this call inserts nothing.
    const count = () =>
      database.prepare('SELECT total_changes() AS total, last_insert_rowid() AS lastId').get() as {
        total: number;
        lastId: number;
      };
    const before = count();
    try {
      if (transaction) begin(database);
      work(database);
      if (transaction) commit(database);
    } finally {
      // Does nothing after a commit, as no transaction is left then. With `transaction` false, a
      // failure leaves an open transaction to whoever began it.
      if (transaction) rollback(database);
    }
    const after = count();
    return { changes: { changes: after.total - before.total, lastId: after.lastId, values: [] } };
  }
}

const connectionName = ({ database, readonly }: Named) => `${readonly ? 'RO' : 'RW'}_${database}`;
const noConnection = ({ database }: Named) => `No available connection for database ${database}`;

function begin(database: Database): void {
  if (database.isTransaction) throw new Error('Already in transaction');
  // Takes the write lock right away, so a busy database fails here and not halfway through the
  // work.
  database.exec('BEGIN IMMEDIATE');
}
function commit(database: Database): void {
  if (!database.isTransaction) throw new Error('No transaction active');
  database.exec('COMMIT');
}
function rollback(database: Database): void {
  if (database.isTransaction) database.exec('ROLLBACK');
}

/** Converts a value for the database. Whole numbers stay whole, and don't become 1.0. */
function bound(value: Value) {
  if (typeof value === 'boolean') return value ? 1n : 0n;
  // 3 becomes 3n, while 1.5 and numbers beyond the safe integers stay as they are.
  if (typeof value === 'number' && Number.isSafeInteger(value)) return BigInt(value);
  // `{ type: 'Buffer', data: [1, 2] }` is what a Node Buffer looks like after JSON, and is turned
  // back into bytes.
  if (value && typeof value === 'object') return Uint8Array.from(value.data);
  return value;
}

/**
 * The plugin cuts a script at each ";" that ends a line and runs the first statement of every
 * piece. It takes off what follows "--" in a line, also inside a text.
 */
function splitScript(script: string): string[] {
  const pieces: string[] = [];
  for (const piece of script.replaceAll('end;', 'END;').split(';\n')) {
    const last = pieces.length - 1;
    // The cut also separates the end of a trigger from its body. `BEGIN DELETE FROM a;\nEND;\n`
    // gives `BEGIN DELETE FROM a` and `END`, which are joined again as `BEGIN DELETE FROM a; END`.
    // Lower-case `end;` was raised before, so that it matches here.
    if (piece.trim() === 'END') pieces[last] += '; END';
    else pieces.push(piece);
  }
  // The lines of a piece are trimmed and joined by spaces, without those that are empty or only a
  // comment: `SELECT a\n-- note\nFROM t` becomes `SELECT a FROM t`.
  return pieces
    .map((piece) =>
      piece
        .split('\n')
        .map((line) => line.trim().split('--')[0])
        .filter(Boolean)
        .join(' '),
    )
    .filter((piece) => piece.trim());
}
