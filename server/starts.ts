import { randomUUID } from 'node:crypto';
import type { Context as Request } from 'hono';
import { createMiddleware } from 'hono/factory';
import { DAY } from '@/domain/lengths-of-time';
import type { AppConfig } from './app-config';
import type { Context } from './context';
import type { Sql } from './database';
import { refuse, timeOf } from './input';
import { bearerOf } from './session';

/**
 * Tables whose rows phones know by the ids that this server has given them. Accounts get theirs
 * from the clock itself.
 */
const NUMBERED = ['foods', 'meals', 'activity', 'fasts', 'diary', 'workouts'];

/**
 * Notes a new start of the server. After it comes back from a copy it has forgotten what people did
 * since, and only their phones know. So each start has a name, which a phone repeats together with
 * the last time that it heard. If the server never gave both, it has lost something. New ids go on
 * from the clock, because phones may have ids that the lost server gave out after the copy was
 * made.
 */
export const noteStart = (sql: Sql): void =>
  sql.write(() => {
    sql.run('UPDATE starts SET until = (SELECT at FROM clock) WHERE until IS NULL');
    sql.run('INSERT INTO starts (name) VALUES (?)', randomUUID());
    const now = sql.tick();
    for (const table of NUMBERED) {
      const last = sql.get<{ seq: number }>(
        'SELECT seq FROM sqlite_sequence WHERE name = ?',
        table,
      );
      sql.run('DELETE FROM sqlite_sequence WHERE name = ?', table);
      sql.run(
        'INSERT INTO sqlite_sequence (name, seq) VALUES (?, ?)',
        table,
        Math.max(last?.seq ?? 0, now),
      );
    }
  });

export const currentStart = (sql: Sql): string =>
  sql.get<{ name: string }>('SELECT name FROM starts WHERE until IS NULL')!.name;

/**
 * Returns whether this server, or the one that it was copied from, had such a start at this time.
 */
export const hadStart = (sql: Sql, name: string, at: number): boolean =>
  !!sql.get(
    'SELECT 1 FROM starts WHERE name = ? AND coalesce(until, (SELECT at FROM clock)) >= ?',
    name,
    at,
  );

const KEY_NAME = 'key_name';
const KEYS_LOST_AT = 'keys_lost_at';

/**
 * People's keys for other services can't be read on a machine with another secret, and only their phones
 * still have them. So from then on a phone that was there before knows more than this server. Runs at each
 * start and after a restore.
 */
export function noticeLostKeys(config: AppConfig): void {
  const { keyName } = config.secrets;
  const before = config.get(KEY_NAME);
  if (before === keyName) return;
  if (before) config.set(KEYS_LOST_AT, String(config.sql.tick()));
  config.set(KEY_NAME, keyName);
}

/**
 * Returns the start and the time that a phone repeats. Phones that synced before starts had names
 * only know the time.
 */
const heardBy = (c: Request) => {
  const { start = '', heard } = c.req.query();
  return heard ? { start, at: timeOf(heard) } : undefined;
};

/**
 * Answers a phone that has lost its server as if this one were away, while nobody uses it yet. Its
 * person has to make an account first.
 */
export const awayUntilUsed = ({ accounts }: Pick<Context, 'accounts'>) =>
  createMiddleware((c, next) => {
    const isKnown = bearerOf(c) ?? heardBy(c);
    return isKnown && !accounts.exist() && accounts.areAwaited()
      ? refuse('server.nobody_here_yet', 503)
      : next();
  });

const MONTH = 31 * DAY;

/**
 * Sets the server's time forward to the last one that the lost server has told a phone, because the
 * clock of a new machine may be behind. Otherwise all that phones bring would count as written now, in
 * whatever order it comes. A time far in the future is ignored, so no phone can set the clock at will.
 */
function goOnFrom(sql: Sql, heard: number): void {
  if (heard < Date.now() + MONTH) sql.run('UPDATE clock SET at = ?1 WHERE at < ?1', heard);
}

/**
 * Refuses all requests of a phone that knows more than this server, and tells it that the server
 * has lost something.
 */
export const refuseAfterLoss = ({ config, sql }: Pick<Context, 'config' | 'sql'>) =>
  createMiddleware((c, next) => {
    const heard = heardBy(c);
    if (!heard) return next();
    const { start, at } = heard;
    const isKnown = hadStart(sql, start, at) && at >= Number(config.get(KEYS_LOST_AT) ?? 0);
    if (isKnown) return next();
    goOnFrom(sql, at);
    return refuse('server.lost_something', 409);
  });
