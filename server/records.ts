import { categoriesAfter, type StoredCategories } from '@/domain/categories';
import { madeAt, randomDigitsOf } from '@/domain/made-at';
import { knownAgain } from '@/domain/restore';
import type { Sql } from './database';
import { readSent, timeOf } from './input';
import { blankRecords, recordShapes, type RecordTable } from './shapes';
import { serverTime, stamp, type Clock } from './times';
import { toJson } from './to-json';

interface Row {
  id: number;
  owner: number;
  record: string;
  visibility: string;
  shared_with: string;
  created_at: string;
  updated_at: number;
  deleted_at: number | null;
  changed_at: number;
}
export type StoredRecord = Record<string, unknown> & { id: number; deleted_at: string | null };

/** Returns a row as clients get it: the same for lists, single reads, pushes and pulls. */
export function wire(row: Row): StoredRecord {
  return {
    id: row.id,
    ...JSON.parse(row.record),
    visibility: row.visibility,
    created_at: row.created_at,
    updated_at: stamp(row.updated_at),
    deleted_at: row.deleted_at && stamp(row.deleted_at),
  };
}

/**
 * Returns a record without what tells how often, when and how gladly its owner eats it. The
 * ingredients of a meal are copies of whole foods, so they say it, too.
 */
function withoutHabits<Eaten extends Record<string, unknown>>(record: Eaten): Eaten {
  const { usage_count: _, last_used_at: __, favorite: ___, ...rest } = record;
  if (Array.isArray(rest.items)) Object.assign(rest, { items: rest.items.map(withoutHabits) });
  return rest as unknown as Eaten;
}

/**
 * Devices recognise a record by the text of this time, so it stays exactly as the device that made
 * the record wrote it.
 */
const madeOf = ({ created_at }: Record<string, unknown>, now: number): string =>
  Number.isNaN(timeOf(created_at)) ? madeAt(stamp(now), Math.random()) : String(created_at);

const later = (a: unknown, b: unknown) => (String(a ?? '') > String(b ?? '') ? a : b) ?? null;

/** `$.field` stands for a field of the record. */
const condition = (where: string) => where.replace(/\$\.(\w+)/g, "json_extract(record, '$$.$1')");

/** Foods, meals, activity and fasts of everybody: the later change of a record wins. */
export class Records {
  constructor(
    readonly sql: Sql,
    readonly table: RecordTable,
  ) {}

  /** `where` is a condition on the row, `$.field` a field of the record. */
  list(owner: number, where = 'TRUE', ...values: (string | number)[]): StoredRecord[] {
    return this.sql
      .all<Row>(
        `SELECT * FROM ${this.table} WHERE owner = ? AND deleted_at IS NULL
         AND ${condition(where)} ORDER BY id`,
        owner,
        ...values,
      )
      .map(wire);
  }

  get(owner: number, id: number): StoredRecord | undefined {
    const row = this.#row(owner, id);
    return row && !row.deleted_at ? wire(row) : undefined;
  }

  /**
   * Returns the record that an earlier request with this key has made, even if it is deleted by
   * now.
   */
  known(owner: number, key: unknown): StoredRecord | undefined {
    if (typeof key !== 'string' || !key) return undefined;
    const made = this.sql.get<{ id: number }>(
      'SELECT id FROM client_keys WHERE owner = ? AND table_name = ? AND key = ?',
      owner,
      this.table,
      key,
    );
    return made && this.#wire(owner, made.id);
  }

