import { get } from 'svelte/store';
import { isNative, setAuthToken } from '@/app/runtime';
import { currentUser, keepAccount, setUserMgmt } from '@/app/session';
import { endAccounts, openSession } from '@/data/api/account';
import { payOwedSignOut } from './owed-sign-out';
import { loadAuthState } from './session';

/** Signs in with a password. Answers false when the browser did not keep the session. */
export async function signIn(username: string, password: string): Promise<boolean> {
  await payOwedSignOut();
  const { user, token } = await openSession(username.trim(), password);
  // Without its token a phone's session is worth nothing, so that is safe before anything else.
  if (isNative && token) await setAuthToken(token);
  keepAccount(user);
  setUserMgmt(true);
  await loadAuthState();
  return !!get(currentUser);
}

/** Ends all accounts, with the token that only the server's owner can read. `loadAuthState` then finds its one user. */
export const recover = (token: string) => endAccounts(token.trim());

export { askStatus as askAuthStatus } from '@/data/api/account';
