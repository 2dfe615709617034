import { deleteCookie } from '@/platform/cookies';
import { keepSecretValue } from '@/platform/secrets';
import { getServerUrl, isNative, setAuthToken } from '../runtime';
import { accountGate } from './gate';
import { readOwner } from './owner';
import { forgetPerson } from './person';
import { accountChanged, currentUser } from './state';

const COOKIES = ['zv_token', 'zv_oidc_logout'];

/** The phone's own cookies of every server that it may know. Never fails. */
export async function forgetServerCookies(...urls: string[]): Promise<void> {
  if (!isNative) return;
  const owner = await readOwner().catch(() => null);
  const known = [...urls, getServerUrl(), owner?.s, location.origin];
  const places = new Set(known.flatMap(rootOf));
  await Promise.allSettled(
    [...places].flatMap((place) => COOKIES.map((name) => deleteCookie(place, name))),
  );
}

function rootOf(url: string | null | undefined): string[] {
  try {
    return [`${new URL(url!).origin}/`];
  } catch {
    return [];
  }
}

/** Forgets the token that is kept for signing in by fingerprint. */
export const clearSavedToken = () => keepSecretValue('zv:biometric:token', null).catch(() => {});

/**
 * Nobody is signed in on this device any more. What a phone holds of them stays, closed, and is theirs
 * when they come back. With `keepToken` the server may still change its mind.
 */
export async function endSession({ keepToken = false } = {}): Promise<void> {
  const token = isNative && !keepToken && setAuthToken(null);
  forgetPerson();
  accountGate.set({ state: 'idle', key: null, error: null });
  accountChanged();
  currentUser.set(null);
  await Promise.allSettled([token, isNative && clearSavedToken(), forgetServerCookies()]);
}
