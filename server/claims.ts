import { addDays } from '@/domain/dates';
import type { DateKey } from '@/domain/records';
import type { Context } from './context';
import { today } from './person-day';

/** A claim is deleted after this many days. */
const DAYS = 7;

/**
 * All devices of a person, and this server, may want to send the same message. Only the first one
 * that claims it for a day gets `true`, and sends it. A message about yesterday may still be news
 * after midnight, so it can be claimed for that day.
 */
export function claimMessage(
  context: Pick<Context, 'settings' | 'sql'>,
  owner: number,
  key: string,
  day: DateKey = today(context, owner),
): boolean {
  const { sql } = context;
  const oldest = addDays(today(context, owner), -DAYS);
  return sql.write(() => {
    sql.run('DELETE FROM celebrations WHERE owner = ? AND day < ?', owner, oldest);
    const { changes } = sql.run(
      `INSERT INTO celebrations (owner, key, day) VALUES (?, ?, ?)
       ON CONFLICT DO UPDATE SET day = excluded.day WHERE day <> excluded.day`,
      owner,
      key,
      day,
    );
    return changes > 0;
  });
}

/** Takes back a claim whose message couldn't be sent. */
export const giveBackClaim = ({ sql }: Pick<Context, 'sql'>, owner: number, key: string) =>
  sql.run('DELETE FROM celebrations WHERE owner = ? AND key = ?', owner, key);