  /**
   * Finds a record that this phone sends for the first time, but that another phone or an
   * import has already brought. People who move to another server often bring the same records
   * several times. Records that this phone has sent before are left out, and so are deleted ones:
   * a phone that joins an account loses nothing.
   */
  recognise(owner: number, row: Record<string, unknown>): StoredRecord | undefined {
    const { client_key, created_at } = row;
    if (typeof client_key !== 'string' || typeof created_at !== 'string') return undefined;
    // In earlier versions, all foods of an import were created at the same time.
    const byName = !randomDigitsOf(created_at);
    const there = this.sql.all<Row & { is_theirs: number }>(
      `SELECT row.*, EXISTS (SELECT 1 FROM client_keys
         WHERE owner = ?1 AND table_name = ?2 AND id = row.id AND key LIKE ?3 || ':%') AS is_theirs
       FROM ${this.table} AS row WHERE owner = ?1 AND created_at = ?4 AND deleted_at IS NULL
         ${byName ? "AND record ->> '$.name' IS ?5" : ''}`,
      owner,
      this.table,
      client_key.split(':')[0]!,
      created_at,
      ...(byName ? [row.name == null ? null : String(row.name)] : []),
    );
    const alike = there.filter((one) => knownAgain([wire(one)])(row));
    const isSame = (one: Row) =>
      alike.length === 1 || this.#isUnchanged(JSON.parse(one.record), row);
    const same = alike.find((one) => !one.is_theirs && isSame(one));
    if (!same) return undefined;
    this.remember(owner, client_key, same.id);
    return wire(same);
  }

  /** Returns a record of this owner, even if it is deleted. */
  find(owner: number, id: unknown): StoredRecord | undefined {
    const row = typeof id === 'number' ? this.#row(owner, id) : undefined;
    return row && wire(row);
  }

  remember(owner: number, key: unknown, id: number): void {
    if (typeof key !== 'string' || !key) return;
    this.sql.run(
      'INSERT OR REPLACE INTO client_keys (owner, table_name, key, id) VALUES (?, ?, ?, ?)',
      owner,
      this.table,
      key,
      id,
    );
  }

  /**
   * Makes a record. With `id` it gets back an id that it had before, unless another record has that
   * by now.
   */
  create(
    owner: number,
    body: Record<string, unknown>,
    clock: Clock,
    { visibility = 'private', id: formerId }: { visibility?: string; id?: unknown } = {},
  ) {
    const fields = Object.entries(this.#fields(body)).filter(([, value]) => value !== null);
    const at = serverTime(body.updated_at as string, clock);
    const { id } = this.sql.run(
      `INSERT INTO ${this.table}
         (id, owner, record, visibility, created_at, updated_at, deleted_at, changed_at)
       VALUES (?, ?, ?, ?, ?, ?, ?, ?)`,
      this.#isFree(formerId, clock.now) ? formerId : null,
      owner,
      toJson({ ...blankRecords[this.table], ...Object.fromEntries(fields) }),
      visibility,
      madeOf(body, clock.now),
      at,
      body.deleted_at ? at : null,
      clock.now,
    );
    this.remember(owner, body.client_key, id);
    return this.#wire(owner, id);
  }

  /**
   * Changes a record or deletes it, unless a later change is there already. How often and when it
   * was last used only ever grows.
   */
  change(owner: number, id: number, body: Record<string, unknown>, clock: Clock) {
    const row = this.#row(owner, id);
    if (!row || (row.deleted_at && body.deleted_at === undefined)) return undefined;
    const before = JSON.parse(row.record);
    if (!before) return { won: false, row: wire(row) };
    const fields = this.#fields(body, before);
    const at = serverTime(body.updated_at as string, clock);
    const won = at >= row.updated_at;
    const after = { ...before, ...(won && fields) };
    if ('usage_count' in fields)
      after.usage_count = Math.max(Number(before.usage_count ?? 0), Number(fields.usage_count));
    if ('last_used_at' in fields)
      after.last_used_at = later(before.last_used_at, fields.last_used_at);
    this.#put(row, {
      record: toJson(after),
      updated_at: won ? at : row.updated_at,
      deleted_at: won ? (body.deleted_at ? (row.deleted_at ?? at) : null) : row.deleted_at,
      changed_at: clock.now,
    });
    return { won, row: this.#wire(owner, id) };
  }

  remove = (owner: number, id: number, clock: Clock) =>
    this.change(owner, id, { deleted_at: 'now' }, clock);

  /** Notes that a record was used. This never wins over an edit. */
  use(owner: number, id: number, date: string, now: number): boolean {
    const row = this.#row(owner, id);
    if (!row || row.deleted_at) return false;
    const record = JSON.parse(row.record);
    record.usage_count = Number(record.usage_count ?? 0) + 1;
    record.last_used_at = later(record.last_used_at, date);
    this.#put(row, { ...row, record: JSON.stringify(record), changed_at: now });
    return true;
  }

