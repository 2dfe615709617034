/*
 * Brings the database to its present form at the start of the app. Tables come first, then missing
 * columns, then indexes, and last the repairs of data, which rely on all of these. Some repairs
 * run at each start and find their rows by a condition that no longer holds once they are done.
 * The others run once and leave a mark in `sync_meta`.
 */
import { pickDiaryItemFields } from '@/domain/entry';
import type { SplitItem } from '@/domain/records';
import type { Connection } from '@/platform/sqlite';
import { rewriteItems, type Item } from './items';
import { addedColumns, emptyReadings, halfSalted, indexes, schema } from './schema';

/**
 * Compared exactly with the stored marks, so another value here would make the steps that run once
 * run again on each phone.
 */
const DONE = 'done';

/** Measurements that can't be 0. Phones report 0 if they have none. */
const NEVER_ZERO = [
  'bone_mass_kg',
  'lean_mass_kg',
  'basal_metabolic_rate',
  'body_fat_pct',
  'body_temperature',
  'vo2_max',
  'respiratory_rate',
  'spo2_avg',
];

/**
 * Write the mark in the same transaction as the work it stands for. Otherwise a crash between the
 * two could repeat the work or skip it for good.
 */
const mark = (key: string) => ({
  statement: 'INSERT OR REPLACE INTO sync_meta (key, value) VALUES (?, ?)',
  values: [key, DONE],
});

/** Creates the tables, and updates those of earlier versions. */
export async function migrateLocalDb(connection: Connection): Promise<void> {
  // Not wrapped in `step`, so a failure here rejects the whole migration: without tables such as
  // `sync_meta` nothing below can work.
  await connection.atomically(() => connection.execute(schema));

  /** Runs one step. If it fails, the others go on, and the next start tries it again. */
  const step = (failure: string, work: () => Promise<unknown>, log = console.debug) =>
    work().catch((error: Error) => log(`[db-native] ${failure}`, error.message));
  // The error leaves `atomically` before `step` catches it. Caught inside, it would let a
  // half-finished step be committed.
  const wholeStep: typeof step = (failure, work, log) =>
    step(failure, () => connection.atomically(work), log);

  // Holds names such as `foods.brand` for all tables, from a single query.
  const columns = new Set(
    (
      await connection.query<{ name: string }>(
        `SELECT tables.name || '.' || columns.name AS name
         FROM sqlite_master AS tables, pragma_table_info(tables.name) AS columns
         WHERE tables.type = 'table'`,
      )
    ).map(({ name }) => name),
  );
  for (const { table, columns: wanted, filled, failure } of addedColumns) {
    const missing = Object.keys(wanted).filter((name) => !columns.has(`${table}.${name}`));
    // Columns are added before they are filled, so a filling statement may read another new
    // column. It runs only for columns that were missing, which keeps later starts from
    // overwriting newer values. As both share a transaction, a failed filling also takes back the
    // column, and the next start finds it missing again.
    const script = [
      ...missing.map((name) => `ALTER TABLE ${table} ADD COLUMN ${name} ${wanted[name]}`),
      ...missing.flatMap((name) => filled?.[name] ?? []),
    ];
    if (script.length) await wholeStep(failure, () => connection.execute(script.join(';\n')));
  }
  await wholeStep('indexes skipped:', () => connection.execute(indexes));

  const meta = new Map(
    (
      await connection.query<{ key: string; value: string | null }>(
        `SELECT key, value FROM sync_meta WHERE key IN ('diary_food_server_id_v1', 'diary_pending_cleanup_v1',
           'diary_items_shrunk_v1', 'made_at_from_server_v1')`,
      )
    ).map(({ key, value }) => [key, value]),
  );
  // Has no mark, since phones may report new zeros at any time. A single statement needs no
  // transaction around it.
  await step('wellness_data zero-value prune skipped:', () =>
    connection.run(
      `DELETE FROM wellness_data
       WHERE ${emptyReadings} AND metric_type IN (SELECT value FROM json_each(?))`,
      [JSON.stringify(NEVER_ZERO)],
    ),
  );

  if (meta.get('diary_pending_cleanup_v1') !== DONE)
    await wholeStep(
      'diary pending cleanup failed:',
      async () => {
        // Without this older mark no row is touched, and the step only records itself. Days that
        // have no server id stay pending, because the server has yet to receive them.
        if (meta.get('diary_food_server_id_v1') === DONE) {
          const { changes } = await connection.run(
            `UPDATE diary SET sync_status = 'synced'
             WHERE sync_status = 'pending' AND server_id IS NOT NULL`,
          );
          console.log(
            `[db-native] diary pending cleanup: cleared ${changes} rows left over from removed food_server_id heal`,
          );
        }
        await connection.runAll([mark('diary_pending_cleanup_v1')]);
      },
      console.warn,
    );

  // Foods and meals are completed separately, so foods stay done if meals fail. Rows that got a
  // derived value are passed over at the next start.
  await step('sodium/salt backfill skipped:', async () => {
    const foods = await completeSalt(connection, 'foods');
    const meals = await completeSalt(connection, 'meals');
    if (foods || meals)
      console.log(`[db-native] backfilled sodium/salt on ${foods} foods + ${meals} meals`);
  });

  // The order within `PULL_ANEW` matters: the first statement copies the time that the second
  // deletes. A database that has never synced only gets the mark.
  if (meta.get('made_at_from_server_v1') !== DONE)
    await wholeStep('times of making not renewed:', () =>
      connection.runAll([
        ...PULL_ANEW.map((statement) => ({ statement, values: [] })),
        mark('made_at_from_server_v1'),
      ]),
    );

  if (meta.get('diary_items_shrunk_v1') !== DONE)
    await wholeStep('diary items shrink skipped:', async () => {
      const shrunk = await rewriteItems(connection, {
        table: 'diary',
        where: "items <> '[]' AND deleted_at IS NULL",
        // Without `resend` the days keep their time and sync status, so shrinking doesn't send
        // them to the server again.
        edit: (lists) => lists.map(shorter),
      });
      if (shrunk) console.log(`[db-native] shrunk diary items on ${shrunk} rows`);
      await connection.runAll([mark('diary_items_shrunk_v1')]);
    });
}

