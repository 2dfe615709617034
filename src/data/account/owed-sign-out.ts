import { ServerError } from '@/app/server/request';
import { closeSession } from '@/data/api/account';

/**
 * A browser that signs out without a connection still has a valid cookie. So the server must end
 * that session before anybody asks it who is signed in.
 */
const OWED = 'zv:signOutOwed';

export function oweSignOut(): void {
  // The stored user makes room for it if the storage is full, and isn't needed any more.
  localStorage.removeItem('zv:cachedUser');
  localStorage.setItem(OWED, localStorage.getItem('zv:csrf') ?? '');
}

export const isSignOutOwed = () => localStorage.getItem(OWED) !== null;

/** Ends the session on the server. Rejects while the server can't be reached. */
export async function payOwedSignOut(): Promise<void> {
  const csrf = localStorage.getItem(OWED);
  if (csrf === null) return;
  try {
    const headers = { 'X-CSRF-Token': csrf };
    await closeSession({ session: false, headers });
  } catch (error) {
    // A refusal means that the session has ended already.
    if (!(error instanceof ServerError) || error.offline) throw error;
  }
  localStorage.removeItem(OWED);
}
