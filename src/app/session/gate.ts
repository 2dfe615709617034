import { get, writable } from 'svelte/store';
import { when } from '@/platform/when';
import { getAuthToken, getServerUrl, getWay } from '../runtime';
import { storedUserId } from './person';
import { LOCAL_USER } from './state';

/** Whether the phone's copy is known to be that of the person signed in. */
export interface AccountGateState {
  state: 'idle' | 'checking' | 'ready' | 'signing_out' | 'error';
  /** Server and account that are checked or ready. */
  key: string | null;
  error: string | null;
}

export const accountGate = writable<AccountGateState>({ state: 'idle', key: null, error: null });

/** A server's address as it is compared. */
export const serverKey = (url = getServerUrl()) =>
  (url ?? '').trim().replace(/\/+$/, '').toLowerCase();
export const gateKey = (userId: number) => `${serverKey()}#${userId}`;

export const accountReadyFor = (gate: AccountGateState, userId: number) =>
  gate.state === 'ready' && gate.key === gateKey(userId);

/** Where there are no accounts nobody has an id, and the copy is that of the one user. */
export const signedInId = () => Number(storedUserId() ?? LOCAL_USER.id);

/** Only a phone with a server ever has to ask: everywhere else the data is the person's own. */
export const localCopyIsCurrent = (userId = signedInId()) =>
  getWay() !== 'phone with server' || accountReadyFor(get(accountGate), userId);

export const whenLocalCopyIsCurrent = async (userId = signedInId(), timeout = 60_000) =>
  localCopyIsCurrent(userId) || when(accountGate, (gate) => accountReadyFor(gate, userId), timeout);

/** Whom a session token names; null when it does not say. Nothing vouches for it. */
export function tokenUserId(token = getAuthToken()): number | null {
  try {
    const payload = token!.split('.')[1]!.replaceAll('-', '+').replaceAll('_', '/');
    return JSON.parse(atob(payload)).id ?? null;
  } catch {
    return null;
  }
}

/**
 * Whether what is sent with this token, and what comes back, belongs to the phone's copy. A token that
 * names nobody is that of whoever is signed in; one of an account that has ended means nothing.
 */
export function localDataIsThisAccount(token = getAuthToken()): boolean {
  const named = tokenUserId(token);
  const user = storedUserId();
  return localCopyIsCurrent() && (named === null || user === null || String(named) === user);
}
