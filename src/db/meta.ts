import { transaction } from './connection';

export const getMeta = (key: string): Promise<string | null> =>
  transaction(async (sql) => {
    const [row] = await sql.query<{ value: string | null }>(
      'SELECT value FROM sync_meta WHERE key = ?',
      [key],
    );
    return row?.value ?? null;
  });

export const setMeta = (key: string, value: string): Promise<unknown> =>
  transaction((sql) =>
    sql.run(
      'INSERT INTO sync_meta (key, value) VALUES (?, ?) ON CONFLICT(key) DO UPDATE SET value = excluded.value',
      [key, value],
    ),
  );
