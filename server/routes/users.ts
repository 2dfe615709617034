/*
 * Lists the other people on this server and lets somebody change their profile, change their
 * password or delete their account. The list needs only the owner of the request. The other three
 * start from `ownSession`, so they act on the account of the session and never on an id from the
 * request.
 */
import { Hono, type Context as Request } from 'hono';
import { userOf } from '../accounts';
import type { Context, Env } from '../context';
import {
  readAll,
  bodyOf,
  date,
  maybe,
  refuse,
  readSent,
  shortText,
  text,
  textUpTo,
} from '../input';
import { markBrowser } from '../marked-browsers';
import { Attempts, isPassword } from '../passwords';
import { deleteSessionCookie, isOwnPage } from '../session';

const profile = {
  username: shortText,
  full_name: maybe(shortText),
  nickname: maybe(shortText),
  email: maybe(shortText),
  // If the upload of a photo fails, this is the photo itself as a text.
  avatar_url: maybe(textUpTo(5_000_000)),
  birthday: maybe(date),
  gender: maybe(shortText),
};

/**
 * Where there is no session, there is no account to change, hence the conflict status.
 */
const ownSession = (c: Request<Env>) => c.get('session') ?? refuse('server.no_accounts', 409);

/** Requests for the list of people on this server, and about one's own account. */
export function users(context: Context) {
  const { accounts } = context;
  const attempts = new Attempts();

  return new Hono<Env>()
    .get('/users/list', (c) =>
      c.json(
        accounts
          .all()
          .filter(({ id }) => id !== c.get('owner'))
          .map(({ id, username, full_name, nickname }) => {
            // The first name that isn't null wins: with no nickname and the full name "Ann Lee",
            // the answer is "Ann Lee".
            return { id, username, full_name, name: nickname ?? full_name ?? username };
          }),
      ),
    )
    .put('/profile', async (c) => {
      const session = ownSession(c);
      const changes = readSent(await bodyOf(c), profile);
      const taken = changes.username && accounts.named(changes.username);
      // A name that wasn't sent is undefined here and passes, so the other fields can be changed
      // alone.
      if (changes.username?.trim() === '') refuse('server.user_name_needed');
      // One's own name is no conflict, so a form may send it back unchanged.
      if (taken && taken.id !== session.account.id)
        refuse('server.name_taken', 409, { username: taken.username });
      return c.json({ user: userOf(accounts.update(session.account.id, changes)) });
    })
    .put('/password', async (c) => {
      const session = ownSession(c);
      const { id, password } = session.account;
      const known = { current_password: maybe(text), new_password: text };
      const { current_password, new_password } = readAll(await bodyOf(c), known);
      // An account without a password sets its first one without giving a current one.
      if (password) {
        attempts.check(String(id));
        // The attempt is counted before the slow comparison, so that requests sent at the same
        // time can't all pass `check` first. Success clears the count below.
        attempts.count(String(id), Date.now());
        if (!(await isPassword(current_password ?? '', password)))
          refuse('server.current_password_wrong');
        attempts.forget(String(id));
      }
      await accounts.setPassword(id, new_password, { except: session });
      // The account is fetched again, because the one in `session` was read before the change.
      if (isOwnPage(c)) markBrowser(c, context, accounts.get(id)!);
      return c.json({ ok: true });
    })
    .delete('/me', (c) => {
      accounts.remove(ownSession(c).account);
      deleteSessionCookie(c, context);
      return c.json({ ok: true });
    });
}
