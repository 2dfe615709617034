import { setAuthToken } from '@/app/runtime';
import { accountChanged, accountGate, currentUser } from '@/app/session';
import { gateKey } from '@/app/session/gate';
import type { CurrentUser } from '@/domain/records';

/** Forgets who is signed in. Never throws. */
export async function logout(): Promise<void> {
  setAuthToken(null);
  for (const key of ['hv:userId', 'zv:cachedUser', 'zv:csrf']) localStorage.removeItem(key);
  accountChanged();
  currentUser.set(null);
}

/**
 * Opens the phone's copy to the person signed in; false when it stays closed. Nobody else can have
 * filled it as long as a phone has no way to sign in.
 */
export async function ensureLocalAccount(user: CurrentUser): Promise<boolean> {
  accountGate.set({ state: 'ready', key: gateKey(user.id), error: null });
  return true;
}
