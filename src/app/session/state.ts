import { writable } from 'svelte/store';
import { LOCAL_USER_ID, type CurrentUser } from '@/domain/records';
import { needsNativeSetup } from '../runtime';

/** Who uses a phone alone, or a server without accounts. */
export const LOCAL_USER: CurrentUser = {
  id: LOCAL_USER_ID,
  username: 'local',
  full_name: 'Local User',
  nickname: null,
  role: 'admin',
  email: null,
  avatar_url: null,
  birthday: null,
  gender: null,
};

/** Written by `showPerson` and `endSession` alone. */
export const currentUser = writable<CurrentUser | null>(null);
export const userMgmtActive = writable(false);
/** false until it is known who is signed in: nothing shows before. */
export const authLoaded = writable(false);
/** A phone whose way of use has yet to be chosen, or is chosen anew by somebody who can't sign in. */
export const nativeSetupPending = writable(needsNativeSetup());
export const setupRequired = writable(false);
/** Why a sign-in that the server accepted did not hold: cookies need https, or the cookie was dropped. */
export const signInProblem = writable<null | 'http' | 'dropped'>(null);

let generation = 0;
const resets = new Set<() => void>();

/** Raised on every change of account. Work that began under another number stops writing. */
export const accountGeneration = () => generation;

/** Whoever keeps something of a person registers here, and is reset when another one comes. */
export function onAccountChange(reset: () => void): () => void {
  resets.add(reset);
  return () => resets.delete(reset);
}

export function accountChanged(): void {
  generation += 1;
  for (const reset of resets) reset();
}
