/*
 * Tells clients how the server is set up, and lets administrators change one setting or try out
 * mail settings. Reading works for everybody, but `shownTo` gets a different audience for
 * administrators. Both requests that act are guarded by `onlyAdministrators`, and the mail test
 * uses what was typed without storing it.
 */
import { Hono } from 'hono';
import { onlyAdministrators, isAdministrator } from '../administrators';
import { readerOf } from '../app-config';
import type { Context, Env } from '../context';
import { isOn } from '../environment';
import { readAll, anything, bodyOf, maybe, text } from '../input';
import { mailAddress } from '../letters';
import { mailSettings, sendLetter } from '../mail';
import { voiceIn } from '../texts';
import { modelOfServer } from './ai';

/**
 * The settings of a mail server that is to be tested, saved or not. If the password is missing, the
 * saved one is used.
 */
const mailForm = {
  smtp_host: readerOf('smtp_host'),
  smtp_port: readerOf('smtp_port'),
  smtp_secure: readerOf('smtp_secure'),
  smtp_user: readerOf('smtp_user'),
  smtp_from: readerOf('smtp_from'),
  smtp_pass: maybe(readerOf('smtp_pass')),
};

/** What the server allows and what its environment has fixed. */
export function appConfig(context: Context) {
  const { accounts, config, signInProviders, sharing } = context;
  return new Hono<Env>()
    .get('/', (c) =>
      c.json({
        ...config.shownTo(isAdministrator(context, c) ? 'administrators' : 'everybody'),
        session_hours: Number(config.value('session_hours')),
        food_sharing_enabled: sharing(),
        registration_open: !accounts.exist(),
      }),
    )
    .put('/', onlyAdministrators(context), async (c) => {
      // The reader accepts `value` in whatever form it comes, because the form depends on `key`.
      // Nothing in this handler checks that the two fit together, so `chooseAsked` gets both.
      const { key, value } = readAll(await bodyOf(c), { key: text, value: anything });
      config.chooseAsked(key, value);
      return c.json({ ok: true });
    })
    .post('/test-email', onlyAdministrators(context), async (c) => {
      const { to, ...typed } = readAll(await bodyOf(c), { to: mailAddress, ...mailForm });
      // Typed fields replace these one by one, unless the environment fixes the host: then
      // everything typed except `to` is ignored. `smtp_pass` has to come after the spread of
      // `typed`, or a password left out of the form would overwrite the known one with nothing.
      const known = mailSettings(config);
      // The environment's password goes only to the mail server that the environment names.
      const settings = config.isFixed('smtp_host')
        ? known
        : { ...known, ...typed, smtp_pass: typed.smtp_pass ?? known.smtp_pass };
      const { say } = voiceIn(context.settings.language(c.get('owner')));
      // The answer waits for the sending, so an error thrown there takes the place of the success
      // below.
      await sendLetter(settings, {
        to,
        subject: say('letters.test.subject'),
        text: say('letters.test.text'),
      });
      return c.json({ to });
    })
    .get('/env-locks', (c) =>
      c.json({
        smtp: config.isFixed('smtp_host'),
        ai: !!modelOfServer(),
        ai_enabled: !!modelOfServer(),
        off_local: false,
        off_local_only: false,
        oidc_provider_ids: signInProviders.fixed().map(String),
        oidc_password_login_locked: config.isFixed('password_login'),
        dravick_connected: isOn('DRAVICK_CONNECTED'),
      }),
    );
}
