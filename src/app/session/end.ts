import { deleteCookie } from '@/platform/cookies';
import {
  clearSavedToken,
  getAuthToken,
  getServerUrl,
  isNative,
  readSavedToken,
  setAuthToken,
} from '../runtime';
import { accountGate } from './gate';
import { readOwner } from './owner';
import { forgetPerson } from './person';
import { accountChanged, currentUser } from './state';

const COOKIES = ['zv_token', 'zv_oidc_logout'];

/** Deletes the phone's cookies for these servers and the one in use. Never fails. */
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

interface SignOutOptions {
  /** Keeps the token, because the server may accept it again. */
  keepToken?: boolean;
  /** Leaves the session open on the server, for people who come back with their fingerprint. */
  keepSession?: boolean;
}

/** Signs the person out on this device. A phone keeps their data, locked, until they come back. */
export async function endSession({ keepToken, keepSession }: SignOutOptions = {}): Promise<void> {
  const saved = readSavedToken();
  const isSavedOver = !keepSession && saved !== null && saved === getAuthToken();
  const token = isNative && !keepToken && setAuthToken(null);
  forgetPerson();
  accountGate.set({ state: 'idle', key: null, error: null });
  accountChanged();
  currentUser.set(null);
  await Promise.allSettled([token, isSavedOver && clearSavedToken(), forgetServerCookies()]);
}
