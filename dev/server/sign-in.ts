/*
 * Signs people in through an OpenID Connect provider and ties the provider's subject to a local
 * account. This takes two requests: `begin` makes the address for the browser and the values that
 * must be kept until the return, and `finish` or `link` redeems the returned address with those
 * same values. `finish` then finds or creates the account, while `link` is told which account it
 * is. Links are rows in `sign_in_links`, one for each pair of provider and subject.
 */
import * as oidc from 'openid-client';
import type { Account } from './accounts';
import type { Context } from './context';
import { refuse } from './input';
import { stamp } from './times';

export interface Provider {
  id: number;
  display_name: string;
  issuer_url: string;
  client_id: string;
  client_secret: string | null;
  scope: string;
  token_endpoint_auth_method: string;
  admin_group_claim: string | null;
  admin_group_value: string | null;
  auto_link_verified_email: 0 | 1;
  auto_register_new_users: 0 | 1;
}

/** What a sign-in that is under way must bring back. */
export interface Pending {
  state: string;
  nonce: string;
  verifier: string;
}

/**
 * The keys are the values of `token_endpoint_auth_method`. A method that isn't listed is treated
 * as `client_secret_post` in `discover`.
 */
const authentication: Record<string, (secret: string) => oidc.ClientAuth> = {
  client_secret_post: oidc.ClientSecretPost,
  client_secret_basic: oidc.ClientSecretBasic,
  none: () => oidc.None(),
};

/** Signs people in with an account that they have elsewhere (OpenID Connect, code flow with PKCE). */
export class SignIn {
  constructor(readonly context: Context) {}

  provider(id: number): Provider {
    return (
      this.context.sql.get<Provider>(
        'SELECT * FROM sign_in_providers WHERE id = ? AND is_active',
        id,
      ) ?? refuse('There is no such sign-in.', 404)
    );
  }

  async begin(provider: Provider, callback: string): Promise<{ url: URL; pending: Pending }> {
    const pending = {
      state: oidc.randomState(),
      nonce: oidc.randomNonce(),
      verifier: oidc.randomPKCECodeVerifier(),
    };
    // The address carries only the S256 hash of the verifier. The verifier itself stays in
    // `pending` and is first sent when the code is redeemed.
    const url = oidc.buildAuthorizationUrl(await discover(provider), {
      redirect_uri: callback,
      scope: provider.scope,
      state: pending.state,
      nonce: pending.nonce,
      code_challenge: await oidc.calculatePKCECodeChallenge(pending.verifier),
      code_challenge_method: 'S256',
    });
    return { url, pending };
  }

  /** `returned` is the callback's address as the provider has called it. */
  async finish(provider: Provider, returned: URL, pending: Pending) {
    const tokens = await redeem(provider, returned, pending);
    const account = await this.#accountOf(provider, tokens.claims()!);
    return { account, idToken: tokens.id_token! };
  }

  /** From now on this account can also be opened with the one that somebody has at the provider. */
  async link(provider: Provider, returned: URL, pending: Pending, account: number): Promise<void> {
    const { sub } = (await redeem(provider, returned, pending)).claims()!;
    const owner = this.#linkedTo(provider, sub);
    // Linking the same sign-in to the same account again is allowed and changes nothing.
    if (owner !== undefined && owner !== account)
      refuse(`This ${provider.display_name} sign-in belongs to somebody else here.`, 409);
    this.#keepLink(provider, sub, account, null);
  }

  #linkedTo = (provider: Provider, subject: string) =>
    this.context.sql.get<{ account: number }>(
      'SELECT account FROM sign_in_links WHERE provider = ? AND subject = ?',
      provider.id,
      subject,
    )?.account;

