import { createHash, randomUUID } from 'node:crypto';
import { Hono, type Context } from 'hono';
import { html } from 'hono/html';
import { exportJWK, generateKeyPair, SignJWT, type JWTPayload } from 'jose';

/** The one client that this household has set up. */
export const KEYCLOAK_CLIENT = { client_id: 'zelvora', client_secret: 'kitchen-secret' };

interface Asked {
  client_id: string;
  redirect_uri: string;
  state: string;
  nonce: string;
  scope: string;
  code_challenge: string;
}

/** Wrong contents for the next tokens. Tests check that these are refused. */
interface Lies extends JWTPayload {
  /** Signed with a key that is not published. */
  forged?: boolean;
  /** Signed with the client's secret, as a provider without a key does it. */
  keyless?: boolean;
  /** The address that the provider gives as its own. */
  address?: string;
  /** The token has only the user's id. `userinfo` has all the rest. */
  brief?: boolean;
}

/** Returns the id and the secret of a client. It sends them in the form or in a header. */
function clientOf(c: Context, form: Record<string, unknown>) {
  const [, basic = ''] = /^Basic (.+)$/.exec(c.req.header('authorization') ?? '') ?? [];
  const [id, secret] = Buffer.from(basic, 'base64').toString().split(':').map(decodeURIComponent);
  return id ? { id, secret } : { id: form.client_id, secret: form.client_secret };
}

/** Keys are made when they are needed, because that takes longer than all the rest of this service. */
function keyPair() {
  let pair: ReturnType<typeof generateKeyPair> | undefined;
  return () => (pair ??= generateKeyPair('RS256'));
}

const idOf = (name: string) => createHash('sha256').update(name).digest('hex').slice(0, 32);

/**
 * A household's Keycloak with one realm. People can sign in with any name, and have the address
 * `<name>@example.org`. `PUT /lies` changes what the next tokens contain, `PUT /redirects` how the addresses
 * begin to which people may be led back.
 */
export function keycloak() {
  const keys = keyPair();
  const otherKeys = keyPair();
  const codes = new Map<string, Asked & { name: string }>();
  const people = new Map<string, JWTPayload>();
  let lies: Lies = {};
  let redirects: string[] = [];

  const realm = (c: Context) => {
    const { origin, pathname } = new URL(c.req.url);
    return origin + pathname.replace(/(\/realms\/[^/]+).*$/, '$1');
  };
  const personOf = (name: string): JWTPayload => ({
    sub: idOf(name.toLowerCase()),
    name,
    preferred_username: name.toLowerCase(),
    email: `${name.toLowerCase().replaceAll(' ', '.')}@example.org`,
    email_verified: true,
  });

  return new Hono()
    .put('/lies', async (c) => {
      lies = await c.req.json();
      return c.json(lies);
    })
    .put('/redirects', async (c) => {
      redirects = await c.req.json();
      return c.json(redirects);
    })
    .use('/realms/home/protocol/openid-connect/auth', async (c, next) => {
      const uri = c.req.query('redirect_uri') ?? '';
      if (redirects.some((known) => uri.startsWith(known))) return next();
      return c.text('Invalid parameter: redirect_uri', 400);
    })
    .get('/realms/home/.well-known/openid-configuration', (c) => {
      const at = realm(c);
      const path = `${at}/protocol/openid-connect`;
      return c.json({
        issuer: lies.address ?? at,
        authorization_endpoint: `${path}/auth`,
        token_endpoint: `${path}/token`,
        userinfo_endpoint: `${path}/userinfo`,
        jwks_uri: `${path}/certs`,
        end_session_endpoint: `${path}/logout`,
        response_types_supported: ['code'],
        subject_types_supported: ['public'],
        id_token_signing_alg_values_supported: [lies.keyless ? 'HS256' : 'RS256'],
        token_endpoint_auth_methods_supported: ['client_secret_basic', 'client_secret_post'],
        code_challenge_methods_supported: ['S256'],
      });
    })
    .get('/realms/home/protocol/openid-connect/certs', async (c) => {
      const key = await exportJWK((await keys()).publicKey);
      return c.json({ keys: [{ ...key, alg: 'RS256', use: 'sig' }] });
    })
    .get('/realms/home/protocol/openid-connect/auth', (c) =>
      c.html(
        html`<!doctype html>
          <title>Keycloak</title>
          <form method="post">
            <label>Name <input name="name" required autofocus /></label>
            <button>Continue</button>
            <a
              href="${c.req.query('redirect_uri')}?error=access_denied&state=${c.req.query('state')}"
              >Cancel</a
            >
          </form>`,
      ),
    )
    .post('/realms/home/protocol/openid-connect/auth', async (c) => {
      const { name } = await c.req.parseBody();
      const asked = c.req.query() as unknown as Asked;
      const code = randomUUID();
      codes.set(code, { ...asked, name: String(name) });
      return c.redirect(`${asked.redirect_uri}?code=${code}&state=${asked.state}`);
    })
    .post('/realms/home/protocol/openid-connect/token', async (c) => {
      const form = await c.req.parseBody();
      const { id, secret } = clientOf(c, form);
      if (id !== KEYCLOAK_CLIENT.client_id || secret !== KEYCLOAK_CLIENT.client_secret)
        return c.json({ error: 'unauthorized_client' }, 401);
      const asked = codes.get(String(form.code));
      codes.delete(String(form.code));
      const challenge = createHash('sha256').update(String(form.code_verifier)).digest('base64url');
      if (asked?.code_challenge !== challenge || asked.redirect_uri !== form.redirect_uri)
        return c.json({ error: 'invalid_grant' }, 400);

      const { forged, keyless, brief, address = realm(c), ...said } = lies;
      const person = { ...personOf(asked.name), ...said };
      const access_token = randomUUID();
      people.set(access_token, person);
      const id_token = await new SignJWT({
        iss: address,
        aud: asked.client_id,
        nonce: asked.nonce,
        ...(brief ? { sub: person.sub } : person),
      })
        .setProtectedHeader({ alg: keyless ? 'HS256' : 'RS256' })
        .setIssuedAt()
        .setExpirationTime('5m')
        .sign(
          keyless
            ? Buffer.from(KEYCLOAK_CLIENT.client_secret.padEnd(32))
            : (await (forged ? otherKeys : keys)()).privateKey,
        );
      return c.json({ access_token, token_type: 'Bearer', expires_in: 300, id_token });
    })
    .get('/realms/home/protocol/openid-connect/userinfo', (c) => {
      const person = people.get(c.req.header('authorization')?.replace('Bearer ', '') ?? '');
      return person ? c.json(person) : c.json({ error: 'invalid_token' }, 401);
    })
    .get('/realms/home/protocol/openid-connect/logout', (c) =>
      c.req.query('post_logout_redirect_uri')
        ? c.text('Invalid redirect uri', 400)
        : c.html('<!doctype html><title>Keycloak</title>You are signed out.'),
    );
}
