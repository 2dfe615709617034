import { randomUUID } from 'node:crypto';
import type { Context as Request } from 'hono';
import { createMiddleware } from 'hono/factory';
import type { AppConfig } from './app-config';
import type { Context } from './context';
import type { Sql } from './database';
import { refuse, timeOf } from './input';
import { bearerOf } from './session';

/** What phones call by the number that this server gave it. Accounts get theirs from the clock itself. */
const NUMBERED = ['foods', 'meals', 'activity', 'fasts', 'diary', 'workouts'];

/**
 * A server that comes back from a copy has forgotten what people did since, and only their phones know.
 * So each start has a name of its own, which a phone repeats together with the time that it heard last:
 * whoever never gave both has lost something. Numbers go on from the clock, for those that the lost one
 * gave meanwhile mean something on the phones.
 */
export const beginAnew = (sql: Sql): void =>
  sql.write(() => {
    sql.run('UPDATE starts SET until = (SELECT at FROM clock) WHERE until IS NULL');
    sql.run('INSERT INTO starts (name) VALUES (?)', randomUUID());
    const now = sql.tick();
    for (const table of NUMBERED) {
      const kept = sql.get<{ seq: number }>(
        'SELECT seq FROM sqlite_sequence WHERE name = ?',
        table,
      );
      sql.run('DELETE FROM sqlite_sequence WHERE name = ?', table);
      sql.run(
        'INSERT INTO sqlite_sequence (name, seq) VALUES (?, ?)',
        table,
        Math.max(kept?.seq ?? 0, now),
      );
    }
  });

export const currentStart = (sql: Sql): string =>
  sql.get<{ name: string }>('SELECT name FROM starts WHERE until IS NULL')!.name;

/** Whether this server, or the one that it was copied from, had such a start at this time. */
export const hasGiven = (sql: Sql, name: string, at: number): boolean =>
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

/** What a phone repeats of it. Those of before this had names know but the time. */
const heardBy = (c: Request) => {
  const { start = '', heard } = c.req.query();
  return heard ? { start, at: timeOf(heard) } : undefined;
};

/** To a phone that has lost its server, one that nobody uses yet is not there: its person comes first. */
export const isAway = ({ accounts }: Pick<Context, 'accounts'>) =>
  createMiddleware((c, next) => {
    const isKnown = bearerOf(c) ?? heardBy(c);
    return isKnown && !accounts.exist() && accounts.areAwaited()
      ? refuse('server.nobody_here_yet', 503)
      : next();
  });

/** Says so, and nothing else, to a phone that knows more than this server does. */
export const hasLost = ({ config, sql }: Pick<Context, 'config' | 'sql'>) =>
  createMiddleware((c, next) => {
    const heard = heardBy(c);
    if (!heard) return next();
    const { start, at } = heard;
    const isKnown = hasGiven(sql, start, at) && at >= Number(config.get(KEYS_LOST_AT) ?? 0);
    return isKnown ? next() : refuse('server.lost_something', 409);
  });
