/*
 * Lists the outside sign-ins of the current account and removes one on request. Both routes read
 * through `of`, which is bound to the session's account; removal first checks that a way to sign
 * in remains.
 */
import { Hono } from 'hono';
import type { Session } from '../accounts';
import type { Context, Env } from '../context';
import { idParam, refuse } from '../input';

interface Link {
  id: number;
  oidc_provider_id: number;
  display_name: string;
  logo_url: string | null;
  last_login_at: string | null;
  is_active: 0 | 1;
}

/** With which accounts elsewhere somebody's own can be opened. */
export function links({ config, sql }: Context) {
  const of = ({ account }: Session) =>
    sql.all<Link>(
      `SELECT links.id, provider AS oidc_provider_id, display_name, logo_url, last_login_at, is_active
       FROM sign_in_links AS links JOIN sign_in_providers AS providers ON providers.id = provider
       WHERE account = ? ORDER BY links.id`,
      account.id,
    );
  // `is_active` is needed for the check in `unlink`, but isn't sent to the client.
  const shown = (session: Session) => of(session).map(({ is_active: _, ...link }) => link);

  return new Hono<Env>()
    .get('/links', (c) => {
      const session = c.get('session');
      return c.json({ links: session ? shown(session) : [] });
    })
    .post('/unlink/:id', (c) => {
      const session = c.get('session') ?? refuse('This server has no accounts.', 409);
      const id = idParam(c);
      const all = of(session);
      // `all` holds only this account's links, so somebody else's id is refused like an unknown
      // one.
      if (!all.some((link) => link.id === id)) refuse('There is no such sign-in.', 404);
      // A password counts only while signing in with one is switched on.
      const hasPassword = session.account.password && config.isOn('password_login');
      // Only other active links count: with two links, the other one inactive, this is the last.
      const isLast = !all.some((link) => link.id !== id && link.is_active);
      if (isLast && !hasPassword)
        refuse('This is your only way to sign in. Set a password first.', 409);
      sql.run('DELETE FROM sign_in_links WHERE id = ?', id);
      return c.json({ links: shown(session) });
    });
}
