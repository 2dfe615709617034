import { isDateKey } from '@/domain/dates';
import { localId, type LocalId } from '@/domain/ids';
import type { DateKey } from '@/domain/records';
import { translate } from '@/i18n';
import { nowIso } from '@/platform/clock';
import { madeNow, serverNowIso } from '@/platform/server-clock';
import type { SqlValue } from '@/platform/sqlite';
import type { Reader, Sql } from './connection';
import { writer } from './rows';

interface Kind<Draft, Saved extends Draft, Wire, Column extends string> {
  table: 'foods' | 'meals';
  columns: readonly Column[];
  toWire(draft: Draft): Wire;
  toColumns(wire: Wire): Record<Column, SqlValue>;
  fromRow(row: Wire): Saved;
  /** Fields that keep their stored value if a record lacks them. */
  kept: readonly (keyof Wire)[];
  /** Corrects changes that only come from the stored row being incomplete. */
  amend?(wire: Wire, stored: Wire): void;
}

/** The operations on foods and meals. Their rows differ only in the columns. */
export function catalogueTable<
  Draft extends { name: string },
  Saved extends Draft,
  Wire,
  Column extends string,
>(kind: Kind<Draft, Saved, Wire, Column>) {
  const { table, columns } = kind;
  const write = writer(table, 'id', ['id', ...columns, 'created_at', 'updated_at', 'sync_status'], {
    once: ['created_at'],
  });
  const selected = [
    'id',
    'server_id',
    ...columns,
    'visibility',
    'usage_count',
    'last_used_at',
    'created_at',
    'updated_at',
  ].join(', ');

  const row = async (sql: Reader, id: LocalId) =>
    (
      await sql.query<Wire>(
        `SELECT ${selected} FROM ${table}
         WHERE id = ? AND (deleted_at IS NULL OR sync_status = 'pending')`,
        [id],
      )
    )[0];

  /** Also returns records that are deleted here but not on the server yet. */
  async function get(sql: Reader, id: LocalId): Promise<Saved | null> {
    const found = await row(sql, id);
    return found ? kind.fromRow(found) : null;
  }

  async function save(sql: Sql, id: LocalId | null, wire: Wire): Promise<Saved | null> {
    const state = {
      id,
      created_at: madeNow(),
      updated_at: serverNowIso(),
      sync_status: 'pending',
    };
    const { statement, values } = write([
      { ...kind.toColumns(wire), ...state } as Record<Column | keyof typeof state, SqlValue>,
    ]);
    const { lastId } = await sql.run(statement, values);
    return get(sql, id ?? localId(lastId));
  }

  const create = async (sql: Sql, draft: Draft) => (await save(sql, null, kind.toWire(draft)))!;

  return {
    selected,
    get,
    create,
    async update(sql: Sql, id: LocalId, draft: Draft): Promise<Saved | null> {
      const stored = await row(sql, id);
      if (!stored) return null;
      const wire = kind.toWire(draft);
      for (const field of kind.kept) if (wire[field] === undefined) wire[field] = stored[field];
      kind.amend?.(wire, stored);
      return save(sql, id, wire);
    },
    /** A copy belongs to the person: it is no favourite, and has no source. */
    async copy(sql: Sql, id: LocalId): Promise<Saved> {
      const original = await get(sql, id);
      if (!original)
        throw new Error(
          translate(table === 'foods' ? 'errors.food_not_found' : 'errors.meal_not_found'),
        );
      const copy: Draft & Record<string, unknown> = {
        ...original,
        name: `${original.name} (copy)`,
      };
      for (const field of [
        'favorite',
        'source_app',
        'source_external_id',
        'source_url',
        'import_warnings',
      ])
        delete copy[field];
      return create(sql, copy);
    },
    /** The row is kept until the server knows that it was deleted. */
    remove: (sql: Sql, id: LocalId) =>
      sql.run(
        `UPDATE ${table} SET deleted_at = datetime('now'), updated_at = ?, sync_status = 'pending'
         WHERE id = ?`,
        [serverNowIso(), id],
      ),
    /** Counts a use. That alone doesn't need to be sent. */
    use: (sql: Sql, id: LocalId, date: DateKey) =>
      sql.run(
        `UPDATE ${table} SET usage_count = usage_count + 1,
           last_used_at = max(coalesce(last_used_at, ''), ?) WHERE id = ?`,
        [isDateKey(date) ? date : nowIso().slice(0, 10), id],
      ),
  };
}

/** Sorts the newest first, as the lists of foods and meals do. */
export const newestFirst = <Row extends { created_at?: string }>(rows: Row[]): Row[] =>
  rows.reverse().sort((a, b) => {
    const [one, other] = [a.created_at ?? '', b.created_at ?? ''];
    return one === other ? 0 : one < other ? 1 : -1;
  });
