import * as oidc from 'openid-client';
import { SECOND } from '@/domain/lengths-of-time';
import type { Sentence } from '@/domain/text-key';
import { refuse } from './input';
import { fetchOutside } from './fetch-outside';
import { withoutSlash, type SignInProvider } from './sign-in-providers';
import { say } from './texts';

/** The answer to a sign-in that is under way is checked against these values. */
export interface PendingSignIn {
  state: string;
  nonce: string;
  verifier: string;
}

/**
 * In seconds. A provider has to answer within this time, because pages wait for this server only a
 * little longer.
 */
const PATIENCE = 5;
/**
 * In milliseconds. A page that signs out waits only as long for two answers, and the second one can be
 * done without.
 */
const BOTH_ANSWERS = 4 * SECOND;
/** Proxies refuse longer addresses. A token with 300 groups is as long. */
const LONGEST_HINT = 6000;

const authentication: Record<string, (secret: string) => oidc.ClientAuth> = {
  client_secret_post: oidc.ClientSecretPost,
  client_secret_basic: oidc.ClientSecretBasic,
};

export const providerName = ({ display_name, issuer_url }: SignInProvider) =>
  display_name || new URL(issuer_url).host;

/**
 * Signs people in at a provider's server, as OpenID Connect describes it: with the code flow, PKCE
 * and all checks.
 */
export class Issuer {
  constructor(
    readonly provider: SignInProvider,
    readonly secret: string | undefined,
  ) {}

  /** The provider's own description of its addresses and abilities. */
  metadata = async (): Promise<oidc.ServerMetadata> => (await this.#discover()).serverMetadata();

  async begin(redirect_uri: string): Promise<{ url: URL; pending: PendingSignIn }> {
    const config = await this.#discover();
    const pending = {
      state: oidc.randomState(),
      nonce: oidc.randomNonce(),
      verifier: oidc.randomPKCECodeVerifier(),
    };
    const url = oidc.buildAuthorizationUrl(config, {
      redirect_uri,
      scope: this.provider.scope,
      state: pending.state,
      nonce: pending.nonce,
      code_challenge: await oidc.calculatePKCECodeChallenge(pending.verifier),
      code_challenge_method: 'S256',
    });
    return { url, pending };
  }

  /**
   * Returns who has signed in at the provider. `returned` is the address at which the person came
   * back.
   */
  async finish(
    returned: URL,
    pending: PendingSignIn,
  ): Promise<{ claims: oidc.IDToken; idToken: string }> {
    const config = await this.#discover();
    return this.#explained(async () => {
      const tokens = await oidc.authorizationCodeGrant(config, returned, {
        pkceCodeVerifier: pending.verifier,
        expectedState: pending.state,
        expectedNonce: pending.nonce,
        idTokenExpected: true,
      });
      const claims = tokens.claims()!;
      const wanted = ['email', this.provider.admin_group_claim || 'email'];
      const isWhole = wanted.every((claim) => claim in claims);
      // Some providers put only an id into the token. Everything else has to be asked for.
      if (isWhole || !config.serverMetadata().userinfo_endpoint)
        return { claims, idToken: tokens.id_token! };
      const more = await oidc.fetchUserInfo(config, tokens.access_token, claims.sub);
      return { claims: { ...more, ...claims }, idToken: tokens.id_token! };
    });
  }

  /**
   * Returns the address at which people sign out at the provider, too, if it has one. It names no way back,
   * because a provider that doesn't know this way shows an error and signs nobody out.
   */
  async end(idToken: string): Promise<string | null> {
    const signal = AbortSignal.timeout(BOTH_ANSWERS);
    const config = await this.#discover();
    const { end_session_endpoint, jwks_uri } = config.serverMetadata();
    if (!end_session_endpoint) return null;
    // For a token whose key it has replaced, a provider shows an error, too. Without a token it asks.
    const isValid =
      !!jwks_uri &&
      idToken.length <= LONGEST_HINT &&
      (await isKeyListed(idToken, jwks_uri, signal).catch(() => false));
    return oidc.buildEndSessionUrl(config, isValid ? { id_token_hint: idToken } : {}).href;
  }

  #discover(): Promise<oidc.Configuration> {
    const { client_id, issuer_url, token_endpoint_auth_method } = this.provider;
    const url = new URL(issuer_url);
    const authenticate = this.secret && authentication[token_endpoint_auth_method];
    const outside: oidc.CustomFetch = (url, options) => fetchOutside(url, options as RequestInit);
    const ask = (issuer: URL, fetch = outside) =>
      oidc.discovery(
        issuer,
        client_id,
        undefined,
        authenticate ? authenticate(this.secret!) : oidc.None(),
        {
          timeout: PATIENCE,
          [oidc.customFetch]: fetch,
          execute: [
            // Checks the signature also of tokens that came directly from the provider.
            oidc.enableNonRepudiationChecks,
            // A provider in a home network may have no certificate. The administrator who entered
            // its address knows that.
            ...(url.protocol === 'http:' ? [oidc.allowInsecureRequests] : []),
          ],
        },
      );
    return this.#explained(() =>
      ask(url).catch(async (error: Error) => {
        const said = otherProvider(error);
        // The address may have been entered without the slash at its end, or with one too many.
        if (!said || withoutSlash(said.issuer) !== withoutSlash(url.href)) throw error;
        // Nobody waits for the same answer twice.
        const config = await ask(new URL(said.issuer), async () => Response.json(said));
        config[oidc.customFetch] = outside;
        return config;
      }),
    );
  }

  async #explained<Result>(work: () => Promise<Result>): Promise<Result> {
    try {
      return await work();
    } catch (error) {
      const { key, values } = reasonOf(error as Error);
      const details = { name: providerName(this.provider), ...values };
      // Anybody can send a reason to this server. Its line breaks would look like lines of the log.
      const said = [say('en', key, details), deepest(error as Error).message];
      console.warn('[oidc]', ...said.map((text) => JSON.stringify(text)));
      return refuse(key, 502, details);
    }
  }
}

