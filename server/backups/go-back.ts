import type { Sql } from '../database';
import { links, programAccess, personal } from '../schema';
import { noteStart, hadStart } from '../starts';
import { goBackToDays } from './days';

/** Returns the name that a server has given itself. */
const nameIn = (sql: Sql, place: string) =>
  sql.get<{ value: string }>(`SELECT value FROM ${place}.config WHERE key = 'instance_id'`)?.value;

/** Returns whether the attached backup `old` is an earlier state of this server. */
function isFromHere(sql: Sql): boolean {
  const { name, at } = sql.get<{ name: string; at: number }>(
    `SELECT name, coalesce(until, (SELECT at FROM old.clock)) AS at FROM old.starts
     ORDER BY at DESC LIMIT 1`,
  )!;
  return hadStart(sql, name, at) && (!!name || nameIn(sql, 'main') === nameIn(sql, 'old'));
}

/** Replaces the server's data with that of the attached backup `old`. */
export const restoreBackup = (sql: Sql): void =>
  sql.write(() => (isFromHere(sql) ? goBack(sql) : becomeCopy(sql)));

/**
 * Goes back to an earlier state of this server. Devices hear of it as of any other change: what the
 * backup lacks is marked as deleted, and everything in it as changed just now.
 */
export function goBack(sql: Sql): void {
  const now = sql.tick();
  goBackToAccounts(sql);
  for (const table of ['foods', 'meals', 'activity', 'fasts']) goBackToRecords(sql, table, now);
  goBackToDays(sql, now);
  goBackToReadings(sql, now);
  goBackToSettings(sql, now);
}

/**
 * Takes over the backup of another server, which is gone. Its phones bring what people have done
 * since then. Tokens, webhooks and one-time links aren't taken over, because some may have been
 * revoked after the backup.
 */
function becomeCopy(sql: Sql): void {
  sql.database.exec('PRAGMA defer_foreign_keys = ON');
  const revocable = ['one_time_links', ...programAccess];
  const tables = sql
    .all<{ name: string }>(
      `SELECT name FROM main.sqlite_master
       WHERE type = 'table' AND name NOT LIKE 'sqlite%' AND name <> 'config'`,
    )
    .map(({ name }) => name);
  // Deleting an account also deletes its sessions, so all tables are emptied before any is filled.
  for (const table of tables) sql.run(`DELETE FROM main.${table}`);
  for (const table of tables)
    if (!revocable.includes(table)) sql.run(`INSERT INTO main.${table} SELECT * FROM old.${table}`);
  replaceConfig(sql);
  noteStart(sql);
}

/**
 * Replaces whole tables. This is only for data that devices don't compare with a copy of their own.
 */
function replace(sql: Sql, ...tables: string[]): void {
  for (const table of tables) {
    sql.run(`DELETE FROM main.${table}`);
    sql.run(`INSERT INTO main.${table} SELECT * FROM old.${table}`);
  }
}

/**
 * Puts the accounts back. People stay signed in, unless their account's id belongs to somebody else
 * in the backup. Then the dates at which the two accounts were made differ.
 */
function goBackToAccounts(sql: Sql): void {
  sql.run(
    `CREATE TEMP TABLE going_on AS SELECT sessions.* FROM main.sessions
       JOIN main.accounts AS here ON here.id = account
       JOIN old.accounts AS there ON there.id = here.id AND there.created_at = here.created_at`,
  );
  // In the backup an id may belong to somebody else. That person must not get the tokens, webhooks
  // and links of the one who has the id now.
  const keepFor = (table: string, who: string) =>
    sql.run(
      `DELETE FROM main.${table} WHERE owner NOT IN (
         SELECT here.id FROM main.accounts AS here JOIN old.accounts AS there
           ON there.id = here.id AND there.created_at = here.created_at AND ${who}
         UNION ALL SELECT 0 WHERE NOT EXISTS (SELECT 1 FROM old.accounts))`,
    );
  for (const table of programAccess) keepFor(table, "there.role = 'admin'");
  for (const table of links) keepFor(table, 'TRUE');
  // The administrators who sent these links may have no account any more.
  sql.run('DELETE FROM main.one_time_links');
  replace(sql, 'accounts', 'sign_in_providers');
  sql.run('INSERT INTO main.sign_in_links SELECT * FROM old.sign_in_links');
  sql.run('INSERT INTO main.sessions SELECT * FROM going_on');
  sql.run('DROP TABLE going_on');
  for (const table of personal)
    sql.run(
      `DELETE FROM main.${table} WHERE owner <> 0 AND owner NOT IN (SELECT id FROM main.accounts)`,
    );
  // A phone may send an old request once more. By these keys the server knows that it has stored
  // the record already.
  sql.run('INSERT OR IGNORE INTO main.client_keys SELECT * FROM old.client_keys');
}

