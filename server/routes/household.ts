/*
 * Lets administrators list people, change their roles and passwords, delete accounts and handle
 * invitations. Each route names the guard itself, so a request that matches none of them isn't
 * stopped by it here. Routes with a person's id find the account through one helper, and accounts
 * are sent out only in a reduced form.
 */
import { Hono, type Context as Request } from 'hono';
import type { Account } from '../accounts';
import { onlyAdministrators } from '../administrators';
import type { Context, Env } from '../context';
import { readAll, bodyOf, idParam, maybe, oneOf, refuse, text } from '../input';
import { mailAddress } from '../letters';
import { deleteSessionCookie } from '../session';

const role = oneOf('user', 'admin');

/** Counts what would be deleted with an account. */
const COUNTS = `SELECT
  (SELECT count(*) FROM foods WHERE owner = ?1 AND deleted_at IS NULL) AS foods,
  (SELECT count(*) FROM meals WHERE owner = ?1 AND deleted_at IS NULL
     AND NOT coalesce(json_extract(record, '$.is_recipe'), 0)) AS meals,
  (SELECT count(*) FROM meals WHERE owner = ?1 AND deleted_at IS NULL
     AND json_extract(record, '$.is_recipe')) AS recipes,
  (SELECT count(*) FROM diary WHERE owner = ?1 AND deleted_at IS NULL) AS diary_days,
  (SELECT count(*) FROM activity WHERE owner = ?1 AND deleted_at IS NULL) AS activities,
  (SELECT count(*) FROM workouts WHERE owner = ?1 AND deleted_at IS NULL) AS workouts,
  (SELECT count(*) FROM wellness WHERE owner = ?1 AND deleted_at IS NULL) AS wellness_data`;

/**
 * In characters. A photo that is stored as text is longer, and would make everybody's list of
 * people as large.
 */
const LONGEST_ADDRESS = 20_000;

/**
 * Names each field that may leave the server, so a new field of an account stays inside until it
 * is added here.
 */
const shown = ({ id, username, full_name, nickname, role, avatar_url }: Account) => {
  // An address of exactly 20,000 characters is passed on; a longer, empty or missing one becomes
  // null.
  const picture = avatar_url && avatar_url.length <= LONGEST_ADDRESS ? avatar_url : null;
  return { id, username, full_name, nickname, role, avatar_url: picture };
};

/** Requests of administrators about the accounts of their server. */
export function household(context: Context) {
  const { accounts, letters, links, sql } = context;
  const only = onlyAdministrators(context);
  // Ends the request with 404 for an unknown id. As the handlers call it while they gather
  // arguments, nothing has been changed by then.
  const person = (c: Request<Env>) =>
    accounts.get(idParam(c)) ?? refuse('server.no_such_account', 404);

  return new Hono<Env>()
    .get('/users', only, (c) => c.json(accounts.all().map(shown)))
    .put('/users/:id/role', only, async (c) => {
      const asked = readAll(await bodyOf(c), { role });
      return c.json({ user: shown(accounts.setRole(person(c).id, asked.role)) });
    })
    .put('/users/:id/password', only, async (c) => {
      const { new_password } = readAll(await bodyOf(c), { new_password: text });
      // The exception is the session that makes this request, which is the administrator's and not
      // that of the person whose password changes, unless they are the same.
      await accounts.setPassword(person(c).id, new_password, { except: c.get('session') });
      return c.json({ ok: true });
    })
    .get('/users/:id/data-counts', only, (c) => c.json(sql.get(COUNTS, person(c).id)))
    .delete('/users/:id', only, (c) => {
      accounts.remove(person(c));
      return c.json({ ok: true });
    })
    .get('/invites', only, (c) => c.json(links.invitations()))
    .post('/invite', only, async (c) => {
      const asked = readAll(await bodyOf(c), { email: maybe(mailAddress), role });
      // An invitation is sent in the name of an account, so a request without a session is refused
      // with 409.
      const { account } = c.get('session') ?? refuse('server.no_accounts', 409);
      return c.json(await letters.invite(account, asked.role, asked.email));
    })
    .delete('/invites/:token', only, (c) => {
      links.takeBack(c.req.param('token'));
      return c.json({ ok: true });
    })
    .delete('/management', only, (c) => {
      // The account is optional, as there may be no session. The cookie goes last: if the removal
      // throws, the browser keeps it.
      accounts.removeAll(c.get('session')?.account);
      deleteSessionCookie(c, context);
      return c.json({ ok: true });
    });
}
