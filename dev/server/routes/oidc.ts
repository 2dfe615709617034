/*
 * Runs sign-in through an outside provider in two requests: `/login` stores what was asked under a
 * random state and redirects, and `/callback` takes it up again to link an account or open a
 * session. A browser gets the session as a cookie; an app that sent a challenge gets a code, which
 * it trades for the session at `/handoff`. `/logout` only finds the provider's own logout address.
 * The two `Waiting` stores carry the state between requests, so these must reach the same
 * instance.
 */
import { createHash, randomBytes } from 'node:crypto';
import { Hono, type Context as Request } from 'hono';
import { getCookie, setCookie } from 'hono/cookie';
import { HTTPException } from 'hono/http-exception';
import type { Context, Env } from '../context';
import { all, bodyOf, idParam, maybe, refuse, sent, text } from '../input';
import { checkWrite, comesFromOwnPage, originOf, setSessionCookie } from '../session';
import { SignIn, type Pending } from '../sign-in';
import { Waiting } from '../waiting';

const MINUTE = 60_000;
/** Where the phone's app takes links. */
const APP = 'zelvora://oidc-callback';

interface Begun extends Pending {
  provider: number;
  /** The route that the person wanted, as a hash. */
  route: string;
  mobile: boolean;
  challenge?: string;
  /** The account that shall be opened this way from now on, instead of a sign-in. */
  linkTo?: number;
}
/**
 * What waits for the app behind its code. The challenge is only compared here and isn't sent back.
 */
interface HandOff {
  challenge: string;
  token: string;
  id_token_hint: string;
  provider_id: string;
}

/** Sign-in with an account elsewhere: by redirects in a browser, by a one-time code for the app. */
export function oidc(context: Context) {
  const { accounts, basePath } = context;
  const signIn = new SignIn(context);
  const begun = new Waiting<Begun>();
  const handOffs = new Waiting<HandOff>();
  const here = (c: Request) => `${originOf(c)}${basePath}`;

  /** The client decodes the value of an error once more than the address does. */
  function back(c: Request, { mobile, route }: Begun, result: Record<string, string>) {
    const query = new URLSearchParams(result);
    if (mobile) return c.redirect(`${APP}?${query}`);
    // The route is a hash with a query of its own, so the result is added inside it: `#/settings`
    // becomes `#/settings?oidc=ok`, and `#/settings?tab=2` gets `&oidc=ok`.
    return c.redirect(`${basePath}/${route}${route.includes('?') ? '&' : '?'}${query}`);
  }

  return new Hono<Env>()
    .get('/login/:id', async (c) => {
      const provider = signIn.provider(idParam(c));
      // Another site could otherwise give this account a second owner.
      const isLink = c.req.query('link') === '1';
      const linkTo = isLink && comesFromOwnPage(c) ? c.get('session')?.account.id : undefined;
      if (isLink && linkTo === undefined) refuse('Sign in first.', 401);
      const callback = `${here(c)}/api/auth/oidc/callback/${provider.id}`;
      const { url, pending } = await signIn.begin(provider, callback);
      const route = c.req.query('return') ?? '';
      // A return route that doesn't begin with `#/` is replaced by the start page, so the redirect
      // stays within this page.
      const asked: Begun = {
        ...pending,
        provider: provider.id,
        route: route.startsWith('#/') ? route : '#/',
        mobile: c.req.query('mobile') === '1',
        challenge: c.req.query('app_challenge'),
        linkTo,
      };
      // Lives ten minutes, as long as the cookie's 600 seconds. The cookie is `Lax` because the
      // provider sends the browser back from another site, where a `Strict` one would be left out.
      begun.put(pending.state, asked, 10 * MINUTE);
      // Only the browser that began may finish.
      setCookie(c, 'zv_sign_in', pending.state, {
        path: `${basePath}/api/auth/oidc`,
        httpOnly: true,
        sameSite: 'Lax',
        maxAge: 600,
      });
      return c.redirect(url.href);
    })
    .get('/callback/:id', async (c) => {
      const state = c.req.query('state');
      // The cookie is compared first, so a browser with another state doesn't use up the entry.
      const pending = getCookie(c, 'zv_sign_in') === state ? begun.take(state) : undefined;
      if (!pending || pending.provider !== idParam(c))
        return refuse('This sign-in took too long. Please begin again.');
      try {
        const provider = signIn.provider(pending.provider);
        // Rebuilds the address on the same origin and base path that `/login` put into `callback`,
        // whatever host the request itself names. `here` already ends in the base path, so it is
        // cut from the request's path: `/zv/api` would otherwise become `/zv/zv/api`.
        const returned = new URL(here(c) + c.req.path.slice(basePath.length));
        returned.search = new URL(c.req.url).search;
        // Linking ends here and opens no session, since the person already has one.
        if (pending.linkTo !== undefined) {
          await signIn.link(provider, returned, pending, pending.linkTo);
          return back(c, pending, { oidc: 'linked' });
        }
        const { account, idToken } = await signIn.finish(provider, returned, pending);
        const from = { provider: provider.id, idToken };
        const { token, hours } = accounts.open(account, from);
        if (!pending.mobile) {
          setSessionCookie(c, context, token, hours);
          return back(c, pending, { oidc: 'ok' });
        }
        const session = { token, id_token_hint: idToken, provider_id: String(provider.id) };
        if (!pending.challenge) return back(c, pending, session);
        // The link to the app carries only this code. The session waits two minutes for whoever
        // holds the verifier that matches the challenge.
        const code = randomBytes(24).toString('base64url');
        handOffs.put(code, { ...session, challenge: pending.challenge }, 2 * MINUTE);
        return back(c, pending, { code });
      } catch (error) {
        // Messages of an `HTTPException` are meant for the person and are passed on; other errors
        // go to the log and show a general sentence.
        if (!(error instanceof HTTPException)) console.error('[oidc]', error);
        const reason = error instanceof HTTPException ? error.message : 'The sign-in failed.';
        // `back` encodes once more: a space becomes `%20` here and `%2520` in the address.
        const result = encodeURIComponent(reason);
        return back(c, pending, pending.mobile ? { error: result } : { oidc_error: result });
      }
    })
    .post('/handoff', async (c) => {
      const { code, verifier } = all(await bodyOf(c), { code: text, verifier: maybe(text) });
      const handOff = handOffs.take(code);
      const digest = createHash('sha256')
        .update(verifier ?? '')
        .digest('base64url');
      if (!handOff || handOff.challenge !== digest)
        return refuse('This sign-in is no longer valid.');
      const { challenge: _, ...session } = handOff;
      return c.json(session);
    })
    .post('/logout', async (c) => {
      checkWrite(c);
      const hint = sent(await bodyOf(c), { providerId: maybe(text), idTokenHint: maybe(text) });
      const session = c.get('session');
      // The session's own provider and token come before those the client sends. Without a hint
      // `Number` gives NaN, which ends in a null address below.
      const provider = session?.provider ?? Number(hint.providerId);
      const idToken = session?.id_token ?? hint.idTokenHint;
      if (!provider || !idToken) return c.json({ logoutUrl: null });
      const home = c.req.query('mobile') ? undefined : `${here(c)}/`;
      // If the provider's address can't be had, the client gets null, just as after a sign-in by
      // password.
      const logoutUrl = await signIn
        .end(signIn.provider(provider), idToken, home)
        .catch(() => null);
      return c.json({ logoutUrl });
    });
}
