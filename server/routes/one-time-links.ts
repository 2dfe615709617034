/*
 * Sends reset links, checks tokens, and lets a person use a reset link or an invitation. Both uses
 * find the link by its token, set the password or create the account, and then open a session, so
 * that nobody has to sign in afterwards.
 */
import { Hono } from 'hono';
import type { Context, Env } from '../context';
import { readAll, bodyOf, maybe, oneOf, refuse, shortText, text } from '../input';
import { mailAddress } from '../letters';
import { openSession } from '../open-session';
import { Attempts, digest } from '../passwords';

/**
 * In milliseconds. The address is looked up this long after the answer. Otherwise people could tell
 * from the time that an answer takes whether there is such an account.
 */
const SOON = 20;

/** Requests of people who can't sign in: they ask for a link, or have one. */
export function oneTimeLinks(context: Context) {
  const { accounts, config, letters, links } = context;
  const attempts = new Attempts();

  function refuseIfPasswordsAreOff() {
    if (!config.isOn('password_login')) refuse('server.passwords_off', 403);
  }

  return new Hono<Env>()
    .post('/forgot-password', async (c) => {
      const { email } = readAll(await bodyOf(c), { email: mailAddress });
      refuseIfPasswordsAreOff();
      // This comes before the count below, so a failure here costs the person no attempt.
      letters.checkReady();
      // Lower case makes spellings of one address share a count.
      const who = digest(email.toLowerCase());
      const seconds = attempts.secondsLeft(who, Date.now());
      if (seconds) refuse('server.link_on_its_way', 429, { seconds });
      // Each address is counted, whether or not an account has it, so the 429 above doesn't give
      // away which ones exist.
      attempts.count(who, Date.now());
      // The answer has been given by the time this runs, so a failure can only be logged.
      // JSON.stringify keeps line breaks in the message from splitting the log entry.
      const send = () =>
        letters
          .sendResets(email)
          .catch((error: Error) =>
            console.error('[mail] no reset was sent:', JSON.stringify(error.message)),
          );
      setTimeout(send, SOON);
      return c.json({ ok: true });
    })
    .get('/validate-token', (c) => {
      const asked = readAll(c.req.query(), { token: text, type: oneOf('invite', 'reset') });
      const { account, email } = links.find(asked.type, asked.token);
      const username = account === null ? undefined : accounts.get(account)?.username;
      return c.json({ username, email: email ?? undefined });
    })
    .post('/reset-password', async (c) => {
      const { token, password } = readAll(await bodyOf(c), { token: text, password: text });
      refuseIfPasswordsAreOff();
      const link = links.find('reset', token);
      // The link is used up as a step of setPassword. Using it up beforehand would cost the person
      // their link if the password were then refused.
      await accounts.setPassword(link.account!, password, { first: () => links.useUp(link) });
      // The account is read again, so the session opens with its state after the change.
      return openSession(context, c, accounts.get(link.account!)!);
    })
    .post('/accept-invite', async (c) => {
      const { token, ...person } = readAll(await bodyOf(c), {
        token: text,
        username: shortText,
        password: text,
        full_name: maybe(shortText),
      });
      const link = links.find('invite', token);
      // Role and address come from the link and not from the request, so the invited person can't
      // choose their role.
      const account = await accounts.create(
        { ...person, role: link.role, email: link.email },
        { first: () => links.useUp(link) },
      );
      return openSession(context, c, account);
    });
}
