import type { Item } from '@/domain/food-ref';
import type { LocalId } from '@/domain/ids';
import { justAfter } from '@/domain/merge-entry';
import { fromJson } from '@/domain/wire';
import type { Sql } from './connection';
import { readParts } from './rows';

export { tableOf, type Item } from '@/domain/food-ref';

interface Rewriting {
  table: 'diary' | 'meals';
  where: string;
  /** Edits some lists. A list that is returned unchanged isn't written. */
  edit(lists: Item[][]): Item[][] | Promise<Item[][]>;
  /**
   * Whether the rows have to be sent again. They get the time right after their own, so that
   * whatever a person has changed elsewhere is later.
   */
  resend?: boolean;
}

interface Row {
  id: number;
  items: string;
  updated_at?: string;
}

/**
 * Edits the entries of many days, or the ingredients of many meals. Returns how many rows have
 * changed.
 */
export async function rewriteItems(
  sql: Sql,
  { table, where, edit, resend }: Rewriting,
): Promise<number> {
  const selection = { table, columns: 'id, items, updated_at', long: ['items'], where };
  const state = resend ? ", updated_at = changed.value ->> 2, sync_status = 'pending'" : '';
  let count = 0;
  for await (const rows of readParts<Row>(sql, selection)) {
    const lists = rows.map((row) => fromJson<Item[]>(row.items, []));
    const edited = await edit(lists);
    const changed = rows.flatMap(({ id, updated_at }, index) =>
      edited[index] === lists[index]
        ? []
        : [[id, JSON.stringify(edited[index]), justAfter(updated_at)]],
    );
    if (!changed.length) continue;
    await sql.run(
      `UPDATE ${table} SET items = changed.value ->> 1${state}
       FROM json_each(?) AS changed WHERE ${table}.id = changed.value ->> 0`,
      [JSON.stringify(changed)],
    );
    count += changed.length;
  }
  return count;
}

/**
 * Edits all entries of a list, and the ingredients of split ones. Returns the same list if nothing
 * has changed.
 */
export function editEach(items: Item[], edit: (item: Item) => Item): Item[] {
  const edited = items.map((item) => {
    const children = '_splitItems' in item && item._splitItems;
    const parts = children && editEach(children, edit);
    return edit(parts && parts !== children ? ({ ...item, _splitItems: parts } as Item) : item);
  });
  return edited.every((item, index) => item === items[index]) ? items : edited;
}

/** Returns a name in the form in which names are compared. */
export const plainName = (name: unknown): string =>
  String(name ?? '')
    .trim()
    .toLowerCase();

export const isNumber = (id: unknown): id is LocalId => typeof id === 'number';

/** Returns the entries, and the ingredients of split ones. */
export const eachItem = (items: Item[]): Item[] =>
  items.flatMap((item) => [item, ...eachItem(('_splitItems' in item && item._splitItems) || [])]);
