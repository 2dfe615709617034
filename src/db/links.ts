import type { LocalId, ServerId } from '@/domain/ids';
import { justAfter } from '@/domain/merge-entry';
import { always, transaction, type Current, type Sql } from './connection';
import { ownInstallIds } from './install';
import { eachItem, editEach, isNumber, plainName, rewriteItems, tableOf, type Item } from './items';
import { listed } from './rows';
import { unlinkedDays } from './schema';

/** A row that got its server id from a push. */
export interface PushedRow {
  table: 'foods' | 'meals';
  localId: LocalId;
  serverId: ServerId;
}
interface Linked {
  id: LocalId;
  server_id: ServerId;
  name: string;
}

async function linkedRows(sql: Sql, items: Item[]) {
  const rows = { foods: new Map<LocalId, Linked>(), meals: new Map<LocalId, Linked>() };
  for (const table of ['foods', 'meals'] as const) {
    const ids = items.filter((item) => tableOf(item) === table).map((item) => item.id);
    const found = await sql.query<Linked>(
      `SELECT id, server_id, name FROM ${table}
       WHERE server_id IS NOT NULL AND id IN (SELECT value FROM json_each(?))`,
      [listed(new Set(ids.filter(isNumber)))],
    );
    for (const row of found) rows[table].set(row.id, row);
  }
  return rows;
}

/**
 * Of two versions of an entry the later one counts. So the version with the link must be later than
 * the one without, but earlier than any change that a person makes to the entry elsewhere.
 */
const linkedEntry = (item: Item): Item =>
  'uuid' in item ? { ...item, updatedAt: justAfter(item.updatedAt) } : item;

/**
 * Adds the server ids of foods to entries and ingredients that were logged before the server knew
 * the food. Entries of earlier versions have no `food_device`; for those only a food counts that
 * was just pushed and has the same name. Call this once after all new foods and meals of a push.
 * Returns how many days and meals have changed.
 */
export const dbLinkDiaryItems = (pushed: PushedRow[], current: Current = always): Promise<number> =>
  transaction(async (sql) => {
    if (!current()) return 0;
    const own = await ownInstallIds(sql);
    const fresh = new Set(pushed.map(({ table, localId }) => `${table} ${localId}`));

    async function edit(lists: Item[][]): Promise<Item[][]> {
      const open = lists
        .flatMap(eachItem)
        .filter((item) => item.food_server_id === null && isNumber(item.id));
      const rows = await linkedRows(sql, open);
      return lists.map((items) => {
        const linked = editEach(items, (item) => {
          const table = tableOf(item);
          const row = isNumber(item.id) && rows[table].get(item.id);
          if (item.food_server_id !== null || !row) return item;
          const mine = item.food_device
            ? own.has(item.food_device)
            : fresh.has(`${table} ${row.id}`) && plainName(item.name) === plainName(row.name);
          if (!mine) return item;
          const { food_device: _here, ...rest } = item;
          return { ...rest, food_server_id: row.server_id } as Item;
        });
        if (linked === items) return items;
        return linked.map((item, place) => (item === items[place] ? item : linkedEntry(item)));
      });
    }
    const live = 'deleted_at IS NULL';
    return (
      (await rewriteItems(sql, {
        table: 'diary',
        where: `${live} AND ${unlinkedDays}`,
        edit,
        resend: true,
      })) +
      (await rewriteItems(sql, {
        table: 'meals',
        where: `${live} AND instr(items, '"food_server_id":null') > 0`,
        edit,
        resend: true,
      }))
    );
  });

/**
 * Removes the server's ids from entries before the data goes to another server, where they would
 * belong to other foods. Entries refer to the local rows instead.
 */
export async function unlinkItems(sql: Sql, installId: string): Promise<void> {
  async function edit(lists: Item[][]): Promise<Item[][]> {
    const serverIds = lists.flatMap(eachItem).map((item) => item.food_server_id);
    const ids = { foods: new Map<ServerId, LocalId>(), meals: new Map<ServerId, LocalId>() };
    for (const table of ['foods', 'meals'] as const)
      for (const row of await sql.query<Linked>(
        `SELECT id, server_id FROM ${table} WHERE server_id IN (SELECT value FROM json_each(?))`,
        [listed(new Set(serverIds.filter(isNumber)))],
      ))
        ids[table].set(row.server_id, row.id);
    return lists.map((items) =>
      editEach(items, (item) => {
        if (typeof item.food_server_id !== 'number') return item;
        const { id: _there, ...rest } = item;
        const id = ids[tableOf(item)].get(item.food_server_id);
        const here = id && { id, food_device: installId };
        return { ...rest, ...here, food_server_id: null } as Item;
      }),
    );
  }
  for (const table of ['diary', 'meals'] as const)
    await rewriteItems(sql, { table, where: `instr(items, '"food_server_id":') > 0`, edit });
}