  /**
   * An existing link keeps its account, because a conflict updates nothing but `last_login_at`.
   * With null for `usedAt`, as `link` passes it, `coalesce` keeps the time that is already stored.
   */
  #keepLink(provider: Provider, subject: string, account: number, usedAt: string | null): void {
    this.context.sql.run(
      `INSERT INTO sign_in_links (provider, subject, account, last_login_at) VALUES (?, ?, ?, ?)
       ON CONFLICT (provider, subject)
       DO UPDATE SET last_login_at = coalesce(excluded.last_login_at, last_login_at)`,
      provider.id,
      subject,
      account,
      usedAt,
    );
  }

  /** Where to sign out at the provider too, if it offers that. */
  async end(provider: Provider, idToken: string, back?: string): Promise<string | null> {
    const config = await discover(provider);
    if (!config.serverMetadata().end_session_endpoint) return null;
    return oidc.buildEndSessionUrl(config, {
      id_token_hint: idToken,
      ...(back && { post_logout_redirect_uri: back }),
    }).href;
  }

  async #accountOf(provider: Provider, claims: oidc.IDToken): Promise<Account> {
    const { accounts, sql } = this.context;
    // The order matters. A stored link comes before the email, so somebody whose address changes
    // at the provider still reaches the same account. Registering comes last because it creates an
    // account or refuses.
    const linked = this.#linkedTo(provider, claims.sub);
    const account =
      (linked !== undefined ? accounts.get(linked) : undefined) ??
      this.#sameEmail(provider, claims) ??
      (await this.#register(provider, claims));
    this.#keepLink(provider, claims.sub, account.id, stamp(sql.tick()));
    // Being in the group makes an account an administrator at sign-in. Not being in it leaves the
    // role as it is, so nobody loses the role here.
    return isAdmin(provider, claims) ? accounts.update(account.id, { role: 'admin' }) : account;
  }

  #sameEmail(provider: Provider, { email, email_verified }: oidc.IDToken): Account | undefined {
    if (!provider.auto_link_verified_email || email_verified !== true || !email) return undefined;
    const address = String(email).toLowerCase();
    // An account counts only while its email equals its `vouched_email`. Accounts with null in
    // both pass the filter, but they can't match the address, which is never null.
    return this.context.accounts
      .all()
      .filter((account) => account.email === account.vouched_email)
      .find((account) => account.email?.toLowerCase() === address);
  }

  async #register(provider: Provider, claims: oidc.IDToken): Promise<Account> {
    const { accounts } = this.context;
    if (!provider.auto_register_new_users)
      refuse('Nobody here has this sign-in. Ask your administrator for an account.', 403);
    // Every ID token has a `sub`, so there is a name even if the provider sends no other claim.
    const wanted = String(claims.preferred_username ?? claims.email ?? claims.name ?? claims.sub);
    let username = wanted;
    // If `anna` and `anna 2` are taken, the loop stops at `anna 3`.
    for (let n = 2; accounts.named(username); n += 1) username = `${wanted} ${n}`;
    const full_name = claims.name ? String(claims.name) : null;
    // An address that nobody has verified must not open another account later.
    const email = claims.email_verified === true && claims.email ? String(claims.email) : null;
    return accounts.create({ username, full_name, email });
  }
}

/**
 * Throws if the state, the nonce or the ID token isn't as expected. That is why the callers may
 * use `claims()!` and `id_token!` afterwards.
 */
const redeem = async (provider: Provider, returned: URL, pending: Pending) =>
  oidc.authorizationCodeGrant(await discover(provider), returned, {
    pkceCodeVerifier: pending.verifier,
    expectedState: pending.state,
    expectedNonce: pending.nonce,
    idTokenExpected: true,
  });

/**
 * Fetches the provider's metadata anew on each call, so a changed row takes effect at the next
 * step of a sign-in.
 */
async function discover(provider: Provider): Promise<oidc.Configuration> {
  const issuer = new URL(provider.issuer_url);
  const authenticate = authentication[provider.token_endpoint_auth_method] ?? oidc.ClientSecretPost;
  return oidc.discovery(
    issuer,
    provider.client_id,
    undefined,
    authenticate(provider.client_secret ?? ''),
    // A provider at home may have no certificate; whoever entered its address knows.
    { execute: issuer.protocol === 'http:' ? [oidc.allowInsecureRequests] : [] },
  );
}

function isAdmin({ admin_group_claim, admin_group_value }: Provider, claims: oidc.IDToken) {
  if (!admin_group_claim || !admin_group_value) return false;
  // The claim may be a single value or a list: `'staff'` and `['staff', 'admins']` both become a
  // flat list. A missing claim becomes `[undefined]`, which matches no group.
  return [claims[admin_group_claim]].flat().includes(admin_group_value);
}
