import { request, type RequestOptions } from '@/app/server/request';
import type { CurrentUser } from '@/domain/records';

/*
 * Sessions and settings go straight to the server: they are what tells a phone whose copy it holds.
 * The requests that open a session carry none.
 */

/** An account elsewhere that opens one here. */
export interface SsoProvider {
  id: number | string;
  display_name?: string | null;
  name?: string | null;
  logo_url?: string | null;
}
/** What a server says of itself to anybody. */
export interface AuthStatus {
  /** It has accounts. */
  active?: boolean;
  setup_required?: boolean;
  /** Its cookie goes over https only. */
  secure_cookies?: boolean;
  oidc?: { providers?: SsoProvider[]; enable_email_password_login?: boolean };
}
/** Who is signed in, and what their browser's writes have to carry. */
export interface Me {
  user?: CurrentUser | null;
  csrf?: string | null;
  /** When the one user of a server without accounts began: the copies of their devices are known by it. */
  created_at?: string;
}
/** What a server answers to whoever has shown who they are. A browser keeps its cookie instead of the token. */
export interface OpenedSession {
  user: CurrentUser;
  token?: string;
}
export interface NewAccount {
  username: string;
  password: string;
  full_name?: string;
  nickname?: string;
  email?: string;
}
export interface HandedOff {
  token: string;
  id_token_hint?: string | null;
  provider_id?: string | number | null;
}

/** Also asked of a server that isn't in use yet. */
export const PATHS = {
  health: '/api/health',
  status: '/api/auth/status',
  me: '/api/auth/me',
  signIn: '/api/auth/login',
};

/** For a session that this device doesn't go by. */
export const asOwnerOf = (token: string, server?: string): RequestOptions => ({
  server,
  session: false,
  headers: { Authorization: `Bearer ${token}` },
});

export const askStatus = (options?: RequestOptions) =>
  request<AuthStatus>('GET', PATHS.status, options);
export const askMe = (options?: RequestOptions) => request<Me>('GET', PATHS.me, options);

export const openSession = (username: string, password: string) =>
  request<OpenedSession>('POST', PATHS.signIn, {
    session: false,
    body: { username, password },
  });
/** The first account of a server is its administrator's, and signed in at once. */
export const makeAccount = (account: NewAccount) =>
  request<OpenedSession>('POST', '/api/auth/register', { session: false, body: account });
export const endAccounts = (token: string) =>
  request('POST', '/api/auth/recover', { session: false, body: { token } });
export const closeSession = (options: RequestOptions = {}) =>
  request('POST', '/api/auth/logout', { timeout: 5000, ...options });

/** Where a browser begins to sign in with an account elsewhere. */
export const providerPath = (id: SsoProvider['id'], query: string) =>
  `/api/auth/oidc/login/${encodeURIComponent(id)}?${query}`;
export const takeHandoff = (code: string, verifier: string | null, server?: string) =>
  request<HandedOff | null>('POST', '/api/auth/oidc/handoff', {
    server,
    session: false,
    body: { code, verifier },
  });
/** Answers the provider's own page for signing out, if it has one. */
export const closeAtProvider = (isPhone: boolean, body?: object) =>
  request<{ logoutUrl?: string } | null>(
    'POST',
    `/api/auth/oidc/logout${isPhone ? '?mobile=1' : ''}`,
    { body, timeout: 5000 },
  );

/** An account elsewhere that opens one's own here. */
export interface LinkedAccount {
  id: number;
  oidc_provider_id: SsoProvider['id'];
  display_name?: string | null;
  logo_url?: string | null;
  last_login_at?: string | null;
}
interface Links {
  links?: LinkedAccount[];
}
export const readLinks = () => request<Links>('GET', '/api/auth/oidc/links');
/** Answers those that are left. */
export const unlink = (id: LinkedAccount['id']) =>
  request<Links>('POST', `/api/auth/oidc/unlink/${id}`);
/** Who has one already has to know it. */
export const changePassword = (new_password: string, current_password?: string) =>
  request('PUT', '/api/auth/password', { body: { current_password, new_password } });
/** For good, with all that the server holds of its person. */
export const removeAccount = () => request('DELETE', '/api/auth/me', { timeout: 30_000 });

/** With what a phone has heard, or a server that has lost the newer ones would give it the old. */
export const readSettings = <Values>(heard = '') =>
  request<Values>('GET', `/api/settings${heard && `?${heard}`}`);
export const writeSetting = (key: string, value: unknown) =>
  request('PUT', '/api/settings', { body: { key, value } });
export const writeSettings = (settings: object, options?: RequestOptions) =>
  request('PUT', '/api/settings/bulk', { body: { settings }, ...options });
export const readEnvLocks = <Locks>() => request<Locks>('GET', '/api/app-config/env-locks');
