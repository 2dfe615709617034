import { queueMarks } from './completion';
import { compact, read, transaction, type Current, type Sql } from './connection';
import { forgetFoods } from './foods';
import { dbInstallId, forgetInstallId } from './install';
import { unlinkItems } from './links';
import { setMetaIn } from './meta';

/**
 * Counts the changes and pictures that no server has. Measurements and workouts don't count. With `all` it
 * counts everything, for a server that has lost it.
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
      `SELECT ${pending.join(' + ')} + (SELECT count(*) FROM diary_completion_ops)
         + (SELECT count(*) FROM sync_meta, json_each(sync_meta.value)
            WHERE sync_meta.key = 'late_pictures') AS count`,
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
       ('last_sync_at', 'server_heard', 'kept_rows', 'health_read_on', 'joins_account',
        'late_pictures')`,
  );

/** Writes to whom the data belongs, in the same transaction that changes the data. */
const setOwner = async (sql: Sql, owner?: string) => {
  if (owner !== undefined) await setMetaIn(sql, 'account', owner);
};

/**
 * Deletes data for good, so that the next user of the phone can't find it in unused parts of the
 * file either.
 */
async function erase(work: (sql: Sql) => Promise<void>): Promise<void> {
  await transaction(async (sql) => {
    await sql.query('PRAGMA secure_delete = ON');
    await work(sql);
  });
  await compact().catch((error: Error) =>
    console.warn('[db-native] could not compact the database:', error.message),
  );
}

/** Deletes all data. `owner` is the tag of the account that has the phone's database from now on. */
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
 * Marks everything to be sent again, because the server has lost data. The times of the changes
 * stay the same, so a later version on the server still counts.
 */
export const dbWaitAnew = (current: Current): Promise<void> =>
  transaction(async (sql) => {
    if (!current()) return;
    forgetFoods();
    const dated = USER_TABLES.filter(
      (table) => !['diary_completion_ops', 'sync_log'].includes(table),
    );
    for (const table of dated) await sql.run(`UPDATE ${table} SET sync_status = 'pending'`);
    // Only the parts of a day that differ from `heard_body_stats` are sent. A measurement that was
    // deleted has only a time left.
    await sql.run(
      `UPDATE diary SET notes_dirty = coalesce(notes, notes_updated_at) IS NOT NULL,
         heard_body_stats = (SELECT json_group_object(key, '')
           FROM json_each(coalesce(body_stats_at, '{}')) WHERE key NOT IN
             (SELECT key FROM json_each(coalesce(body_stats, '{}')) WHERE value IS NOT NULL))`,
    );
    await queueMarks(sql);
    await forgetPull(sql);
    // Until the server has taken something, it may be replaced once more.
    await setMetaIn(sql, 'server_heard', JSON.stringify({ lost: true }));
  });

/**
 * Prepares the data for another server. All rows are marked to be sent, and the ids of the old
 * server are removed.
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
    // This server may have a note of its own for the day, so only existing notes are sent.
    await sql.run(
      'UPDATE diary SET heard_body_stats = NULL, notes_dirty = iif(notes IS NULL, 0, 2)',
    );
    await sql.run("UPDATE wellness_data SET sync_status = 'pending'");
    await sql.run('UPDATE workouts SET server_id = NULL');
    await queueMarks(sql, { onlyComplete: true });
    await forgetPull(sql);
    // Nothing is sent before the data was joined with what the account may have already.
    await setMetaIn(sql, 'joins_account', '1');
    await setOwner(sql, owner);
  });
}

/**
 * Clears all data on a phone alone: food and measurements are deleted, the log of exercise stays.
 * The tag of the former owner stays as well, because the ids in that log must not be used on
 * another server.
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
