import { CapacitorSQLite, SQLiteConnection } from '@capacitor-community/sqlite';

export type SqlValue = string | number | null;
export interface Statement {
  statement: string;
  values: SqlValue[];
}

/** What an operation may do with the database. Each call is a message to the phone's shell. */
export interface Sql {
  /** A script without values; every statement ends its line. */
  execute(script: string): Promise<void>;
  query<Row>(statement: string, values?: SqlValue[]): Promise<Row[]>;
  run(statement: string, values?: SqlValue[]): Promise<{ changes: number; lastId: number }>;
  /** Several statements in one message. */
  runAll(statements: Statement[]): Promise<void>;
}

/** The one connection to the phone's database, in the words the rest of the client uses. */
export interface Connection extends Sql {
  /** All of the work or nothing of it. */
  atomically<Result>(work: () => Promise<Result>): Promise<Result>;
}

const service = new SQLiteConnection(CapacitorSQLite);

/** The plugin opens a transaction of its own unless told otherwise; ours come from `atomically`. */
const OWN_TRANSACTION = false;

export async function openDatabase(name: string): Promise<Connection> {
  const database = await service.createConnection(name, false, 'no-encryption', 1, false);
  await database.open();
  const rollback = () => database.rollbackTransaction();
  return {
    async execute(script) {
      await database.execute(script, OWN_TRANSACTION);
    },
    async query<Row>(statement: string, values: SqlValue[] = []) {
      return ((await database.query(statement, values)).values ?? []) as Row[];
    },
    async run(statement, values = []) {
      const { changes } = await database.run(statement, values, OWN_TRANSACTION);
      return { changes: changes?.changes ?? 0, lastId: changes?.lastId ?? 0 };
    },
    async runAll(statements) {
      if (statements.length) await database.executeSet(statements, OWN_TRANSACTION);
    },
    async atomically(work) {
      // A transaction that a failed rollback left open would refuse every later one.
      await database.beginTransaction().catch(async () => {
        await rollback();
        await database.beginTransaction();
      });
      try {
        const result = await work();
        await database.commitTransaction();
        return result;
      } catch (error) {
        await rollback().catch(() => {});
        throw error;
      }
    },
  };
}

/** Connections that an earlier page left open in the shell. */
export async function closeStaleConnections(name: string): Promise<void> {
  await service.checkConnectionsConsistency().catch(() => {});
  await service.closeConnection(name, true).catch(() => {});
  await service.closeConnection(name, false).catch(() => {});
}

/** Closes every connection too. */
export const clearEncryptionSecret = () => service.clearEncryptionSecret();
