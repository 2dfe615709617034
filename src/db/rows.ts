import type { SqlValue, Statement } from '@/platform/sqlite';
import type { Reader } from './connection';

interface Exceptions<Column> {
  /** Columns that only a new row takes. */
  once?: Column[];
  /** Which of the rows that are there already stay as they are. */
  unless?: string;
}

/**
 * Writes any number of rows of a table in one statement, which is many times faster on a phone than
 * a statement each. The columns are fixed here: whatever else a row holds never reaches the SQL.
 * A row that is there already, by its `key`, takes the new values; one whose `id` is null is new.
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

/** A list for `IN (SELECT value FROM json_each(?))`: SQLite takes only so many single values. */
export const listed = (values: Iterable<unknown>): string => JSON.stringify([...values]);

interface Selection {
  table: string;
  columns: string;
  /** The columns that can make a row long. */
  long: string[];
  where: string;
  values?: SqlValue[];
}

/** Bytes in one answer, before they are quoted: the phone's shell refuses to carry many more. */
const PART = 3_000_000;

/** All rows that meet a condition by their id, some megabytes at a time. */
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
