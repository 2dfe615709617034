import { apiUrl } from '@/app/runtime';
import { request } from '@/app/server/request';

/* The providers with whose accounts people can sign in. Only administrators may change them. */

export type Flag = 0 | 1;

/** What an administrator enters about a provider. */
export interface ProviderFields {
  display_name: string;
  issuer_url: string;
  client_id: string;
  /** Sent to the server, which never returns it. */
  client_secret?: string;
  redirect_uris: string[];
  /** Separated by spaces. */
  scope: string;
  token_endpoint_auth_method: string;
  admin_group_claim: string | null;
  admin_group_value: string | null;
  auto_link_verified_email: Flag;
  auto_register_new_users: Flag;
  is_active: Flag;
  logo_url: string | null;
}
export interface OidcProvider extends ProviderFields {
  id: number;
  /** Whether the server's environment variables set this provider. */
  env_locked?: boolean;
}
export interface OidcDiscoveryResult {
  ok: boolean;
  issuer?: string;
  authorization_endpoint?: string;
  token_endpoint?: string;
  end_session_endpoint?: string;
  error?: string;
}
interface PasswordLogin {
  enable_email_password_login?: boolean;
}

const PATH = '/api/admin/oidc/providers';

/** The address to which a new provider sends people back. The server replaces ":providerId". */
export const newRedirectUri = () =>
  new URL(apiUrl('/api/auth/oidc/callback/:providerId'), location.origin).href;

export const readProviders = () =>
  request<PasswordLogin & { providers?: OidcProvider[] }>('GET', PATH);
export const createProvider = (body: ProviderFields) =>
  request<OidcProvider>('POST', PATH, { body, once: true });
export const updateProvider = (id: number, body: ProviderFields) =>
  request<OidcProvider>('PUT', `${PATH}/${id}`, { body });
export const removeProvider = (id: number) => request('DELETE', `${PATH}/${id}`, { once: true });
/** Asks the provider's server for its description of itself. */
export const testProvider = (id: number) =>
  request<OidcDiscoveryResult>('POST', `${PATH}/${id}/test`);
export const allowPasswordLogin = (enabled: boolean) =>
  request<PasswordLogin>('PUT', '/api/admin/oidc/password-login', { body: { enabled } });
