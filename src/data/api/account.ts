import { get } from 'svelte/store';
import { request, type RequestOptions } from '@/app/server/request';
import type { CurrentUser } from '@/domain/records';
import { locale } from '@/i18n';

/*
 * Requests about sessions and settings go straight to the server, because their answers tell a
 * phone whose data it holds. Requests that open a session are sent without one.
 */

/** A provider of accounts with which people can sign in here. */
export interface SsoProvider {
  id: number | string;
  display_name?: string | null;
  name?: string | null;
  logo_url?: string | null;
}
/** What a server tells everybody about itself. */
export interface AuthStatus {
  /** Whether the server has accounts. */
  active?: boolean;
  setup_required?: boolean;
  /** Whether the session's cookie is sent over https only. */
  secure_cookies?: boolean;
  oidc?: { providers?: SsoProvider[]; enable_email_password_login?: boolean };
}
/** Who is signed in, and the second token that a browser sends with its changes. */
export interface Me {
  user?: CurrentUser | null;
  csrf?: string | null;
  /**
   * When the one user of a server without accounts was made. It identifies the copies on their
   * devices.
   */
  created_at?: string;
}
/** The server's answer to a successful sign-in. A browser uses the cookie instead of the token. */
export interface OpenedSession {
  user: CurrentUser;
  token?: string;
  /** Without it a browser couldn't even sign out if the next answer got lost. */
  csrf?: string;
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

/** The paths that are also used with servers that this device doesn't use yet. */
export const PATHS = {
  health: '/api/health',
  status: '/api/auth/status',
  me: '/api/auth/me',
  signIn: '/api/auth/login',
};

/** Options for a request with another session than the one in use. */
export const asOwnerOf = (token: string, server?: string): RequestOptions => ({
  server,
  session: false,
  headers: { Authorization: `Bearer ${token}` },
});

let heard: AuthStatus = {};
/** Returns what the server said last, so that a screen needn't change when it says so again. */
export const lastStatus = () => heard;
export const askStatus = async (options?: RequestOptions) =>
  (heard = await request<AuthStatus>('GET', PATHS.status, options));
export const askMe = (options?: RequestOptions) => request<Me>('GET', PATHS.me, options);

export const openSession = (username: string, password: string) =>
  request<OpenedSession>('POST', PATHS.signIn, {
    session: false,
    body: { username, password },
    once: true,
  });
/** Makes the first account of a server. Its owner is the administrator and signed in at once. */
export const makeAccount = (account: NewAccount) =>
  request<OpenedSession>('POST', '/api/auth/register', {
    session: false,
    body: account,
    once: true,
  });
export const endAccounts = (token: string) =>
  request('POST', '/api/auth/recover', { session: false, body: { token } });
export const closeSession = (options: RequestOptions = {}) =>
  request('POST', '/api/auth/logout', { timeout: 5000, ...options });

/**
 * The path at which a browser begins to sign in through a provider. If the person is refused, the
 * server says why in their language.
 */
export const providerPath = (id: SsoProvider['id'], query: string) =>
  `/api/auth/oidc/login/${encodeURIComponent(id)}?${query}&language=${get(locale)}`;
export const takeHandoff = (code: string, verifier: string | null, server?: string) =>
  request<HandedOff | null>('POST', '/api/auth/oidc/handoff', {
    server,
    session: false,
    body: { code, verifier },
    once: true,
  });
/** Ends the session at the sign-in provider. Returns the provider's own sign-out page, if it has one. */
export const closeAtProvider = (isPhone: boolean, body?: object) =>
  request<{ logoutUrl?: string } | null>(
    'POST',
    `/api/auth/oidc/logout${isPhone ? '?mobile=1' : ''}`,
    { body, timeout: 5000 },
  );

/** An account at a provider with which somebody can sign in here. */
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
export const readLinkedAccounts = () => request<Links>('GET', '/api/auth/oidc/links');
/** Returns the links that are left. */
export const unlinkAccount = (id: LinkedAccount['id']) =>
  request<Links>('POST', `/api/auth/oidc/unlink/${id}`, { once: true });
/** The current password is needed if there is one. */
export const changePassword = (new_password: string, current_password?: string) =>
  request('PUT', '/api/auth/password', { body: { current_password, new_password }, once: true });
/** Deletes the account for good, with everything that the server holds of its person. */
export const removeAccount = () =>
  request('DELETE', '/api/auth/me', { timeout: 30_000, once: true });

/**
 * `heard` contains what this phone has heard from the server. By it a server that has lost newer
 * settings notices this, and doesn't return old ones.
 */
export const readSettings = <Values>(heard = '') =>
  request<Values>('GET', `/api/settings${heard && `?${heard}`}`);
export const writeSetting = (key: string, value: unknown, options?: RequestOptions) =>
  request('PUT', '/api/settings', { body: { key, value }, ...options });
export const writeSettings = (settings: object, options?: RequestOptions) =>
  request('PUT', '/api/settings/bulk', { body: { settings }, ...options });
export const readEnvLocks = <Locks>() => request<Locks>('GET', '/api/app-config/env-locks');
