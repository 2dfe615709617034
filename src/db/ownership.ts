import { queueMarks } from './completion';
import { compact, read, transaction, type Current, type Sql } from './connection';
import { forgetFoods } from './foods';
import { dbInstallId, forgetInstallId } from './install';
import { unlinkItems } from './links';
import { setMetaIn } from './meta';

/**
 * How many changes made here no server has heard of; readings and workouts don't count. With `all` it is
 * everything that is here, for a server that has lost it.
 */
export const dbCountUnsynced = ({ all = false } = {}): Promise<number> =>
  read(async (sql) => {
    const unsent = all ? 'deleted_at IS NULL' : "sync_status = 'pending'";
    const pending = [
      'foods',
      'meals',
      'diary',
      'activity_log',
      'fasts',
      'diary_tombstones',
      'user_settings',
    ].map((table) => `(SELECT count(*) FROM ${table} WHERE ${unsent})`);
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
     WHERE key IN
       ('last_sync_at', 'server_heard', 'kept_rows', 'health_read_on', 'joins_account')`,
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
 * The server has lost something, so everything waits for it, as of when it was changed: what it has in a
 * later version stays there.
 */
export const dbWaitAnew = (current: Current): Promise<void> =>
  transaction(async (sql) => {
    if (!current()) return;
    forgetFoods();
    const dated = USER_TABLES.filter(
      (table) => !['diary_completion_ops', 'sync_log'].includes(table),
    );
    for (const table of dated) await sql.run(`UPDATE ${table} SET sync_status = 'pending'`);
    // Of a day only what differs from what the server said is sent. What was taken away has but a time.
    await sql.run(
      `UPDATE diary SET notes_dirty = coalesce(notes, notes_updated_at) IS NOT NULL,
         heard_body_stats = (SELECT json_group_object(key, '')
           FROM json_each(coalesce(body_stats_at, '{}')) WHERE key NOT IN
             (SELECT key FROM json_each(coalesce(body_stats, '{}')) WHERE value IS NOT NULL))`,
    );
    await queueMarks(sql);
    await forgetPull(sql);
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
    await queueMarks(sql, { onlyComplete: true });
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
