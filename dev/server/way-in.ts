import type { Context } from './context';
import { refuse } from './input';

type Known = Pick<Context, 'config' | 'sql'>;

/** Whether an administrator can sign in: with a password, or as somebody that an active provider knows. */
export const administratorsGetIn = ({ config, sql }: Known): boolean =>
  !!sql.get(
    `SELECT 1 FROM accounts WHERE role = 'admin' AND (
       (? AND password IS NOT NULL) OR id IN (
         SELECT account FROM sign_in_links AS links
         JOIN sign_in_providers AS providers ON providers.id = provider WHERE is_active))`,
    Number(config.isOn('password_login')),
  );

/** Does it, unless it would shut out the last administrator. `instead` says what to do before. */
export function keepWayIn<Result>(known: Known, work: () => Result, instead: string): Result {
  return known.sql.write(() => {
    const before = administratorsGetIn(known);
    const result = work();
    if (before && !administratorsGetIn(known))
      refuse(`No administrator could sign in any more. ${instead}`, 409);
    return result;
  });
}
