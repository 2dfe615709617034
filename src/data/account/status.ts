import type { AuthStatus, SsoProvider } from '@/data/api/account';
import type { CurrentUser } from '@/domain/records';

export type { AuthStatus, SsoProvider };

export interface NewSession {
  token: string;
  user?: CurrentUser;
}

/** How people can sign in at a server. */
export interface SignInMethods {
  providers: SsoProvider[];
  password: boolean;
}

export function signInMethods({ oidc }: AuthStatus): SignInMethods {
  return {
    providers: Array.isArray(oidc?.providers) ? oidc.providers : [],
    password: oidc?.enable_email_password_login !== false,
  };
}

interface PageContext {
  native?: boolean;
  secureContext?: boolean;
}

/** Whether the browser would drop the session's cookie. */
export const secureCookiesBlocked = (
  status: AuthStatus,
  { native = false, secureContext = globalThis.isSecureContext ?? true }: PageContext = {},
) => !native && status.secure_cookies === true && !secureContext;

/** Returns why nobody is signed in although the password was right. */
export const signInProblemReason = (status: AuthStatus, place?: PageContext) =>
  secureCookiesBlocked(status, place) ? 'http' : 'dropped';
