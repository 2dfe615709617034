import type { Context as Request } from 'hono';
import { getCookie, setCookie } from 'hono/cookie';
import { DAY, SECOND } from '@/domain/lengths-of-time';
import type { Account } from './accounts';
import type { Context } from './context';
import { digest } from './passwords';
import { secureCookies } from './session';

/** Each person has a cookie of their own, because a family may share a browser. */
const nameOf = ({ id }: Account) => `zv_known_${id}`;

/** With a new password all marks end, as all other sessions do: the old one may have been stolen. */
const proofOf = ({ id, password }: Account) => `browser of ${id}, ${digest(password ?? '')}`;

/**
 * Marks a browser in which somebody has signed in. The mark opens nothing, but outlives signing out: strangers
 * who try passwords can't keep this person from signing in there again.
 */
export function markBrowser(c: Request, { basePath, config }: Context, account: Account): void {
  if (!account.password) return;
  setCookie(c, nameOf(account), config.secrets.seal(proofOf(account)), {
    path: `${basePath}/api/auth/login`,
    httpOnly: true,
    sameSite: 'Strict',
    secure: secureCookies(c),
    maxAge: (400 * DAY) / SECOND,
  });
}

export const isMarked = (c: Request, { config }: Context, account: Account): boolean =>
  config.secrets.open(getCookie(c, nameOf(account))) === proofOf(account);
