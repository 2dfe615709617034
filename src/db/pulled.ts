import { categoriesAfter } from '@/domain/categories';
import type { LocalId, ServerId } from '@/domain/ids';
import {
  ACTIVITY_COLUMNS,
  FAST_COLUMNS,
  FOOD_COLUMNS,
  MEAL_COLUMNS,
  activityColumns,
  fastColumns,
  foodColumns,
  fromJson,
  mealColumns,
  serverIngredient,
  toJson,
  type WireActivity,
  type WireFast,
  type WireFood,
  type WireMeal,
} from '@/domain/wire';
import { madeNow } from '@/platform/server-clock';
import type { SqlValue } from '@/platform/sqlite';
import { always, transaction, type Current, type Sql } from './connection';
import { forgetFoods } from './foods';
import { listed, writer } from './rows';

/** Rows from the server that weren't stored. */
export interface Applied<Row> {
  /** These rows were changed here, and the server doesn't have the change yet. The next push sends it. */
  unsent: Row[];
  /** These rows can't be stored, because they lack a name or an id. */
  unfit: Row[];
}

interface ReceivedRow {
  id?: number;
  created_at?: string | null;
  updated_at?: string;
  deleted_at?: string | null;
}
export interface KnownRow {
  id: LocalId;
  server_id: ServerId;
  created_at: string | null;
  deleted_at: string | null;
  sync_status: string;
  usage_count: number;
  last_used_at: string | null;
  categories: string | null;
}
type Cells = Record<string, SqlValue>;

const USAGE = ['usage_count', 'last_used_at'];

const takes = (table: string, columns: readonly string[]) =>
  writer<string>(table, 'id', [
    'id',
    'server_id',
    'created_at',
    'updated_at',
    'deleted_at',
    'sync_status',
    ...columns,
  ]);

/** Usage counts never go down, so the higher count and the later day are kept. */
const usage = (sent: WireFood | WireMeal, known?: KnownRow): Cells => ({
  usage_count: Math.max(sent.usage_count ?? 0, known?.usage_count ?? 0),
  last_used_at: [sent.last_used_at, known?.last_used_at].map((day) => day || '').sort()[1] || null,
});

/** How to turn a record of the server or of a backup into a row of each table. */
export const pulledTables = {
  foods: {
    needs: 'name',
    known: [...USAGE, 'categories'],
    write: takes('foods', [...FOOD_COLUMNS, ...USAGE]),
    cells(food: WireFood, known?: KnownRow): Cells {
      const columns = foodColumns(food);
      // Earlier versions of the server send only the first category.
      if (columns.categories === null && known?.categories) {
        const before = fromJson<string[]>(known.categories, []);
        const { categories } = categoriesAfter({ category: columns.category }, before);
        columns.categories = toJson(categories, []);
      }
      return Object.assign(columns, usage(food, known));
    },
  },
  meals: {
    needs: 'name',
    known: [...USAGE, 'categories'],
    write: takes('meals', [...MEAL_COLUMNS, ...USAGE]),
    cells(meal: WireMeal, known?: KnownRow): Cells {
      const columns = mealColumns(meal, serverIngredient);
      return {
        ...columns,
        ...usage(meal, known),
        categories: columns.categories ?? known?.categories ?? null,
      };
    },
  },
  activity_log: {
    needs: 'date',
    known: [],
    write: takes('activity_log', ACTIVITY_COLUMNS),
    cells: (entry: WireActivity): Cells => activityColumns(entry),
  },
  fasts: {
    needs: 'start_at',
    known: [],
    write: takes('fasts', FAST_COLUMNS),
    cells: (fast: WireFast): Cells => fastColumns(fast),
  },
};
export type PulledTable = keyof typeof pulledTables;
export type PulledRow<Table extends PulledTable> = Parameters<
  (typeof pulledTables)[Table]['cells']
>[0];

async function apply<Row extends ReceivedRow>(
  sql: Sql,
  table: PulledTable,
  rows: Row[],
): Promise<Applied<Row>> {
  const { needs, known: more, write, cells } = pulledTables[table];
  const wanted = ['id', 'server_id', 'created_at', 'deleted_at', 'sync_status', ...more];
  const found = await sql.query<KnownRow>(
    `SELECT ${wanted.join(', ')} FROM ${table}
     WHERE server_id IN (SELECT value FROM json_each(?))`,
    [listed(rows.map((row) => row.id))],
  );
  const known = new Map<unknown, KnownRow>(found.map((row) => [row.server_id, row]));
  const applied: Applied<Row> = { unsent: [], unfit: [] };
  const taken: Cells[] = [];
  for (const row of rows) {
    const here = known.get(row.id);
    const columns = cells(row as never, here);
    const { deleted_at = null } = row;
    // For records that were deleted for good, the server sends only the id.
    if (deleted_at) columns[needs] ??= '';
    if (!row.id || columns[needs] == null) applied.unfit.push(row);
    else if (here?.sync_status === 'pending' && (here.deleted_at || !deleted_at))
      applied.unsent.push(row);
    else
      taken.push(
        Object.assign(columns, {
          id: here?.id ?? null,
          server_id: row.id,
          created_at: row.created_at ?? here?.created_at ?? madeNow(),
          updated_at: row.updated_at ?? null,
          deleted_at,
          sync_status: 'synced',
        }),
      );
  }
  await sql.runAll([write(taken)]);
  return applied;
}

/**
 * Stores rows from the server, some hundred at a time. They come from a pull, or from the answer to
 * a push if the server has the later version. A row with changes that weren't sent yet stays,
 * unless it was deleted on the server. If it was deleted here, the deletion is sent in any case,
 * because the record may exist on the server again. Deleted rows are kept as deleted, so that a
 * server which has lost them can be told.
 */
export const dbUpsertFromServer = <Table extends PulledTable>(
  table: Table,
  rows: PulledRow<Table>[],
  current: Current = always,
): Promise<Applied<PulledRow<Table>>> =>
  transaction(async (sql) => {
    if (!current()) return { unsent: [], unfit: [] };
    if (table === 'foods') forgetFoods();
    return apply<PulledRow<Table> & ReceivedRow>(sql, table, rows);
  });
