import {
  clearSavedToken,
  getAuthToken,
  isNative,
  readSavedToken,
  saveTokenForBiometric,
} from '@/app/runtime';
import { ServerError } from '@/app/server/request';
import { getSetting } from '@/app/settings';
import { askMe, asOwnerOf, closeSession, type OpenedSession } from '@/data/api/account';

/**
 * Keeps the session for a later sign-in with a fingerprint, if the person has chosen that, and
 * returns whether they have. A phone keeps one session: the person before needs a password again.
 */
export async function keepForFinger(): Promise<boolean> {
  const token = getAuthToken();
  const before = readSavedToken();
  const isWanted = isNative && !!token && getSetting('biometricLoginEnabled') === true;
  if (before && before !== token) void closeSession(asOwnerOf(before)).catch(() => {});
  await (isWanted ? saveTokenForBiometric(token) : clearSavedToken());
  return isWanted;
}

/**
 * Opens the session that was kept for a fingerprint. Returns null if the server has ended it, and
 * rejects without an answer.
 */
export async function reopenSession(token: string): Promise<OpenedSession | null> {
  try {
    const { user } = await askMe(asOwnerOf(token));
    if (user) return { user, token };
  } catch (error) {
    if (!(error instanceof ServerError) || error.status !== 401) throw error;
  }
  await clearSavedToken();
  return null;
}
