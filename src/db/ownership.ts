import { compact, read, transaction, type Sql } from './connection';
import { forgetFoods } from './foods';
import { dbInstallId, forgetInstallId } from './install';
import { unlinkItems } from './links';
import { setMetaIn } from './meta';

/** How many changes made here no server has heard of; readings and workouts don't count. */
export const dbCountUnsynced = (): Promise<number> =>
  read(async (sql) => {
    const pending = [
      'foods',
      'meals',
      'diary',
      'activity_log',
      'fasts',
      'diary_tombstones',
      'user_settings',
    ].map((table) => `(SELECT count(*) FROM ${table} WHERE sync_status = 'pending')`);
    const [row] = await sql.query<{ count: number }>(
      `SELECT ${pending.join(' + ')} + (SELECT count(*) FROM diary_completion_ops) AS count`,
    );
    return row!.count;
  });

const USER_TABLES = [
  'foods',
  'meals',
  'diary',
  'diary_tombstones',
  'diary_completion_ops',
  'wellness_data',
  'workouts',
  'user_settings',
  'activity_log',
  'fasts',
  'sync_log',
];

const forgetPull = (sql: Sql) =>
  sql.run(
    `DELETE FROM sync_meta
     WHERE key IN ('last_sync_at', 'kept_rows', 'health_read_on', 'joins_account')`,
  );

/** The copy and the word whose it is change together, or neither does. */
const setOwner = async (sql: Sql, owner?: string) => {
  if (owner !== undefined) await setMetaIn(sql, 'account', owner);
};

/** Deletes for good: whoever has the phone next finds nothing in the file, not even among its free pages. */
async function erase(work: (sql: Sql) => Promise<void>): Promise<void> {
  await transaction(async (sql) => {
    await sql.query('PRAGMA secure_delete = ON');
    await work(sql);
  });
  await compact().catch((error: Error) =>
    console.warn('[db-native] could not compact the database:', error.message),
  );
}

/** Empties the copy. With `owner`, the tag of the account that has it from now on. */
export const dbClearUserData = (owner?: string): Promise<void> =>
  erase(async (sql) => {
    forgetFoods();
    for (const table of USER_TABLES) await sql.run(`DELETE FROM ${table}`);
    await forgetPull(sql);
    for (const table of USER_TABLES) {
      const [row] = await sql.query<{ left: number }>(`SELECT count(*) AS left FROM ${table}`);
      if (row?.left) throw new Error(`clearing ${table} left ${row.left} rows`);
    }
    await setOwner(sql, owner);
  });

/**
 * Makes the copy ready for another server: every row waits for a push, and what the old server said of
 * it is forgotten.
 */
export async function dbKeepForNewServer(owner?: string): Promise<void> {
  const installId = await dbInstallId();
  await transaction(async (sql) => {
    forgetFoods();
    await unlinkItems(sql, installId);
    for (const table of ['foods', 'meals', 'diary', 'activity_log', 'fasts']) {
      await sql.run(`DELETE FROM ${table} WHERE deleted_at IS NOT NULL`);
      await sql.run(`UPDATE ${table} SET server_id = NULL, sync_status = 'pending'`);
    }
    // Of a day only what the server has not heard of is sent. It may have a note of its own.
    await sql.run(
      'UPDATE diary SET heard_body_stats = NULL, notes_dirty = iif(notes IS NULL, 0, 2)',
    );
    await sql.run("UPDATE wellness_data SET sync_status = 'pending'");
    await sql.run('UPDATE workouts SET server_id = NULL');
    // A push of a day never carries its marks.
    await sql.run(
      `INSERT INTO diary_completion_ops (date, slot, completed, at)
       SELECT date, NULL, 1, completed_at FROM diary WHERE completed_at IS NOT NULL
       UNION ALL
       SELECT date, slots.value, 1, diary.updated_at
       FROM diary, json_each(iif(json_valid(completed_meals), completed_meals, '[]')) AS slots`,
    );
    await forgetPull(sql);
    // Until it has met what the account may have already, nothing of it goes up.
    await setMetaIn(sql, 'joins_account', '1');
    await setOwner(sql, owner);
  });
}

/**
 * "Clear all data" on a phone alone: what was eaten and measured goes, the list of exercise stays. So
 * does whose the copy was, for another server must not take that list's numbers for its own.
 */
export const dbWipeLocalData = (): Promise<void> =>
  erase(async (sql) => {
    forgetFoods();
    forgetInstallId();
    const kept = ['activity_log', 'diary_tombstones', 'sync_log'];
    for (const table of USER_TABLES)
      if (!kept.includes(table)) await sql.run(`DELETE FROM ${table}`);
    await sql.run("DELETE FROM sync_meta WHERE key <> 'account'");
  });