  share(owner: number, id: number, visibility: string, people: number[], now: number): boolean {
    const { changes } = this.sql.run(
      `UPDATE ${this.table} SET visibility = ?, shared_with = ?, changed_at = ?
       WHERE owner = ? AND id = ? AND deleted_at IS NULL`,
      visibility,
      JSON.stringify(people),
      now,
      owner,
      id,
    );
    return changes > 0;
  }

  /**
   * Shares all records that `where` is true for. Those that are shared in this way already stay
   * unchanged, so that nobody has to fetch them again.
   */
  shareAll(owner: number, where: string, visibility: string, people: number[], now: number): void {
    this.sql.run(
      `UPDATE ${this.table} SET visibility = ?1, shared_with = ?2, changed_at = ?3
       WHERE owner = ?4 AND deleted_at IS NULL AND ${condition(where)}
       AND (visibility <> ?1 OR shared_with <> ?2)`,
      visibility,
      JSON.stringify(people),
      now,
      owner,
    );
  }

  /** Returns what other people share with this one, with the owners' names. */
  shared(owner: number, id?: number): StoredRecord[] {
    return this.sql
      .all<Row & { name: string }>(
        `SELECT row.*, coalesce(nickname, full_name, username) AS name
         FROM ${this.table} row JOIN accounts ON accounts.id = row.owner
         WHERE owner <> ?1 AND deleted_at IS NULL AND (?2 = 0 OR row.id = ?2)
         AND (visibility = 'group' OR visibility = 'specific'
           AND EXISTS (SELECT 1 FROM json_each(shared_with) WHERE value = ?1))`,
        owner,
        id ?? 0,
      )
      .map((row) => ({ ...withoutHabits(wire(row)), _shared_by: row.name }));
  }

  changedSince(owner: number, since: number): StoredRecord[] {
    return this.sql
      .all<Row>(`SELECT * FROM ${this.table} WHERE owner = ? AND changed_at > ?`, owner, since)
      .map(wire);
  }

  /** Deletes all records. Their ids stay, so that every device hears of it and none brings one back. */
  erase(owner: number, now: number): void {
    this.sql.run(
      `UPDATE ${this.table} SET record = 'null', deleted_at = ?1, changed_at = ?1 WHERE owner = ?2`,
      now,
      owner,
    );
  }

  /** Returns the fields of a record that a request contains. */
  #fields(body: Record<string, unknown>, before?: StoredCategories): Record<string, unknown> {
    const fields: Record<string, unknown> & StoredCategories = readSent(
      body,
      recordShapes[this.table],
    );
    if (this.table !== 'foods') return fields;
    const { category, categories, ...otherFields } = fields;
    const known = before?.categories ?? [before?.category ?? ''];
    return { ...otherFields, ...categoriesAfter({ category, categories }, known) };
  }

  #isUnchanged(record: Record<string, unknown>, body: Record<string, unknown>): boolean {
    const fields = Object.entries(this.#fields(body, record));
    return fields.every(([key, value]) => toJson(value ?? null) === toJson(record[key] ?? null));
  }

  /**
   * Returns whether a new record can have this id. An id from the future can't be used, because the
   * server would give it to another record later.
   */
  #isFree = (id: unknown, now: number): id is number =>
    Number.isSafeInteger(id) &&
    Number(id) > 0 &&
    Number(id) <= now &&
    !this.sql.get(`SELECT 1 FROM ${this.table} WHERE id = ?`, Number(id));

  #row(owner: number, id: number): Row | undefined {
    return this.sql.get<Row>(`SELECT * FROM ${this.table} WHERE owner = ? AND id = ?`, owner, id);
  }
  #wire = (owner: number, id: number) => wire(this.#row(owner, id)!);

  #put(row: Row, next: Pick<Row, 'record' | 'updated_at' | 'deleted_at' | 'changed_at'>): void {
    if (
      next.record === row.record &&
      next.deleted_at === row.deleted_at &&
      next.updated_at === row.updated_at
    )
      return;
    this.sql.run(
      `UPDATE ${this.table} SET record = ?, updated_at = ?, deleted_at = ?, changed_at = ? WHERE id = ?`,
      next.record,
      next.updated_at,
      next.deleted_at,
      next.changed_at,
      row.id,
    );
  }
}
