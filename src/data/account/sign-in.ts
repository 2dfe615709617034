import { get } from 'svelte/store';
import { isNative, setAuthToken } from '@/app/runtime';
import { currentUser, keepAccount, keepCsrf, setUserMgmt } from '@/app/session';
import { endAccounts, openSession, type OpenedSession } from '@/data/api/account';
import { payOwedSignOut } from './owed-sign-out';
import { loadAuthState } from './session';
import { keepForFinger } from './fingerprint';

/**
 * Signs a person in once the server has opened their session. All ways to sign in end here. Returns
 * false if the browser didn't keep the session.
 */
export async function enterSession({ user, token, csrf }: OpenedSession): Promise<boolean> {
  // A phone's session is worth nothing without its token, so the token is stored before anything else.
  if (isNative && token) await setAuthToken(token);
  keepAccount(user);
  if (!isNative) keepCsrf(csrf);
  setUserMgmt(true);
  if (isNative) await keepForFinger().catch(() => {});
  await loadAuthState();
  return !!get(currentUser);
}

export async function signIn(username: string, password: string): Promise<boolean> {
  await payOwedSignOut();
  return enterSession(await openSession(username.trim(), password));
}

/**
 * Ends all accounts with the token that only the server's owner can read. Then `loadAuthState`
 * finds the server's one user.
 */
export const endAllAccounts = (token: string) => endAccounts(token.trim());

export { askStatus as askAuthStatus, lastStatus } from '@/data/api/account';
