/*
 * Supplies the starting values for an OpenID Connect sign-in form, and recognises which product a
 * stored provider belongs to. A lookup by id leads from a choice to its preset, and detection
 * leads from a provider's name and address to an id. Both fall back to the custom preset, so a
 * caller gets a result for unknown input too. The ids join the list of presets to the table of
 * signs, so they have to be spelled the same in both.
 */
import type { ProviderFields } from '@/data/api/sign-in-providers';
import type { TextKey } from '@/i18n';

/**
 * Each preset has to give all of these, if only as an empty text, so the compiler reports one that
 * was forgotten.
 */
type Filled =
  'scope' | 'token_endpoint_auth_method' | 'admin_group_claim' | 'display_name' | 'logo_url';
export type HiddenField = 'admin_group_claim' | 'admin_group_value';

/** The usual values for a product that people sign in with. They fill in the form. */
export interface OidcPreset {
  /**
   * Has to be unique, because the lookup stops at the first preset with the id.
   */
  id: string;
  /** A name, or the key of a text. */
  name: string;
  /** The icon that is shown if there is no logo. */
  icon: string;
  /**
   * The group's value is optional: a preset that leaves it out says nothing about that field,
   * while Google's sets it to the empty text.
   */
  defaults: Pick<ProviderFields, Filled> & Partial<Pick<ProviderFields, 'admin_group_value'>>;
  /** An example of its issuer URL. */
  issuer_hint: string;
  help: TextKey;
  hides?: readonly HiddenField[];
}

const SCOPE = 'openid profile email';
/**
 * The path is the icon's name and its colour in hex, such as auth0/EB5424.
 */
const brand = (path: string) => `https://cdn.simpleicons.org/${path}`;

/**
 * Has to stand above the list, because Auth0 and Google spread its defaults while the module
 * loads.
 */
export const CUSTOM_PRESET: OidcPreset = {
  id: 'custom',
  name: 'settings_auth.presets.custom_name',
  icon: 'badge',
  defaults: {
    scope: SCOPE,
    token_endpoint_auth_method: 'client_secret_post',
    admin_group_claim: '',
    display_name: '',
    logo_url: '',
  },
  issuer_hint: 'https://idp.example.com',
  help: 'settings_auth.presets.custom',
};

/** All products, in the order in which they are offered. */
export const PRESETS: readonly OidcPreset[] = [
  {
    id: 'auth0',
    name: 'Auth0',
    icon: 'cloud',
    defaults: { ...CUSTOM_PRESET.defaults, display_name: 'Auth0', logo_url: brand('auth0/EB5424') },
    issuer_hint: 'https://<your-tenant>.auth0.com/',
    help: 'settings_auth.presets.auth0',
  },
  {
    id: 'authelia',
    name: 'Authelia',
    icon: 'lock',
    defaults: {
      scope: `${SCOPE} groups`,
      token_endpoint_auth_method: 'client_secret_post',
      admin_group_claim: 'groups',
      display_name: 'Authelia',
      logo_url: brand('authelia/000000'),
    },
    issuer_hint: 'https://auth.example.com',
    help: 'settings_auth.presets.authelia',
  },
  {
    id: 'authentik',
    name: 'Authentik',
    icon: 'verified_user',
    defaults: {
      scope: SCOPE,
      token_endpoint_auth_method: 'client_secret_post',
      admin_group_claim: 'groups',
      display_name: 'Authentik',
      logo_url: '/icons/sso/authentik.svg',
    },
    issuer_hint: 'https://auth.example.com/application/o/<your-app-slug>/',
    help: 'settings_auth.presets.authentik',
  },
  {
    id: 'google',
    name: 'Google',
    icon: 'account_circle',
    defaults: {
      ...CUSTOM_PRESET.defaults,
      admin_group_value: '',
      display_name: 'Google',
      logo_url: brand('google/4285F4'),
    },
    issuer_hint: 'https://accounts.google.com',
    help: 'settings_auth.presets.google',
    hides: ['admin_group_claim', 'admin_group_value'],
  },
  {
    id: 'keycloak',
    name: 'Keycloak',
    icon: 'shield',
    defaults: {
      scope: SCOPE,
      token_endpoint_auth_method: 'client_secret_basic',
      admin_group_claim: 'groups',
      display_name: 'Keycloak',
      logo_url: brand('keycloak/4D4D4D'),
    },
    issuer_hint: 'https://auth.example.com/realms/<your-realm>',
    help: 'settings_auth.presets.keycloak',
  },
  {
    id: 'pocket-id',
    name: 'Pocket ID',
    icon: 'fingerprint',
    defaults: {
      scope: `${SCOPE} groups`,
      token_endpoint_auth_method: 'client_secret_post',
      admin_group_claim: 'groups',
      display_name: 'Pocket ID',
      logo_url: '/icons/sso/pocket-id.svg',
    },
    issuer_hint: 'https://id.example.com',
    help: 'settings_auth.presets.pocket_id',
  },
  CUSTOM_PRESET,
];

export const presetOf = (id: string) => PRESETS.find((preset) => preset.id === id) ?? CUSTOM_PRESET;

/**
 * The words in the name or address of a stored provider by which its product is recognised. The
 * first match counts.
 */
const SIGNS: readonly [id: string, name: string, issuer?: string][] = [
  ['authentik', 'authentik', '/application/o/'],
  ['keycloak', 'keycloak', '/realms/'],
  ['authelia', 'authelia'],
  ['pocket-id', 'pocket'],
  ['auth0', 'auth0', '.auth0.com'],
  ['google', 'google', 'accounts.google'],
];

/**
 * Ignores case, and treats a missing name or address as an empty text, which contains none of the
 * signs.
 */
export function detectPreset({ display_name, issuer_url }: Partial<ProviderFields>): string {
  const name = (display_name ?? '').toLowerCase();
  const issuer = (issuer_url ?? '').toLowerCase();
  // Each row is tried with both its signs before the next row, so the order decides between
  // conflicting signs. A provider named "Google" whose address contains /realms/ gives keycloak,
  // because that row comes before Google's. The check of inIssuer is for the rows without an
  // address sign: includes(undefined) would search for the word "undefined".
  const found = SIGNS.find(
    ([, inName, inIssuer]) => name.includes(inName) || (inIssuer && issuer.includes(inIssuer)),
  );
  return found?.[0] ?? CUSTOM_PRESET.id;
}
