import {
  clearEncryptionSecret,
  closeStaleConnections,
  openDatabase,
  type Connection,
} from '@/platform/sqlite';
import { migrateLocalDb } from './migrate';

const NAME = 'zelvora_local';

/** What an operation may do with the database. */
export type Sql = Pick<Connection, 'execute' | 'query' | 'run' | 'runAll'>;

let opening: Promise<Connection> | undefined;
let last: Promise<unknown> = Promise.resolve();

async function openLocalDb(): Promise<Connection> {
  console.log('[db-native] Opening SQLite database...');
  await clearEncryptionSecret().catch(() => {});
  const attempt = async () => {
    await closeStaleConnections(NAME);
    const connection = await openDatabase(NAME);
    await migrateLocalDb(connection);
    console.log('[db-native] SQLite ready');
    return connection;
  };
  try {
    return await attempt();
  } catch (error) {
    console.warn('[db-native] first open failed, trying once more:', (error as Error).message);
  }
  try {
    return await attempt();
  } catch (error) {
    console.error('[db-native] Failed to open SQLite database:', error);
    throw error;
  }
}

/**
 * The only way to the database. Work on its one connection runs one after the other, each in a
 * transaction: what is read is still true when it is written, and half of it is never kept.
 * Never call it from inside `work`: it would wait for itself.
 */
export function transaction<Result>(work: (sql: Sql) => Promise<Result>): Promise<Result> {
  const run = last.then(async () => {
    const connection = await (opening ??= openLocalDb());
    await connection.begin();
    try {
      const result = await work(connection);
      await connection.commit();
      return result;
    } catch (error) {
      await connection.rollback().catch(() => {});
      throw error;
    }
  });
  last = run.catch(() => {});
  return run;
}
