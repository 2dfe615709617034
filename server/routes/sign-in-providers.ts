/*
 * Answers requests for listing, creating, changing, deleting and trying out the providers for
 * signing in, and for switching sign-in by password. The handlers turn the request into plain
 * values and leave storing to the `signInProviders` object of the context. Where a provider itself
 * is the answer, it goes through `shown` first, so that one place decides what leaves the server.
 */
import { Hono, type Context as Request } from 'hono';
import { HTTPException } from 'hono/http-exception';
import type { Context, Env } from '../context';
import { readAll, bodyOf, flag, idParam } from '../input';
import { Issuer } from '../issuer';
import { callbackPath, type SignInProvider } from '../sign-in-providers';
import { originOf } from '../session';

/**
 * Requests of administrators: with which providers people sign in, and whether passwords are
 * allowed, too.
 */
export function signInProviders(context: Context) {
  const { basePath, config, signInProviders: providers } = context;

  /** Returns a provider as administrators see it, without its secret. */
  function shown(c: Request, { client_secret: _, environment, ...provider }: SignInProvider) {
    const usual = [originOf(c) + basePath + callbackPath(provider.id)];
    // An empty list is answered with the address made from this request's own origin. The stored
    // provider doesn't change.
    const redirect_uris = provider.redirect_uris.length ? provider.redirect_uris : usual;
    // Of `environment` only a yes or no goes out, never its value.
    return { ...provider, redirect_uris, env_locked: !!environment };
  }
  const passwords = () => ({ enable_email_password_login: config.isOn('password_login') });

  return new Hono<Env>()
    .get('/providers', (c) =>
      c.json({ providers: providers.all().map((one) => shown(c, one)), ...passwords() }),
    )
    .post('/providers', async (c) => c.json(shown(c, providers.create(await bodyOf(c)))))
    .put('/providers/:id', async (c) =>
      c.json(shown(c, providers.update(idParam(c), await bodyOf(c)))),
    )
    .delete('/providers/:id', (c) => {
      providers.remove(idParam(c));
      return c.json({ ok: true });
    })
    .post('/providers/:id/test', async (c) => {
      // This stands outside the `try`, so an error thrown here isn't reported as a failed test.
      const provider = providers.get(idParam(c));
      try {
        const found = await new Issuer(provider, providers.secretOf(provider)).metadata();
        const { issuer, authorization_endpoint, token_endpoint, end_session_endpoint } = found;
        const said = { issuer, authorization_endpoint, token_endpoint, end_session_endpoint };
        return c.json({ ok: true, ...said });
      } catch (error) {
        // Only an `HTTPException` counts as the result of the test and is answered with `ok:
        // false` and the status 200.
        if (!(error instanceof HTTPException)) throw error;
        return c.json({ ok: false, error: error.message });
      }
    })
    .put('/password-login', async (c) => {
      providers.allowPasswords(readAll(await bodyOf(c), { enabled: flag }).enabled === 1);
      return c.json(passwords());
    });
}
