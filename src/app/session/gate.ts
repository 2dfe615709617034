import { get, writable } from 'svelte/store';
import { when } from '@/platform/when';
import { getAuthToken, getNativeMode, getServerUrl } from '../runtime';
import { storedUserId } from './person';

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

const signedIn = () => Number(storedUserId());

/** Only a phone with a server ever has to ask: everywhere else the data is the person's own. */
export const localCopyIsCurrent = (userId = signedIn()) =>
  getNativeMode() !== 'server' || accountReadyFor(get(accountGate), userId);

export const whenLocalCopyIsCurrent = async (userId = signedIn(), timeout = 60_000) =>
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
 * names nobody is that of whoever is signed in.
 */
export function localDataIsThisAccount(token = getAuthToken()): boolean {
  const id = tokenUserId(token);
  return localCopyIsCurrent() && (id === null || String(id) === storedUserId());
}
