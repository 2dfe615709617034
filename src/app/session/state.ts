import { writable } from 'svelte/store';
import { LOCAL_USER_ID, type CurrentUser } from '@/domain/records';
import { needsNativeSetup } from '../runtime';

/** The user of a phone alone, or of a server without accounts. */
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

/** Only `showPerson` and `endSession` write this. */
export const currentUser = writable<CurrentUser | null>(null);
export const userMgmtActive = writable(false);
/** False until it is known who is signed in. Nothing is shown before. */
export const authLoaded = writable(false);
/**
 * True on a phone that has yet to choose how it is used, or that chooses again because its person
 * can't sign in.
 */
export const nativeSetupPending = writable(needsNativeSetup());
export const setupRequired = writable(false);
/** Whether somebody here is making the server's first account, or reads why that has failed. */
export const makesFirstAccount = writable(false);
/**
 * Why nobody is signed in although the server accepted the sign-in: the cookie needs https, or the
 * browser dropped it.
 */
export const signInProblem = writable<null | 'http' | 'dropped'>(null);

let generation = 0;
const resets = new Set<() => void>();

/** Goes up with every change of account. Work that began under another number must not write any more. */
export const accountGeneration = () => generation;

/**
 * Modules that keep data of a person register a function here that clears it when somebody else
 * signs in.
 */
export function onAccountChange(reset: () => void): () => void {
  resets.add(reset);
  return () => resets.delete(reset);
}

export function accountChanged(): void {
  generation += 1;
  for (const reset of resets) reset();
}
