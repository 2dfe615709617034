import { createHash, randomBytes } from 'node:crypto';
import { Hono, type Context as Request } from 'hono';
import { getCookie, setCookie } from 'hono/cookie';
import { HTTPException } from 'hono/http-exception';
import { MINUTE } from '@/domain/lengths-of-time';
import type { Session } from '../accounts';
import type { Context, Env } from '../context';
import { readAll, bodyOf, idParam, maybe, refuse, readSent, Refusal, text } from '../input';
import { markBrowser } from '../marked-browsers';
import { answerReturns } from '../repeated';
import { checkWrite, comesFromOwnPage, originOf, setSessionCookie } from '../session';
import type { PendingSignIn } from '../issuer';
import { callbackPath, type SignInProvider } from '../sign-in-providers';
import { SignIn } from '../sign-in';
import { say } from '../texts';
import { Waiting } from '../waiting';

/** A browser leads back to the phone's app by this address. */
const APP = 'zelvora://oidc-callback';

/** Where somebody began to sign in, and is led back to. */
interface Origin {
  /** The route that the person wanted, as a hash. */
  route: string;
  mobile: boolean;
  /** The page's language, in which the person is told why they can't sign in. */
  language: string;
}
interface Begun extends PendingSignIn, Origin {
  provider: number;
  /** The address to which the provider leads the person back. */
  callback: string;
  challenge?: string;
  /**
   * If this is set, the person isn't signing in. The account of this session shall be linked with theirs
   * at the provider. Its cookie doesn't count when another site leads them back.
   */
  linkFrom?: Session;
}
interface HandOff {
  challenge: string;
  token: string;
  id_token_hint: string;
  provider_id: string;
}

function reasonOf(error: unknown, language: string): string {
  if (error instanceof Refusal) return say(language, error.code, error.values);
  return error instanceof HTTPException ? error.message : 'The sign-in failed.';
}

/**
 * Requests that sign people in through a provider. A browser gets its session by redirects, the
 * phone's app by a one-time code.
 */
