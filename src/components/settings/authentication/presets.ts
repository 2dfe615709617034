import type { ProviderFields } from '@/data/api/sign-in-providers';

type Filled =
  'scope' | 'token_endpoint_auth_method' | 'admin_group_claim' | 'display_name' | 'logo_url';
export type HiddenField = 'admin_group_claim' | 'admin_group_value';

/** What differs between the products that people run or rent for signing in. */
export interface OidcPreset {
  id: string;
  name: string;
  /** Stands for its logo where there is none. */
  icon: string;
  defaults: Pick<ProviderFields, Filled> & Partial<Pick<ProviderFields, 'admin_group_value'>>;
  /** How its issuer URL looks. */
  issuer_hint: string;
  help: string;
  hides?: readonly HiddenField[];
}

const SCOPE = 'openid profile email';
const brand = (path: string) => `https://cdn.simpleicons.org/${path}`;

export const CUSTOM: OidcPreset = {
  id: 'custom',
  name: 'Custom / Generic OIDC',
  icon: 'badge',
  defaults: {
    scope: SCOPE,
    token_endpoint_auth_method: 'client_secret_post',
    admin_group_claim: '',
    display_name: '',
    logo_url: '',
  },
  issuer_hint: 'https://idp.example.com',
  help: 'Any OpenID Connect 1.0 compliant provider that supports Authorization Code Flow + PKCE + Discovery should work here.',
};

/** In the order in which they are offered. */
export const PRESETS: readonly OidcPreset[] = [
  {
    id: 'auth0',
    name: 'Auth0',
    icon: 'cloud',
    defaults: { ...CUSTOM.defaults, display_name: 'Auth0', logo_url: brand('auth0/EB5424') },
    issuer_hint: 'https://<your-tenant>.auth0.com/',
    help: "Auth0 puts custom claims under an address of their own, such as https://example.com/roles. Leave the admin claim blank for now, and ask your tenant's administrator for a rule that tells who has which role.",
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
    help: "Authelia's issuer URL is the root URL where Authelia is served — no path suffix.",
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
    help: 'The issuer URL is what Authentik calls OpenID Configuration Issuer on the page of the provider. The application needs an OAuth2/OIDC provider, with the redirect URI shown below in its allowed list.',
  },
  {
    id: 'google',
    name: 'Google',
    icon: 'account_circle',
    defaults: {
      ...CUSTOM.defaults,
      admin_group_value: '',
      display_name: 'Google',
      logo_url: brand('google/4285F4'),
    },
    issuer_hint: 'https://accounts.google.com',
    help: "Google's issuer URL is fixed. Group/role claims are not available with standard scopes — admin role mapping is hidden for this provider; promote Google users manually after first login.",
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
    help: "Add a mapper named groups to the client's default scope, so that the ID token includes the groups claim.",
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
    help: "Pocket ID uses passkeys for primary auth — your users won't need a password at the IdP either. Add the redirect URI shown below to the OIDC client in Pocket ID admin.",
  },
  CUSTOM,
];

export const presetOf = (id: string) => PRESETS.find((preset) => preset.id === id) ?? CUSTOM;

/** Words in a provider's name, or in its address, that tell which product it is. The first that fit count. */
const SIGNS: readonly [id: string, name: string, issuer?: string][] = [
  ['authentik', 'authentik', '/application/o/'],
  ['keycloak', 'keycloak', '/realms/'],
  ['authelia', 'authelia'],
  ['pocket-id', 'pocket'],
  ['auth0', 'auth0', '.auth0.com'],
  ['google', 'google', 'accounts.google'],
];

export function detectPreset({ display_name, issuer_url }: Partial<ProviderFields>): string {
  const name = (display_name ?? '').toLowerCase();
  const issuer = (issuer_url ?? '').toLowerCase();
  const found = SIGNS.find(
    ([, inName, inIssuer]) => name.includes(inName) || (inIssuer && issuer.includes(inIssuer)),
  );
  return found?.[0] ?? CUSTOM.id;
}
