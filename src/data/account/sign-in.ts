import { get } from 'svelte/store';
import { isNative, setAuthToken } from '@/app/runtime';
import { currentUser, keepAccount, setUserMgmt } from '@/app/session';
import { endAccounts, openSession, type OpenedSession } from '@/data/api/account';
import { payOwedSignOut } from './owed-sign-out';
import { loadAuthState } from './session';
import { keepForFinger } from './finger';

/**
 * The one road in, however somebody has shown who they are. Answers false when the browser did not keep
 * the session.
 */
export async function enter({ user, token }: OpenedSession): Promise<boolean> {
  // Without its token a phone's session is worth nothing, so that is safe before anything else.
  if (isNative && token) await setAuthToken(token);
  keepAccount(user);
  setUserMgmt(true);
  if (isNative) await keepForFinger().catch(() => {});
  await loadAuthState();
  return !!get(currentUser);
}

export async function signIn(username: string, password: string): Promise<boolean> {
  await payOwedSignOut();
  return enter(await openSession(username.trim(), password));
}

/** Ends all accounts, with the token that only the server's owner can read. `loadAuthState` then finds its one user. */
export const recover = (token: string) => endAccounts(token.trim());

export { askStatus as askAuthStatus } from '@/data/api/account';
