import type { TextKey } from '@/domain/text-key';
import type { Context } from './context';
import { refuse } from './input';

type Known = Pick<Context, 'config' | 'sql'>;

/** Returns the providers that work. One whose secret was encrypted on another machine doesn't. */
export const providersAtWork = ({ config, sql }: Known): number[] =>
  sql
    .all<{ id: number; client_secret: string | null }>(
      'SELECT id, client_secret FROM sign_in_providers WHERE is_active',
    )
    .filter(({ client_secret: sealed }) => !sealed || config.secrets.open(sealed) !== undefined)
    .map(({ id }) => id);

/** Returns whether an administrator can sign in, with a password or through a provider. */
export const administratorsGetIn = (known: Known): boolean =>
  !!known.sql.get(
    `SELECT 1 FROM accounts WHERE role = 'admin' AND (
       (? AND password IS NOT NULL) OR id IN (
         SELECT account FROM sign_in_links WHERE provider IN (SELECT value FROM json_each(?))))`,
    Number(known.config.isOn('password_login')),
    JSON.stringify(providersAtWork(known)),
  );

/**
 * Does some work, unless the last administrator couldn't sign in afterwards. `refusal` says what
 * has to be done before.
 */
export function keepWayIn<Result>(known: Known, work: () => Result, refusal: TextKey): Result {
  return known.sql.write(() => {
    const before = administratorsGetIn(known);
    const result = work();
    if (before && !administratorsGetIn(known)) refuse(refusal, 409);
    return result;
  });
}
