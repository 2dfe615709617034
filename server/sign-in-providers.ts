import type { AppConfig } from './app-config';
import type { Sql } from './database';
import { all, flag, list, maybe, oneOf, refuse, sent, text, type Reader } from './input';
import { administratorsGetIn, keepWayIn } from './way-in';

export interface SignInProvider {
  id: number;
  display_name: string;
  issuer_url: string;
  client_id: string;
  client_secret: string | null;
  /** Where it may send people back to. */
  redirect_uris: string[];
  scope: string;
  token_endpoint_auth_method: string;
  admin_group_claim: string | null;
  admin_group_value: string | null;
  auto_link_verified_email: 0 | 1;
  auto_register_new_users: 0 | 1;
  is_active: 0 | 1;
  logo_url: string | null;
  /** The variables that give it, as they begin; none for one that an administrator has entered. */
  environment: string | null;
}

const words: Reader<string> = (value, name) => text(value, name).trim();
const address =
  (refusal: 'server.issuer_begins' | 'server.redirect_begins'): Reader<string> =>
  (value, name) =>
    /^https?:\/\/[^/]/i.test(words(value, name)) && URL.canParse(words(value, name))
      ? words(value, name)
      : refuse(refusal, 400);
/** Variables are texts. */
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

/** In a redirect address it stands for the number that a new provider gets. */
const NEW = ':providerId';

/** Where people have accounts that open one here: entered by administrators, or given by the environment. */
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

  /** What this server shows of itself to the provider, beside its client ID. */
  secretOf = ({ client_secret, environment }: SignInProvider): string | undefined =>
    environment
      ? process.env[`${environment}CLIENT_SECRET`]
      : this.config.secrets.open(client_secret);

  create(body: Record<string, unknown>): SignInProvider {
    const provider = all(body, fields);
    return this.sql.write(() => this.#save(this.#insert(provider), provider));
  }

  update(id: number, body: Record<string, unknown>): SignInProvider {
    this.#refuseFixed(id);
    return keepWayIn(this, () => this.#save(id, sent(body, fields)), 'server.last_way_in');
  }

  /** Removes a provider. People who signed in with it keep their accounts. */
  remove(id: number): void {
    this.#refuseFixed(id);
    const remove = () => this.sql.run('DELETE FROM sign_in_providers WHERE id = ?', id);
    keepWayIn(this, remove, 'server.last_way_in');
  }

  /** Whether passwords let people in. */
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
   * A provider whose variables are gone stays, switched off: with them, people's links would be lost.
   * Where no administrator has a way in, passwords are allowed again.
   */
  readEnvironment = (): void => this.sql.write(() => this.#readEnvironment());

  #readEnvironment(): void {
    const given = Object.keys(process.env).flatMap(
      (name) => /^(OIDC_(?:\d+_)?)ISSUER_URL$/.exec(process.env[name] ? name : '')?.[1] ?? [],
    );
    for (const { id, environment } of this.all())
      if (environment && !given.includes(environment))
        this.sql.run(
          'UPDATE sign_in_providers SET environment = NULL, is_active = 0 WHERE id = ?',
          id,
        );
    for (const environment of given.sort()) this.#adopt(environment);
    const { config } = this;
    const isShut = this.sql.get('SELECT 1 FROM accounts') && !administratorsGetIn(this);
    if (isShut && !config.isOn('password_login') && !config.isFixed('password_login'))
      config.choose('password_login', true);
  }

  /** Also one that an administrator had entered before: people's links go on. */
  #adopt(environment: string): void {
    try {
      const provider = givenBy(environment);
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
function givenBy(environment: string): Fields {
  const value = (field: string) => process.env[environment + field.toUpperCase()] || undefined;
  const given = Object.fromEntries(Object.keys(fields).map((field) => [field, value(field)]));
  const redirect_uris = (value('redirect_uris') ?? '').split(/[\s,]+/);
  return all({ ...given, redirect_uris, client_secret: null }, fields);
}

/** Where a provider sends people back to, under this server's own address. */
export const callbackPath = (id: number) => `/api/auth/oidc/callback/${id}`;

function redirectsOf(id: number, uris: string[]): string[] {
  const path = callbackPath(id);
  const known = uris.map((uri) => uri.replace(NEW, String(id)));
  const wrong = known.find((uri) => !uri.endsWith(path));
  if (wrong) refuse('server.redirect_uri', 400, { path, wrong });
  return known;
}
