import type { Context as Request } from 'hono';
import { userOf, type Account } from './accounts';
import type { Context, Env } from './context';
import { isOwnPage, setSessionCookie } from './session';

/** Signs somebody in who has shown who they are. */
export function openSession(context: Context, c: Request<Env>, account: Account) {
  const { token, hours } = context.accounts.open(account);
  // Pages from elsewhere, such as a phone's, have the token.
  if (isOwnPage(c)) setSessionCookie(c, context, token, hours);
  return c.json({ user: userOf(account), token });
}
