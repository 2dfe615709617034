import { ServerError } from '@/app/server/request';
import { closeSession } from '@/data/api/account';

/**
 * A browser that signs out without a connection keeps a cookie that is still good. The server has to
 * hear of it before anybody asks it who is signed in.
 */
const OWED = 'zv:signOutOwed';

export function oweSignOut(): void {
  // Makes room for it in a storage that is full: nobody needs this one any more.
  localStorage.removeItem('zv:cachedUser');
  localStorage.setItem(OWED, localStorage.getItem('zv:csrf') ?? '');
}

export const isSignOutOwed = () => localStorage.getItem(OWED) !== null;

/** Rejects while the server can't be told. */
export async function payOwedSignOut(): Promise<void> {
  const csrf = localStorage.getItem(OWED);
  if (csrf === null) return;
  try {
    const headers = { 'X-CSRF-Token': csrf };
    await closeSession({ session: false, headers });
  } catch (error) {
    // If the server refuses it, the session has ended already.
    if (!(error instanceof ServerError) || error.offline) throw error;
  }
  localStorage.removeItem(OWED);
}
