/*
 * Reports who is signed in, and opens and ends sessions by password, by registration or by signing
 * out. Much depends on whether an account exists yet: before the first one, `/me` answers without
 * a user and `/register` is open, and afterwards both ask for a session. Sign-in and recovery
 * share one `Attempts`, each under its own kind of key, and check it before they compare a secret.
 */
import { Hono } from 'hono';
import { userOf } from '../accounts';
import type { Context, Env } from '../context';
import { readAll, bodyOf, maybe, oneOf, refuse, readSent, shortText, text } from '../input';
import { isMarked } from '../marked-browsers';
import { openSession } from '../open-session';
import { Attempts, digest, isPassword, refuseCrowd, isSameSecret } from '../passwords';
import { checkWrite, deleteSessionCookie, secureCookies } from '../session';

const newAccount = {
  username: shortText,
  password: text,
  full_name: maybe(shortText),
  nickname: maybe(shortText),
  email: maybe(shortText),
  role: maybe(oneOf('admin', 'user')),
};

/** Requests that ask who is signed in, and that open or end a session. They work without one. */
export function auth(context: Context) {
  const { accounts, config, signInProviders } = context;
  const attempts = new Attempts();
  /** Who waits in line with a marked browser. One place each, or a single person could fill the line. */
  const places = new Set<number>();

  return new Hono<Env>()
    .get('/status', (c) =>
      c.json({
        active: accounts.exist(),
        setup_required: accounts.areAwaited(),
        instance_id: config.once('instance_id', () => crypto.randomUUID()),
        sync_version: 2,
        secure_cookies: secureCookies(c),
        oidc: {
          providers: signInProviders
            .active()
            .map(({ id, display_name, logo_url }) => ({ id, display_name, logo_url })),
          enable_email_password_login: config.isOn('password_login'),
        },
      }),
    )
    .get('/me', (c) => {
      const session = c.get('session');
      if (session) return c.json({ user: userOf(session.account), csrf: session.csrf });
      // A null user therefore means that there are no accounts yet. Somebody who is merely signed
      // out gets a 401 instead.
      if (accounts.exist()) refuse('server.sign_in_first', 401);
      return c.json({
        user: null,
        csrf: accounts.csrfBeforeAccounts(),
        created_at: accounts.beganAt(),
      });
    })
    .post('/login', async (c) => {
      const { username, password } = readAll(await bodyOf(c), { username: text, password: text });
      if (!config.isOn('password_login')) refuse('server.passwords_off', 403);
      const account = accounts.named(username);
      const marked = account && isMarked(c, context, account) ? account.id : undefined;
      // Wrong passwords of strangers don't count for a marked browser.
      const who = marked === undefined ? digest(username.trim().toLowerCase()) : String(marked);
      attempts.check(who);
      // A marked browser has a place of its own only while no other attempt for the same account
      // holds it. If account 7 is being checked already, a second attempt for 7 goes through
      // `refuseCrowd` like a stranger's.
      const hasPlace = marked !== undefined && !places.has(marked);
      if (!hasPlace) refuseCrowd();
      // The attempt counts as failed until the password is known to be right, so that many attempts
      // at once don't get around the wait.
      attempts.count(who, Date.now());
      if (hasPlace) places.add(marked);
      // An unknown name takes the same path without a stored password, and gets the same error
      // below as a wrong password. `finally` frees the place even if the check throws; otherwise
      // this account would stay in `places` and not get a place of its own again.
      const isRight = await isPassword(password, account?.password ?? undefined, hasPlace).finally(
        () => hasPlace && places.delete(marked),
      );
      if (!isRight || !account) return refuse('server.wrong_password', 401);
      attempts.forget(who);
      // Nobody waits for the new hash, and a failure is dropped, because the password was right
      // and the sign-in shouldn't depend on this.
      accounts.renewHash(account, password).catch(() => {});
      return openSession(context, c, account);
    })
    .post('/register', async (c) => {
      const account = readAll(await bodyOf(c), newAccount);
      // Once there is an account, only an administrator can add others, and the new account is
      // returned without opening a session for it. The first account has no session to check, so
      // `checkWrite` belongs in this branch alone.
      if (accounts.exist()) {
        checkWrite(c);
        if (c.get('session')?.account.role !== 'admin')
          refuse('server.administrator_adds_accounts', 403);
        return c.json({ user: userOf(await accounts.create(account)) });
      }
      // Two requests may both have found no account above. `onlyFirst` passes the condition on to
      // the creation itself.
      return openSession(context, c, await accounts.create(account, { onlyFirst: true }));
    })
    .post('/recover', async (c) => {
      const { token } = readSent(await bodyOf(c), { token: text });
      const expected = process.env.RECOVERY_TOKEN;
      attempts.check('recovery');
      // Without `RECOVERY_TOKEN` in the environment every token is refused, and these tries count
      // as failed too.
      if (!expected || !isSameSecret(token ?? '', expected)) {
        attempts.count('recovery', Date.now());
        return refuse('server.wrong_recovery_token', 403);
      }
      accounts.removeAll();
      deleteSessionCookie(c, context);
      return c.json({ ok: true });
    })
    .post('/logout', (c) => {
      checkWrite(c);
      const session = c.get('session');
      if (session) accounts.close(session);
      deleteSessionCookie(c, context);
      return c.json({ ok: true });
    });
}
