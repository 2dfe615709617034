/*
 * Plays an OpenID provider for the code flow, with its signing keys and its codes held in memory.
 * `POST /` stores a provider row whose issuer is this same app, so discovery leads back here. The
 * form then turns a typed name into a code, and the token endpoint turns that code into a signed
 * ID token with the nonce of the first request.
 */
import { randomUUID } from 'node:crypto';
import { Hono, type Context as Request } from 'hono';
import { html } from 'hono/html';
import { exportJWK, generateKeyPair, SignJWT } from 'jose';
import type { Context } from '../context';
import { originOf } from '../session';

interface Asked {
  client_id: string;
  redirect_uri: string;
  state: string;
  nonce: string;
}

/**
 * A small OpenID provider where everybody is who they say they are. It asks for a name and signs in
 * `<name>@example.org`, verified. `POST /` offers it on the sign-in page.
 */
export function provider({ sql, basePath }: Context) {
  // This is a promise, awaited where it is needed, so that `provider` itself can stay synchronous.
  // One pair serves the whole life of the app, so the key from `/keys` fits the tokens it has
  // signed.
  const keys = generateKeyPair('RS256');
  const codes = new Map<string, Asked & { name: string }>();
  // Clients compare the issuer in the metadata and in the token with the one they were given. All
  // three come from here, so they agree as long as the server is reached at the same origin.
  const issuer = (c: Request) => `${originOf(c)}${basePath}/test/provider`;

  return new Hono()
    .post('/', async (c) => {
      // The body may replace any of these defaults. Without readable JSON they stay as they are.
      const row = {
        display_name: 'Kitchen Key',
        auto_register_new_users: 1,
        auto_link_verified_email: 1,
        ...((await c.req.json().catch(() => ({}))) as object),
      };
      const { id } = sql.run(
        `INSERT INTO sign_in_providers (display_name, issuer_url, client_id, client_secret,
           auto_register_new_users, auto_link_verified_email) VALUES (?, ?, 'zelvora', 'secret', ?, ?)`,
        row.display_name,
        issuer(c),
        row.auto_register_new_users,
        row.auto_link_verified_email,
      );
      return c.json({ id });
    })
    .get('/.well-known/openid-configuration', (c) => {
      const at = issuer(c);
      return c.json({
        issuer: at,
        authorization_endpoint: `${at}/authorize`,
        token_endpoint: `${at}/token`,
        jwks_uri: `${at}/keys`,
        end_session_endpoint: `${at}/end`,
        response_types_supported: ['code'],
        subject_types_supported: ['public'],
        id_token_signing_alg_values_supported: ['RS256'],
      });
    })
    .get('/keys', async (c) => {
      const key = await exportJWK((await keys).publicKey);
      return c.json({ keys: [{ ...key, alg: 'RS256', use: 'sig' }] });
    })
    .get('/authorize', (c) =>
      c.html(
        html`<!doctype html>
          <title>Kitchen Key</title>
          <form method="post">
            <label>Name <input name="name" required autofocus /></label>
            <button>Continue</button>
          </form>`,
      ),
    )
    .post('/authorize', async (c) => {
      const { name } = await c.req.parseBody();
      // The form has no action, so it posts to the address it was shown at, and the app's query
      // arrives a second time.
      const asked = c.req.query() as unknown as Asked;
      const code = randomUUID();
      codes.set(code, { ...asked, name: String(name) });
      return c.redirect(`${asked.redirect_uri}?code=${code}&state=${asked.state}`);
    })
    .post('/token', async (c) => {
      const asked = codes.get(String((await c.req.parseBody()).code));
      if (!asked) return c.json({ error: 'invalid_grant' }, 400);
      // The address is also the subject, so `Ada` and `ada` are the same person to the app.
      const email = `${asked.name.toLowerCase()}@example.org`;
      const id_token = await new SignJWT({
        name: asked.name,
        preferred_username: asked.name.toLowerCase(),
        email,
        email_verified: true,
        nonce: asked.nonce,
      })
        .setProtectedHeader({ alg: 'RS256' })
        .setIssuer(issuer(c))
        .setAudience(asked.client_id)
        .setSubject(email)
        .setIssuedAt()
        .setExpirationTime('5m')
        .sign((await keys).privateKey);
      return c.json({ access_token: randomUUID(), token_type: 'bearer', id_token });
    })
    .get('/end', (c) => c.html('<!doctype html><title>Kitchen Key</title>Signed out.'));
}