function goBackToRecords(sql: Sql, table: string, now: number): void {
  sql.run(
    `UPDATE main.${table} SET deleted_at = ?1, updated_at = ?1, changed_at = ?1
     WHERE deleted_at IS NULL AND id NOT IN (SELECT id FROM old.${table})`,
    now,
  );
  sql.run(
    `INSERT OR REPLACE INTO main.${table}
       (id, owner, record, visibility, shared_with, created_at, updated_at, deleted_at, changed_at)
     SELECT id, owner, record, visibility, shared_with, created_at, ?1, deleted_at, ?1
     FROM old.${table}`,
    now,
  );
}

function goBackToReadings(sql: Sql, now: number): void {
  sql.run(
    `UPDATE main.wellness AS here SET value = NULL, metadata = '{}', updated_at = ?1,
       deleted_at = ?1, changed_at = ?1
     WHERE deleted_at IS NULL AND NOT EXISTS (SELECT 1 FROM old.wellness AS there
       WHERE there.owner = here.owner AND there.metric_type = here.metric_type
         AND there.date = here.date AND there.source = here.source)`,
    now,
  );
  sql.run(
    `INSERT OR REPLACE INTO main.wellness
       (owner, date, source, metric_type, value, metadata, updated_at, deleted_at, changed_at)
     SELECT owner, date, source, metric_type, value, metadata, ?1, deleted_at, ?1 FROM old.wellness`,
    now,
  );
  sql.run(
    `UPDATE main.workouts SET record = '{}', updated_at = ?1, deleted_at = ?1, changed_at = ?1
     WHERE deleted_at IS NULL AND id NOT IN (SELECT id FROM old.workouts)`,
    now,
  );
  sql.run(
    `INSERT OR REPLACE INTO main.workouts
       (id, owner, source, source_id, date, record, updated_at, deleted_at, changed_at)
     SELECT id, owner, source, source_id, date, record, ?1, deleted_at, ?1 FROM old.workouts`,
    now,
  );
}

function goBackToSettings(sql: Sql, now: number): void {
  sql.run(
    `UPDATE main.settings SET value = 'null', deleted_at = ?1, updated_at = ?1, changed_at = ?1
     WHERE deleted_at IS NULL AND (owner, key) NOT IN (SELECT owner, key FROM old.settings)`,
    now,
  );
  sql.run(
    `INSERT OR REPLACE INTO main.settings (owner, key, value, updated_at, deleted_at, changed_at)
     SELECT owner, key, value, ?1, deleted_at, ?1 FROM old.settings`,
    now,
  );
  replace(sql, 'wellness_apps', 'chat', 'shared_before');
  // Notifications that were sent after the backup must not be sent again.
  sql.run('INSERT OR IGNORE INTO main.celebrations SELECT * FROM old.celebrations');
  replaceConfig(sql);
}

/**
 * Replaces the settings of the server. Its own backup schedule stays. Only a server that has none
 * takes over that of the backup.
 */
function replaceConfig(sql: Sql): void {
  sql.run("DELETE FROM main.config WHERE key NOT LIKE 'backup%'");
  sql.run('INSERT OR IGNORE INTO main.config SELECT * FROM old.config');
}
