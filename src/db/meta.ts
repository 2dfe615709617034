import { dbClockOffset, useClockOffset } from './clock';
import { read, transaction, type Reader, type Sql } from './connection';

/**
 * Reads a value that isn't part of the user's data, such as the time of the last sync. An empty
 * value counts as none.
 */
export async function getMetaIn(sql: Reader, key: string): Promise<string | null> {
  const [row] = await sql.query<{ value: string | null }>(
    'SELECT value FROM sync_meta WHERE key = ?',
    [key],
  );
  return row?.value || null;
}

export const setMetaIn = (sql: Sql, key: string, value: string): Promise<unknown> =>
  sql.run(
    `INSERT INTO sync_meta (key, value) VALUES (?, ?)
     ON CONFLICT (key) DO UPDATE SET value = excluded.value`,
    [key, value],
  );

export const getMeta = (key: string) => read((sql) => getMetaIn(sql, key));
export const setMeta = (key: string, value: string) =>
  transaction((sql) => setMetaIn(sql, key, value));

export async function dbSetClockOffset(measured: number): Promise<void> {
  if (useClockOffset(measured)) await setMeta('clock_offset_ms', String(dbClockOffset()));
}
