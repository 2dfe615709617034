import { addDays } from '@/domain/dates';
import type { DateKey } from '@/domain/records';
import type { Context } from './context';
import { today } from './person-day';

/** After this a claim stops nobody any more. */
const DAYS = 7;

/**
 * Whether whoever asks is the first who wants to tell somebody of this on its day: of all their devices, and
 * this server, one does. What began yesterday may still be news after midnight, and names its own day.
 */
export function claim(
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

/** For who could not tell it after all. */
export const giveBack = ({ sql }: Pick<Context, 'sql'>, owner: number, key: string) =>
  sql.run('DELETE FROM celebrations WHERE owner = ? AND key = ?', owner, key);
