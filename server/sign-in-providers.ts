import type { AppConfig } from './app-config';
import type { Sql } from './database';
import { readAll, flag, list, maybe, oneOf, refuse, readSent, text, type Reader } from './input';
import { administratorsGetIn, keepWayIn } from './way-in';

export interface SignInProvider {
  id: number;
  display_name: string;
  issuer_url: string;
  client_id: string;
  client_secret: string | null;
  /** The addresses to which the provider may lead people back. */
  redirect_uris: string[];
  scope: string;
  token_endpoint_auth_method: string;
  admin_group_claim: string | null;
  admin_group_value: string | null;
  auto_link_verified_email: 0 | 1;
  auto_register_new_users: 0 | 1;
  is_active: 0 | 1;
  logo_url: string | null;
  /**
   * How the names of the environment variables begin that describe this provider, such as
   * "OIDC_2_". Null if an administrator has entered it.
   */
  environment: string | null;
}

const words: Reader<string> = (value, name) => text(value, name).trim();
const address =
  (refusal: 'server.issuer_begins' | 'server.redirect_begins'): Reader<string> =>
  (value, name) =>
    /^https?:\/\/[^/]/i.test(words(value, name)) && URL.canParse(words(value, name))
      ? words(value, name)
      : refuse(refusal, 400);
/** Reads a switch. Environment variables are texts, so "false" is off, too. */
const turned =
  (usual: 0 | 1): Reader<0 | 1> =>
  (value, name) =>
    flag(/^false$/i.test(String(value)) ? 0 : (value ?? usual), name);
/** People also copy the address of the metadata. The slash before this part may belong to the issuer. */
const METADATA = /\.well-known\/openid-configuration\/?$/;
export const withoutSlash = (url: string) => url.replace(/\/$/, '');
const optional = maybe(words);

const fields = {
  display_name: (value, name) => optional(value, name) ?? '',
  issuer_url: (value, name) => address('server.issuer_begins')(value, name).replace(METADATA, ''),
  client_id: (value, name) => words(value ?? '', name) || refuse('server.client_id_missing', 400),
  client_secret: maybe(text),
  redirect_uris: (value, name) =>
    list(optional)(value, name).flatMap((uri) =>
      uri ? [address('server.redirect_begins')(uri, name)] : [],
    ),
  scope: (value, name) => {
    const asked = (optional(value, name) ?? 'profile email').split(/\s+/);
    return [...new Set(['openid', ...asked])].join(' ');
  },
  token_endpoint_auth_method: (value, name) =>
    oneOf('client_secret_post', 'client_secret_basic', 'none')(value ?? 'client_secret_post', name),
  admin_group_claim: optional,
  admin_group_value: optional,
  auto_link_verified_email: turned(1),
  auto_register_new_users: turned(0),
  is_active: turned(1),
  logo_url: optional,
} satisfies { [Field in keyof SignInProvider]?: Reader<SignInProvider[Field]> };
type Fields = Pick<SignInProvider, keyof typeof fields>;

/** In a redirect address this stands for the id that a new provider gets. */
const NEW = ':providerId';

/**
 * The providers with which people sign in. Administrators enter them, or the environment describes
 * them.
 */
export class SignInProviders {
  constructor(
    readonly sql: Sql,
    readonly config: AppConfig,
  ) {
    this.readEnvironment();
  }

  all(): SignInProvider[] {
    return this.sql
      .all<SignInProvider & { redirect_uris: string }>(
        'SELECT * FROM sign_in_providers ORDER BY id',
      )
      .map((row) => ({ ...row, redirect_uris: JSON.parse(row.redirect_uris) }));
  }
  get(id: number): SignInProvider {
    return (
      this.all().find((provider) => provider.id === id) ?? refuse('server.no_such_provider', 404)
    );
  }
  active = (): SignInProvider[] => this.all().filter(({ is_active }) => is_active);
  fixed = (): number[] => this.all().flatMap(({ id, environment }) => (environment ? [id] : []));

  /** Returns the secret by which the provider recognises this server. */
  secretOf = ({ client_secret, environment }: SignInProvider): string | undefined =>
    environment
      ? process.env[`${environment}CLIENT_SECRET`]
      : this.config.secrets.open(client_secret);

