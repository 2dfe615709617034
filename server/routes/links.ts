/*
 * Shows which provider accounts are linked to the signed-in account, and removes one link. Before
 * it deletes, it checks that the link is the person's own and that another way to sign in remains.
 */
import { Hono } from 'hono';
import type { Session } from '../accounts';
import type { Context, Env } from '../context';
import { idParam, refuse } from '../input';
import { providersAtWork } from '../way-in';

interface Link {
  id: number;
  oidc_provider_id: number;
  display_name: string;
  logo_url: string | null;
  last_login_at: string | null;
}

/** Requests about the accounts at providers with which somebody can sign in here. */
export function links({ config, sql }: Context) {
  const of = ({ account }: Session) =>
    sql.all<Link>(
      `SELECT links.id, provider AS oidc_provider_id, display_name, logo_url, last_login_at
       FROM sign_in_links AS links JOIN sign_in_providers AS providers ON providers.id = provider
       WHERE account = ? ORDER BY links.id`,
      account.id,
    );

  return new Hono<Env>()
    .get('/links', (c) => {
      const session = c.get('session');
      return c.json({ links: session ? of(session) : [] });
    })
    .post('/unlink/:id', (c) => {
      const session = c.get('session') ?? refuse('server.no_accounts', 409);
      const id = idParam(c);
      const all = of(session);
      // The list holds only this person's links. The DELETE below names nothing but the id, so
      // this check protects the links of others.
      if (!all.some((link) => link.id === id)) refuse('server.no_such_sign_in', 404);
      const hasPassword = session.account.password && config.isOn('password_login');
      const atWork = new Set(providersAtWork({ config, sql }));
      // Only links at working providers count as another way in. With links at providers 5 and 6,
      // of which only 5 works, removing the one at 5 makes isLast true.
      const isLast = !all.some((link) => link.id !== id && atWork.has(link.oidc_provider_id));
      if (isLast && !hasPassword) refuse('server.only_way_in', 409);
      sql.run('DELETE FROM sign_in_links WHERE id = ?', id);
      return c.json({ links: of(session) });
    });
}
