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
 * Keeps the session of whoever is signed in for their finger, if they want that, and answers whether it
 * does. A phone keeps one: whosoever was kept before has to use a password again.
 */
export async function keepForFinger(): Promise<boolean> {
  const token = getAuthToken();
  const before = readSavedToken();
  const isWanted = isNative && !!token && getSetting('biometricLoginEnabled') === true;
  if (before && before !== token) void closeSession(asOwnerOf(before)).catch(() => {});
  await (isWanted ? saveTokenForBiometric(token) : clearSavedToken());
  return isWanted;
}

/** The session that waits for a finger; null when its server has ended it. Rejects without an answer. */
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