  create(body: Record<string, unknown>): SignInProvider {
    const provider = readAll(body, fields);
    return this.sql.write(() => this.#save(this.#insert(provider), provider));
  }

  update(id: number, body: Record<string, unknown>): SignInProvider {
    this.#refuseFixed(id);
    return keepWayIn(this, () => this.#save(id, readSent(body, fields)), 'server.last_way_in');
  }

  /** Removes a provider. People who signed in with it keep their accounts. */
  remove(id: number): void {
    this.#refuseFixed(id);
    const remove = () => this.sql.run('DELETE FROM sign_in_providers WHERE id = ?', id);
    keepWayIn(this, remove, 'server.last_way_in');
  }

  /** Sets whether people can sign in with a password. */
  allowPasswords(allowed: boolean): void {
    keepWayIn(
      this,
      () => this.config.choose('password_login', allowed),
      'server.link_yourself_first',
    );
  }

  #refuseFixed(id: number): void {
    const { environment } = this.get(id);
    if (environment) refuse('server.provider_by_environment', 409, { environment });
  }

  #insert = ({ issuer_url, client_id }: Pick<Fields, 'issuer_url' | 'client_id'>): number =>
    this.sql.run(
      `INSERT INTO sign_in_providers (display_name, issuer_url, client_id) VALUES ('', ?, ?)`,
      issuer_url,
      client_id,
    ).id;

  #save(id: number, { client_secret, redirect_uris, ...rest }: Partial<Fields>): SignInProvider {
    const changes: Record<string, string | number | null> = rest;
    if (client_secret !== undefined)
      changes.client_secret = client_secret && this.config.secrets.seal(client_secret);
    if (redirect_uris) changes.redirect_uris = JSON.stringify(redirectsOf(id, redirect_uris));
    for (const [column, value] of Object.entries(changes))
      this.sql.run(`UPDATE sign_in_providers SET ${column} = ? WHERE id = ?`, value, id);
    return this.get(id);
  }

  /**
   * Reads the providers that the environment describes. One whose variables are gone is switched
   * off but not deleted, because people's links would go with it. If no administrator could sign in
   * any more, passwords are allowed again.
   */
  readEnvironment = (): void => this.sql.write(() => this.#readEnvironment());

  #readEnvironment(): void {
    const prefixes = Object.keys(process.env).flatMap(
      (name) => /^(OIDC_(?:\d+_)?)ISSUER_URL$/.exec(process.env[name] ? name : '')?.[1] ?? [],
    );
    for (const { id, environment } of this.all())
      if (environment && !prefixes.includes(environment))
        this.sql.run(
          'UPDATE sign_in_providers SET environment = NULL, is_active = 0 WHERE id = ?',
          id,
        );
    for (const environment of prefixes.sort()) this.#adopt(environment);
    const { config } = this;
    const isShut = this.sql.get('SELECT 1 FROM accounts') && !administratorsGetIn(this);
    if (isShut && !config.isOn('password_login') && !config.isFixed('password_login'))
      config.choose('password_login', true);
  }

  /**
   * Stores a provider that the environment describes. If an administrator had entered it before, it
   * takes that one over, so that people's links still work.
   */
  #adopt(environment: string): void {
    try {
      const provider = describedBy(environment);
      const { issuer_url, client_id } = provider;
      const known = this.all().find((one) =>
        one.environment
          ? one.environment === environment
          : withoutSlash(one.issuer_url) === withoutSlash(issuer_url) &&
            one.client_id === client_id,
      );
      const { id } = this.#save(known?.id ?? this.#insert(provider), provider);
      this.sql.run('UPDATE sign_in_providers SET environment = ? WHERE id = ?', environment, id);
    } catch (error) {
      throw new Error(`${environment}…: ${(error as Error).message}`, { cause: error });
    }
  }
}

/** Returns the provider that the environment describes, without its secret. */
function describedBy(environment: string): Fields {
  const value = (field: string) => process.env[environment + field.toUpperCase()] || undefined;
  const values = Object.fromEntries(Object.keys(fields).map((field) => [field, value(field)]));
  const redirect_uris = (value('redirect_uris') ?? '').split(/[\s,]+/);
  return readAll({ ...values, redirect_uris, client_secret: null }, fields);
}

/** Returns the path at which a provider leads people back to this server. */
export const callbackPath = (id: number | '*') => `/api/auth/oidc/callback/${id}`;

function redirectsOf(id: number, uris: string[]): string[] {
  const path = callbackPath(id);
  const known = uris.map((uri) => uri.replace(NEW, String(id)));
  const wrong = known.find((uri) => !uri.endsWith(path));
  if (wrong) refuse('server.redirect_uri', 400, { path, wrong });
  return known;
}
