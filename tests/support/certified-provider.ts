import { createServer, type RequestListener } from 'node:http';
import type { AddressInfo } from 'node:net';
import { exportJWK, generateKeyPair } from 'jose';
import Provider from 'oidc-provider';

export const CLIENT = { client_id: 'zelvora', client_secret: 'kitchen-secret' };

/**
 * Starts a certified provider, which knows one client at one address. People may use any name, and have the
 * address `<name>@example.org`, but nobody has checked it.
 */
export async function certifiedProvider() {
  let answer: RequestListener = (_, response) => void response.writeHead(503).end();
  const server = createServer((request, response) => answer(request, response));
  await new Promise<void>((resolve) => server.listen(0, '127.0.0.1', resolve));
  const url = `http://127.0.0.1:${(server.address() as AddressInfo).port}`;

  return {
    url,
    /** Starts the provider, or starts it again. It then has new keys, and knows nobody any more. */
    async start(redirectUri: string): Promise<void> {
      const { privateKey } = await generateKeyPair('RS256', { extractable: true });
      const key = { ...(await exportJWK(privateKey)), alg: 'RS256', use: 'sig' };
      const provider = new Provider(url, {
        jwks: { keys: [key] },
        clients: [{ ...CLIENT, redirect_uris: [redirectUri] }],
        pkce: { required: () => true },
        claims: { profile: ['name', 'preferred_username'], email: ['email', 'email_verified'] },
        findAccount: (_: unknown, sub: string) => ({
          accountId: sub,
          claims: () => ({
            sub,
            name: sub,
            preferred_username: sub,
            email: `${sub}@example.org`,
            email_verified: false,
          }),
        }),
      });
      answer = provider.callback();
    },
    close: () =>
      new Promise((resolve) => {
        server.close(resolve);
        server.closeAllConnections();
      }),
  };
}