/** Returns whether a provider still has the key with which it has signed a token. */
async function isKeyListed(token: string, jwksUri: string, signal: AbortSignal): Promise<boolean> {
  const { kid } = JSON.parse(Buffer.from(token.split('.')[0]!, 'base64url').toString());
  const { keys } = await (await fetchOutside(jwksUri, { signal })).json();
  return keys.some((key: { kid?: string }) => key.kid === kid);
}

/** Returns the first cause of an error. If a connection is broken, only that one says why. */
const deepest = (error: Error): Error & { code?: string } =>
  error.cause instanceof Error ? deepest(error.cause) : error;

/** Returns how a provider describes itself, if it names another issuer than was entered. */
function otherProvider({ cause }: Error): oidc.ServerMetadata | undefined {
  const { attribute, body } = (cause ?? {}) as { attribute?: string; body?: oidc.ServerMetadata };
  return attribute === 'issuer' ? body : undefined;
}

/** Says what went wrong, for the person who can fix it. */
function reasonOf(error: Error & { code?: string }): Sentence {
  if (error instanceof oidc.AuthorizationResponseError)
    return error.error === 'access_denied'
      ? { key: 'server.provider_cancelled' }
      : {
          key: 'server.provider_refused',
          values: { reason: error.error_description ?? error.error },
        };
  if (
    error instanceof oidc.ResponseBodyError ||
    error instanceof oidc.WWWAuthenticateChallengeError
  )
    return { key: 'server.provider_rejects_server' };
  if (error.code === 'OAUTH_TIMEOUT' || error.name === 'TimeoutError')
    return { key: 'server.provider_late', values: { seconds: PATIENCE } };
  const issuer = otherProvider(error)?.issuer;
  if (issuer) return { key: 'server.provider_other_issuer', values: { issuer } };
  const first = deepest(error);
  if (/CERT|SIGNATURE/.test(first.code ?? '')) return { key: 'server.provider_certificate' };
  const { alg = '' } = (first.cause ?? {}) as { alg?: string };
  // Such a signature proves nothing: everybody who knows the client secret can make it.
  if (alg.startsWith('HS')) return { key: 'server.provider_without_key', values: { alg } };
  if (!error.code) return { key: 'server.provider_away' };
  return { key: 'server.provider_not_trusted', values: { reason: error.message } };
}
