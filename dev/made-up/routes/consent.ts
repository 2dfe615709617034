/*
 * Serves the pages on which a made-up provider asks for access, and the callback that records the
 * answer. The state in the query ties a visit to the owner and maker that were put into
 * watches.away; the question carries it along as a hidden field, and the callback takes it out
 * before it stores any access. Without a state, the same page tells whether access is given and
 * offers to take it away. The callback answers with a redirect into the phone's app or to the web
 * page.
 */
import { Hono, type Context as Request } from 'hono';
import { createMiddleware } from 'hono/factory';
import { html } from 'hono/html';
import type { Context, Env } from '../../../server/context';
import { identify } from '../../../server/session';
import { makerOf, type Watches } from '../watches';

/**
 * Keyed by maker, not by the name in the path, so google-health and fitbit both show Fitbit.
 */
const NAMES = { fitbit: 'Fitbit', garmin: 'Garmin', withings: 'Withings' };

type Content = ReturnType<typeof html>;
const page = (name: string, content: Content) =>
  html`<!doctype html>
    <html lang="en">
      <head>
        <meta name="viewport" content="width=device-width" />
        <title>${name}, made up</title>
        <style>
          :root {
            color-scheme: light dark;
            font: 17px/1.5 system-ui;
          }
          body {
            max-width: 26rem;
            margin: 12vh auto;
            padding: 0 1.25rem;
          }
          button {
            min-height: 44px;
            margin: 0.25rem 0.5rem 0.25rem 0;
            padding: 0 1.25rem;
            font: inherit;
          }
        </style>
      </head>
      <body>
        <h1>${name}</h1>
        <p>
          This page stands in for ${name}. What it hands over is made up, and of a person who
          doesn't exist.
        </p>
        ${content}
      </body>
    </html>`;

/** Where a made-up provider asks whether its data may be read, and the way back from there. */
export function consent(context: Context, watches: Watches) {
  /** Nobody is signed in to Zelvora in the browser that a phone opens: the state tells who it is. */
  const who = createMiddleware<Env>(async (c, next) => {
    // This only looks: the callback runs behind this middleware and still has to take the same
    // entry.
    const away = watches.away.see(c.req.query('state'));
    if (!away?.isPhone) return identify(context)(c, next);
    c.set('owner', away.owner);
    await next();
  });

  const ask = (c: Request<Env>) => {
    const maker = makerOf(c);
    const state = c.req.query('state');
    // The form is sent with GET to the sibling path, and the pressed button adds its own pair:
    // Allow leads to callback?state=…&code=yes, Deny to callback?state=…&error=access_denied.
    const question = html`<p>May Zelvora read your steps, nights and weight?</p>
      <form action="callback">
        <input type="hidden" name="state" value="${state}" />
        <button name="code" value="yes">Allow</button>
        <button name="error" value="access_denied">Deny</button>
      </form>`;
    const given = html`<p>Zelvora may read your data.</p>
      <form method="post"><button>Take access away</button></form>`;
    const nothing = html`<p>Zelvora has no access to your data.</p>`;
    const isGiven = watches.get(c.get('owner'), maker).access === 'given';
    return c.html(page(NAMES[maker], state ? question : isGiven ? given : nothing));
  };

  return new Hono<Env>()
    .use('/:maker/consent', who)
    .use('/:maker/callback', who)
    .get('/:maker/consent', ask)
    .post('/:maker/consent', (c) => {
      const [owner, maker] = [c.get('owner'), makerOf(c)];
      // A link that was never made stays null. Otherwise the access isn't cleared here but marked,
      // so that checkAccess can tell the next sync that it was revoked.
      if (watches.get(owner, maker).access) watches.change(owner, maker, { access: 'taken away' });
      return ask(c);
    })
    .get('/:maker/callback', (c) => {
      const [owner, maker, { state, code, error }] = [c.get('owner'), makerOf(c), c.req.query()];
      // Taking the entry uses the state up, so a second visit with it ends in the message about
      // time.
      const away = watches.away.take(state);
      // Whoever is led to another one's way back lends them no watch.
      const isTheirs = away?.owner === owner && away.maker === maker;
      if (isTheirs && code) watches.change(owner, maker, { access: 'given' });
      const reason = isTheirs
        ? `Access was not given (${error}).`
        : 'This took too long. Please begin again.';
      // The app is told the name from the path, not the maker: google-health comes back as
      // google_health=connected.
      const name = c.req.param('maker').replace('-', '_');
      const result = new URLSearchParams(
        isTheirs && code ? { [name]: 'connected' } : { [name]: 'error', msg: reason },
      );
      return c.redirect(
        away?.isPhone ? `zelvora://wellness?${result}` : `${context.basePath}/?${result}#/wellness`,
      );
    });
}
