/*
 * Lists the other accounts of the server and lets people change their own profile. A change goes
 * through the field table first, then through the checks on the user name, and only then is it
 * written; the answer shows the account as the update returned it.
 */
import { Hono } from 'hono';
import { userOf } from '../accounts';
import type { Context, Env } from '../context';
import { bodyOf, date, maybe, refuse, sent, text } from '../input';

const profile = {
  username: text,
  full_name: maybe(text),
  nickname: maybe(text),
  email: maybe(text),
  avatar_url: maybe(text),
  birthday: maybe(date),
  gender: maybe(text),
};

/** The people of this server, and one's own place among them. */
export const users = ({ accounts }: Context) =>
  new Hono<Env>()
    .get('/users/list', (c) =>
      c.json(
        accounts
          .all()
          .filter(({ id }) => id !== c.get('owner'))
          .map(({ id, username, full_name, nickname }) => {
            return { id, username, full_name, name: nickname ?? full_name ?? username };
          }),
      ),
    )
    .put('/profile', async (c) => {
      const session = c.get('session') ?? refuse('This server has no accounts.', 409);
      const changes = sent(await bodyOf(c), profile);
      const taken = changes.username && accounts.named(changes.username);
      if (changes.username?.trim() === '') refuse('A user name is needed.');
      // Sending one's own present name finds one's own account, which is no conflict.
      if (taken && taken.id !== session.account.id)
        refuse(`There is already an account named ${taken.username}.`, 409);
      return c.json({ user: userOf(accounts.update(session.account.id, changes)) });
    });
