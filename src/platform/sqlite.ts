import { CapacitorSQLite, SQLiteConnection } from '@capacitor-community/sqlite';

export type SqlValue = string | number | null;
export interface Statement {
  statement: string;
  values: SqlValue[];
}

/** The one connection to the phone's database, in the words the rest of the client uses. */
export interface Connection {
  /** A script without values. */
  execute(script: string): Promise<void>;
  query<Row>(statement: string, values?: SqlValue[]): Promise<Row[]>;
  run(statement: string, values?: SqlValue[]): Promise<{ changes: number; lastId: number }>;
  /** Many statements in one call to the phone. */
  runAll(statements: Statement[]): Promise<void>;
  begin(): Promise<void>;
  commit(): Promise<void>;
  rollback(): Promise<void>;
}

const service = new SQLiteConnection(CapacitorSQLite);

/** The plugin opens a transaction of its own unless told otherwise; ours come from `begin`. */
const OWN_TRANSACTION = false;

export async function openDatabase(name: string): Promise<Connection> {
  const database = await service.createConnection(name, false, 'no-encryption', 1, false);
  await database.open();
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
    async begin() {
      await database.beginTransaction();
    },
    async commit() {
      await database.commitTransaction();
    },
    async rollback() {
      await database.rollbackTransaction();
    },
  };
}

/** Connections that an earlier page left open in the shell. */
export async function closeStaleConnections(name: string): Promise<void> {
  await service.checkConnectionsConsistency().catch(() => {});
  await service.closeConnection(name, true).catch(() => {});
  await service.closeConnection(name, false).catch(() => {});
}

export const clearEncryptionSecret = () => service.clearEncryptionSecret();
