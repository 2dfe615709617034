import type { IDToken } from 'openid-client';
import type { Account } from './accounts';
import type { Context } from './context';
import { LONGEST_NAME, refuse } from './input';
import { Issuer, type PendingSignIn, providerName } from './issuer';
import type { SignInProvider } from './sign-in-providers';
import { stamp } from './times';

/** Signs people in with an account that they have elsewhere. */
export class SignIn {
  constructor(readonly context: Context) {}

  provider(id: number): SignInProvider {
    const { accounts, signInProviders } = this.context;
    // Otherwise the first person to come would take over everything that is saved here.
    if (!accounts.exist()) refuse('server.no_accounts_yet', 409);
    return (
      signInProviders.active().find((provider) => provider.id === id) ??
      refuse('server.no_such_sign_in', 404)
    );
  }

  issuer = (provider: SignInProvider) =>
    new Issuer(provider, this.context.signInProviders.secretOf(provider));

  /** `returned` is the address at which the person came back from the provider. */
  async finish(provider: SignInProvider, returned: URL, pending: PendingSignIn) {
    const { claims, idToken } = await this.issuer(provider).finish(returned, pending);
    return { account: await this.#accountOf(provider, claims), idToken };
  }

  /**
   * Links an account with somebody's account at the provider, which can open it from now on. Returns the
   * id token.
   */
  async link(
    provider: SignInProvider,
    returned: URL,
    pending: PendingSignIn,
    account: number,
  ): Promise<string> {
    const { claims, idToken } = await this.issuer(provider).finish(returned, pending);
    const { sub } = claims;
    const owner = this.#linkedTo(provider, sub);
    if (owner !== undefined && owner !== account)
      refuse('server.sign_in_taken', 409, { value: providerName(provider) });
    this.#keepLink(provider, sub, account, null);
    return idToken;
  }

  #linkedTo = (provider: SignInProvider, subject: string) =>
    this.context.sql.get<{ account: number }>(
      'SELECT account FROM sign_in_links WHERE provider = ? AND subject = ?',
      provider.id,
      subject,
    )?.account;

  #keepLink(
    provider: SignInProvider,
    subject: string,
    account: number,
    usedAt: string | null,
  ): void {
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

  async #accountOf(provider: SignInProvider, claims: IDToken): Promise<Account> {
    const { accounts, sql } = this.context;
    const linked = this.#linkedTo(provider, claims.sub);
    const account =
      (linked !== undefined ? accounts.get(linked) : undefined) ??
      this.#sameEmail(provider, claims) ??
      (await this.#register(provider, claims));
    this.#keepLink(provider, claims.sub, account.id, stamp(sql.tick()));
    return isAdmin(provider, claims) ? accounts.update(account.id, { role: 'admin' }) : account;
  }

  #sameEmail(provider: SignInProvider, { email, email_verified }: IDToken): Account | undefined {
    if (!provider.auto_link_verified_email || email_verified !== true || !email) return undefined;
    const address = String(email).toLowerCase();
    const found = this.context.accounts
      .all()
      .filter((account) => account.email === account.vouched_email)
      .filter((account) => account.email?.toLowerCase() === address);
    // A couple may share an address, but not a diary.
    if (found.length > 1)
      refuse('server.address_shared', 409, { address, provider: providerName(provider) });
    return found[0];
  }

  /**
   * Returns whether somebody here has or had this mail address, whoever vouches for it. If it is the same
   * person, a second account would hide their diary from them.
   */
  #hasAddress(address: unknown): boolean {
    const wanted = String(address ?? '').toLowerCase();
    return this.context.accounts
      .all()
      .flatMap(({ email, vouched_email }) => [email, vouched_email])
      .some((known) => !!known && known.toLowerCase() === wanted);
  }

  /**
   * Returns whether somebody here has this name and hasn't linked an account at the provider. That may
   * be the same person, too. Many providers write "Анна" as "анна".
   */
  #mayBeHere(provider: SignInProvider, username: string): boolean {
    const { accounts, sql } = this.context;
    const links = 'SELECT 1 FROM sign_in_links WHERE provider = ? AND account = ?';
    const wanted = username.trim().toLowerCase();
    return accounts
      .all()
      .filter((account) => account.username.toLowerCase() === wanted)
      .some(({ id }) => !sql.get(links, provider.id, id));
  }

  async #register(provider: SignInProvider, claims: IDToken): Promise<Account> {
    const { accounts, config } = this.context;
    const short = (claim: unknown) => String(claim).slice(0, LONGEST_NAME);
    const wanted = short(claims.preferred_username ?? claims.email ?? claims.name ?? claims.sub);
    const isKnown = this.#hasAddress(claims.email) || this.#mayBeHere(provider, wanted);
    if (!provider.auto_register_new_users || isKnown) {
      if (!config.isOn('password_login')) refuse('server.sign_in_unknown', 403);
      refuse('server.sign_in_unlinked', 403, { provider: providerName(provider) });
    }
    let username = wanted;
    for (let n = 2; accounts.named(username); n += 1) username = `${wanted} ${n}`;
    const full_name = claims.name ? short(claims.name) : null;
    // An address that nobody has verified must not open another account later.
    const email = claims.email_verified === true && claims.email ? String(claims.email) : null;
    return accounts.create({ username, full_name, email });
  }
}

function isAdmin({ admin_group_claim, admin_group_value }: SignInProvider, claims: IDToken) {
  if (!admin_group_claim || !admin_group_value) return false;
  return [claims[admin_group_claim]].flat().includes(admin_group_value);
}
