import {
  clearEncryptionSecret,
  closeStaleConnections,
  openDatabase,
  type Connection,
  type Sql,
} from '@/platform/sqlite';
import { startClock } from './clock';
import { noteUse } from './in-use';
import { migrateLocalDb } from './migrate';

export type { Sql };
export type Reader = Pick<Sql, 'query'>;

/** Whether work for the server is still wanted. It is checked before the work writes anything. */
export type Current = () => boolean;
export const always: Current = () => true;

const NAME = 'zelvora_local';

/** Entries of earlier versions, which encrypted the database. */
const ENCRYPTION_KEYS = ['zv:db_encrypted', 'zv:db_secret', 'zv:db_encryption_pending'];

let opening: Promise<Connection> | undefined;
let last: Promise<unknown> = Promise.resolve();
/** Tells the running operation that another one is waiting. */
let onWaiting: (() => void) | undefined;

async function reopen(): Promise<Connection> {
  await closeStaleConnections(NAME);
  return openDatabase(NAME);
}

async function openLocalDb(): Promise<Connection> {
  console.log('[db-native] Opening SQLite database...');
  const attempt = async () => {
    const connection = await reopen();
    await migrateLocalDb(connection);
    await startClock(connection);
    return connection;
  };
  let connection: Connection;
  try {
    connection = await attempt().catch((error: Error) => {
      console.warn('[db-native] first open failed, trying once more:', error.message);
      return attempt();
    });
    // The database could be opened, so nothing needs the secret any more.
    if (ENCRYPTION_KEYS.some((key) => localStorage.getItem(key) !== null)) {
      await clearEncryptionSecret().catch(() => {});
      connection = await reopen();
      for (const key of ENCRYPTION_KEYS) localStorage.removeItem(key);
    }
  } catch (error) {
    console.error('[db-native] Failed to open SQLite database:', error);
    throw error;
  }
  console.log('[db-native] SQLite ready');
  return connection;
}

/**
 * Runs one operation at a time on the only connection. An operation may wait for nothing but the
 * database, because all others wait for it. If it waited for another operation, neither would ever
 * end, so that is an error.
 */
async function hold<Result>(
  connection: Connection,
  work: (sql: Sql) => Promise<Result>,
): Promise<Result> {
  let over = false;
  let running = 0;
  const counted = async <Answer>(call: () => Promise<Answer>): Promise<Answer> => {
    if (over) throw new Error('This database operation has ended.');
    running++;
    return call().finally(() => running--);
  };
  const sql: Sql = {
    execute: (script) => counted(() => connection.execute(script)),
    query: (statement, values) => counted(() => connection.query(statement, values)),
    run: (statement, values) => counted(() => connection.run(statement, values)),
    runAll: (statements) => counted(() => connection.runAll(statements)),
  };
  try {
    return await new Promise<Result>((resolve, reject) => {
      const stuck = new Error('A database operation waits for something else than the database.');
      onWaiting = () => setTimeout(() => !running && reject(stuck));
      work(sql).then(resolve, reject);
    });
  } finally {
    over = true;
    onWaiting = undefined;
  }
}

function inTurn<Result>(work: (connection: Connection) => Promise<Result>): Promise<Result> {
  onWaiting?.();
  const run = last.then(async () => work(await (opening ??= openLocalDb())));
  const isOver = noteUse();
  last = run.catch(() => {}).then(isOver);
  return run;
}

/**
 * Rewrites the file without deleted data. Free pages and the log beside the file would otherwise
 * still contain it.
 */
export const compact = (): Promise<void> =>
  inTurn(async (connection) => {
    await connection.execute('VACUUM');
    await connection.query('PRAGMA wal_checkpoint(TRUNCATE)');
  });

/** Writes everything or nothing. What `work` has read is still true when it writes. */
export const transaction = <Result>(work: (sql: Sql) => Promise<Result>): Promise<Result> =>
  inTurn((connection) => connection.atomically(() => hold(connection, work)));

/** For work that only reads. It is faster than a transaction, and nobody writes meanwhile either. */
export const read = <Result>(work: (sql: Reader) => Promise<Result>): Promise<Result> =>
  inTurn((connection) => hold(connection, work));