/**
 * In earlier versions `created_at` was the time of the sync that brought a record. One pull from
 * the beginning brings the true times. The last time from the server is kept.
 */
const PULL_ANEW = [
  `INSERT OR IGNORE INTO sync_meta (key, value)
   SELECT 'server_heard', json_object('start', '', 'heard', value) FROM sync_meta
   WHERE key = 'last_sync_at' AND value <> ''`,
  "DELETE FROM sync_meta WHERE key = 'last_sync_at'",
];

/** Computes salt (g) from sodium (mg) or the other way round, unless that was done before. */
async function completeSalt(connection: Connection, table: 'foods' | 'meals'): Promise<number> {
  // Sodium of 1000 gives 1000 / 400.0 = 2.5 of salt, and salt of 1.25 gives 500 of sodium. With a
  // plain 400, SQLite would divide whole numbers to 2. `coalesce` is needed because a missing flag
  // is NULL, and NOT NULL would exclude the row. `json('true')` stores a boolean rather than a
  // text.
  const { changes } = await connection.run(
    `UPDATE ${table} SET nutrition = CASE WHEN nutrition ->> '$.sodium' > 0
       THEN json_set(nutrition, '$.salt', round(nutrition ->> '$.sodium' / 400.0, 3),
         '$._derived.salt', json('true'))
       ELSE json_set(nutrition, '$.sodium', round(nutrition ->> '$.salt' * 400.0, 1),
         '$._derived.sodium', json('true')) END
     WHERE ${halfSalted} AND deleted_at IS NULL
       AND NOT coalesce(nutrition ->> '$._derived.sodium', 0)
       AND NOT coalesce(nutrition ->> '$._derived.salt', 0)`,
  );
  return changes;
}

/** Early versions stored the whole food with each entry. */
function shorter(items: Item[]): Item[] {
  const shrunk = items.map((item) =>
    typeof item === 'object' && item ? pickDiaryItemFields(item as SplitItem) : item,
  );
  // Returns the very same list if nothing is saved, since `rewriteItems` compares lists by
  // identity and would write an equal copy.
  return JSON.stringify(shrunk).length < JSON.stringify(items).length ? shrunk : items;
}
