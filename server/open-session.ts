import type { Context as Request } from 'hono';
import { userOf, type Account } from './accounts';
import type { Context, Env } from './context';
import { markBrowser } from './marked-browsers';
import { isOwnPage, setSessionCookie } from './session';

/** Opens a session for somebody who has proved who they are. */
export function openSession(context: Context, c: Request<Env>, account: Account) {
  const { token, csrf, hours } = context.accounts.open(account);
  // Pages from another address, such as a phone's, use the token in place of the cookie.
  if (isOwnPage(c)) {
    setSessionCookie(c, context, token, hours);
    markBrowser(c, context, account);
  }
  return c.json({ user: userOf(account), token, csrf });
}
