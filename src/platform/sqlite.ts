import { CapacitorSQLite, SQLiteConnection } from '@capacitor-community/sqlite';

export type SqlValue = string | number | null;
export interface Statement {
  statement: string;
  values: SqlValue[];
}

/** The database within an operation. Each call is a message to the phone's shell. */
export interface Sql {
  /** Runs a script without values. Each statement has to end at the end of a line. */
  execute(script: string): Promise<void>;
  query<Row>(statement: string, values?: SqlValue[]): Promise<Row[]>;
  run(statement: string, values?: SqlValue[]): Promise<{ changes: number; lastId: number }>;
  /** Runs several statements with one message. */
  runAll(statements: Statement[]): Promise<void>;
}

/** The only connection to the phone's database. */
export interface Connection extends Sql {
  /** Runs some work in a transaction, so that all of it is written or nothing. */
  atomically<Result>(work: () => Promise<Result>): Promise<Result>;
}

const service = new SQLiteConnection(CapacitorSQLite);

/** Keeps the plugin from opening its own transaction for each statement. */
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
      // If an earlier rollback has failed, its transaction is still open and would block all others.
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

/** Closes connections that an earlier page has left open in the shell. */
export async function closeStaleConnections(name: string): Promise<void> {
  await service.checkConnectionsConsistency().catch(() => {});
  await service.closeConnection(name, true).catch(() => {});
  await service.closeConnection(name, false).catch(() => {});
}

/** This also closes all connections. */
export const clearEncryptionSecret = () => service.clearEncryptionSecret();
