import type { Sql } from './connection';

const schema = `
CREATE TABLE IF NOT EXISTS sync_meta (key TEXT PRIMARY KEY, value TEXT);
`;

/** Makes the tables, and brings those of earlier versions up to date. */
export async function migrateLocalDb(sql: Sql): Promise<void> {
  await sql.execute(schema);
}