export function oidc(context: Context) {
  const { accounts, basePath } = context;
  const signIn = new SignIn(context);
  const begun = new Waiting<Begun>();
  const handOffs = new Waiting<HandOff>();
  const here = (c: Request) => `${originOf(c)}${basePath}`;

  function back(c: Request, { mobile, route }: Origin, result: Record<string, string>) {
    const query = new URLSearchParams(result);
    if (mobile) return c.redirect(`${APP}?${query}`);
    return c.redirect(`${basePath}/${route}${route.includes('?') ? '&' : '?'}${query}`);
  }

  /**
   * If the work fails, this leads the person back to the app, which shows what went wrong. The
   * provider's and this server's addresses are opened as pages, so nothing else could show it.
   */
  async function orTell(c: Request, origin: Origin, work: () => Promise<Response>) {
    try {
      return await work();
    } catch (error) {
      if (!(error instanceof HTTPException)) console.error('[oidc]', error);
      // The client decodes this twice.
      const reason = encodeURIComponent(reasonOf(error, origin.language));
      return back(c, origin, origin.mobile ? { error: reason } : { oidc_error: reason });
    }
  }

  /**
   * Returns the address of this server that the provider knows. If it knows several, the one of the
   * host in use counts.
   */
  function callbackOf(c: Request, { id, redirect_uris }: SignInProvider): string {
    const { host } = new URL(here(c));
    const known = redirect_uris.find((uri) => new URL(uri).host === host) ?? redirect_uris[0];
    return known ?? here(c) + callbackPath(id);
  }

  return new Hono<Env>()
    .get('/login/:id', async (c) => {
      const route = c.req.query('return') ?? '';
      const origin = {
        route: route.startsWith('#/') ? route : '#/',
        mobile: c.req.query('mobile') === '1',
        language: c.req.query('language') ?? 'en',
      };
      // Otherwise another site could link somebody's account here with an attacker's account at the
      // provider.
      const isLink = c.req.query('link') === '1';
      const linkFrom = isLink && comesFromOwnPage(c) ? c.get('session') : undefined;
      if (isLink && !linkFrom) refuse('server.sign_in_first', 401);
      return orTell(c, origin, async () => {
        const provider = signIn.provider(idParam(c));
        const callback = callbackOf(c, provider);
        const home = new URL(callback);
        if (home.host !== new URL(here(c)).host && !c.req.query('moved')) {
          if (isLink) refuse('server.sign_in_elsewhere', 400, { host: home.host });
          // The cookie below has to belong to the host that the provider leads back to.
          home.pathname = home.pathname.replace('/callback/', '/login/');
          home.search = String(new URLSearchParams({ ...c.req.query(), moved: '1' }));
          return c.redirect(home.href);
        }
        const { url, pending } = await signIn.issuer(provider).begin(callback);
        const challenge = c.req.query('app_challenge');
        const asked = {
          ...pending,
          ...origin,
          provider: provider.id,
          callback,
          challenge,
          linkFrom,
        };
        begun.put(pending.state, asked, 10 * MINUTE);
        // Only the browser that began to sign in may finish it.
        setCookie(c, 'zv_sign_in', pending.state, {
          path: `${basePath}/api/auth/oidc`,
          httpOnly: true,
          sameSite: 'Lax',
          maxAge: 600,
        });
        return c.redirect(url.href);
      });
    })
    .get('/callback/:id', answerReturns(), async (c) => {
      const state = c.req.query('state');
      const pending = getCookie(c, 'zv_sign_in') === state ? begun.take(state) : undefined;
      const origin = pending ?? { route: '#/', mobile: false, language: 'en' };
      return orTell(c, origin, async () => {
        if (!pending || pending.provider !== idParam(c)) return refuse('server.sign_in_too_long');
        const provider = signIn.provider(pending.provider);
        const returned = new URL(pending.callback);
        returned.search = new URL(c.req.url).search;
        const { linkFrom } = pending;
        if (linkFrom) {
          const idToken = await signIn.link(provider, returned, pending, linkFrom.account.id);
          accounts.joinProvider(linkFrom, { provider: provider.id, idToken });
          return back(c, pending, { oidc: 'linked' });
        }
        const { account, idToken } = await signIn.finish(provider, returned, pending);
        const from = { provider: provider.id, idToken };
        const { token, hours } = accounts.open(account, from);
        if (!pending.mobile) {
          setSessionCookie(c, context, token, hours);
          markBrowser(c, context, account);
          return back(c, pending, { oidc: 'ok' });
        }
        const session = { token, id_token_hint: idToken, provider_id: String(provider.id) };
        if (!pending.challenge) return back(c, pending, session);
        const code = randomBytes(24).toString('base64url');
        handOffs.put(code, { ...session, challenge: pending.challenge }, 2 * MINUTE);
        return back(c, pending, { code });
      });
    })
    .post('/handoff', async (c) => {
      const { code, verifier } = readAll(await bodyOf(c), { code: text, verifier: maybe(text) });
      const handOff = handOffs.take(code);
      const digest = createHash('sha256')
        .update(verifier ?? '')
        .digest('base64url');
      if (!handOff || handOff.challenge !== digest) return refuse('server.sign_in_ended');
      const { challenge: _, ...session } = handOff;
      return c.json(session);
    })
    .post('/logout', async (c) => {
      checkWrite(c);
      const hint = readSent(await bodyOf(c), { providerId: maybe(text), idTokenHint: maybe(text) });
      const session = c.get('session');
      const provider = session?.provider ?? Number(hint.providerId);
      const idToken = session?.id_token ?? hint.idTokenHint;
      if (!provider || !idToken) return c.json({ logoutUrl: null });
      // The provider may have been removed, or may not answer.
      const end = async () => signIn.issuer(signIn.provider(provider)).end(idToken);
      return c.json({ logoutUrl: await end().catch(() => null) });
    });
}
