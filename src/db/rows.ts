import type { SqlValue, Statement } from '@/platform/sqlite';
import type { Reader } from './connection';

interface Exceptions<Column> {
  /** Columns that are written only if the row is new. */
  once?: Column[];
  /** The SQL condition for existing rows that stay as they are. */
  unless?: string;
}

/**
 * Returns a function that writes any number of rows in one statement. On a phone that is many times
 * faster than one statement for each. Only the columns named here reach the SQL. A row that exists
 * already, by its `key`, gets the new values, and a row without an `id` is new.
 */
export function writer<Column extends string>(
  table: string,
  key: string,
  columns: readonly Column[],
  { once = [], unless }: Exceptions<Column> = {},
): (rows: Record<Column, SqlValue>[]) => Statement {
  const fixed: string[] = [...key.split(', '), ...once];
  const changed = columns.filter((column) => !fixed.includes(column));
  const statement = `INSERT INTO ${table} (${columns.join(', ')})
    WITH sent (one) AS MATERIALIZED (SELECT value FROM json_each(?))
    SELECT ${columns.map((_, index) => `one ->> ${index}`).join(', ')} FROM sent WHERE true
    ON CONFLICT (${key}) DO UPDATE SET
    ${changed.map((column) => `${column} = excluded.${column}`).join(', ')}
    ${unless ? `WHERE NOT (${unless})` : ''}`;
  return (rows) => ({
    statement,
    values: [JSON.stringify(rows.map((row) => columns.map((column) => row[column])))],
  });
}

/**
 * Makes a list for `IN (SELECT value FROM json_each(?))`, because SQLite accepts only a limited
 * number of single values.
 */
export const listed = (values: Iterable<unknown>): string => JSON.stringify([...values]);

interface Selection {
  table: string;
  columns: string;
  /** The columns that can be long. */
  long: string[];
  where: string;
  values?: SqlValue[];
}

/** In bytes, before the answer is encoded. The phone's shell can't pass much more at once. */
const PART = 3_000_000;

/** Reads all rows that meet a condition, ordered by id, some megabytes at a time. */
export async function* readParts<Row>(
  sql: Reader,
  { table, columns, long, where, values = [] }: Selection,
): AsyncGenerator<Row[]> {
  const size = ['400', ...long.map((column) => `coalesce(octet_length(${column}), 0)`)].join(' + ');
  const parts = await sql.query<{ first: number; last: number }>(
    `SELECT min(id) AS first, max(id) AS last FROM
       (SELECT id, sum(${size}) OVER (ORDER BY id) AS size FROM ${table} WHERE ${where})
     GROUP BY size / ${PART} ORDER BY first`,
    values,
  );
  for (const { first, last } of parts)
    yield await sql.query<Row>(
      `SELECT ${columns} FROM ${table} WHERE ${where} AND id BETWEEN ? AND ? ORDER BY id`,
      [...values, first, last],
    );
}

export async function readMany<Row>(sql: Reader, selection: Selection): Promise<Row[]> {
  const rows: Row[][] = [];
  for await (const part of readParts<Row>(sql, selection)) rows.push(part);
  return rows.flat();
}
