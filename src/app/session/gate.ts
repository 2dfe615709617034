import { get, writable } from 'svelte/store';
import { MINUTE } from '@/domain/lengths-of-time';
import { when } from '@/platform/when';
import { getAuthToken, getServerUrl, getWay } from '../runtime';
import { storedUserId } from './person';
import { LOCAL_USER } from './state';

/** Whether the phone's copy of the data is known to belong to the person who is signed in. */
export interface AccountGateState {
  state: 'idle' | 'checking' | 'ready' | 'signing_out' | 'error';
  /** The server and account that are being checked, or that are ready. */
  key: string | null;
  error: string | null;
}

export const accountGate = writable<AccountGateState>({ state: 'idle', key: null, error: null });

/** Returns a server's address in the form in which addresses are compared. */
export const serverKey = (url = getServerUrl()) =>
  (url ?? '').trim().replace(/\/+$/, '').toLowerCase();
export const gateKey = (userId: number) => `${serverKey()}#${userId}`;

export const accountReadyFor = (gate: AccountGateState, userId: number) =>
  gate.state === 'ready' && gate.key === gateKey(userId);

/** Without accounts nobody has an id, and the copy belongs to the one user. */
export const signedInId = () => Number(storedUserId() ?? LOCAL_USER.id);

/**
 * Whether the local copy belongs to this person. Only a phone with a server has to ask: everywhere
 * else the data is always the person's own.
 */
export const localCopyIsCurrent = (userId = signedInId()) =>
  getWay() !== 'phone with server' || accountReadyFor(get(accountGate), userId);

export const whenLocalCopyIsCurrent = async (userId = signedInId(), timeout = MINUTE) =>
  localCopyIsCurrent(userId) || when(accountGate, (gate) => accountReadyFor(gate, userId), timeout);

/**
 * Returns the id of the user in a session token, or null if it has none. The token's signature
 * isn't checked.
 */
export function tokenUserId(token = getAuthToken()): number | null {
  try {
    const payload = token!.split('.')[1]!.replaceAll('-', '+').replaceAll('_', '/');
    return JSON.parse(atob(payload)).id ?? null;
  } catch {
    return null;
  }
}

/**
 * Whether requests with this token, and their answers, concern the owner of the phone's copy. A
 * token without an id belongs to whoever is signed in; a token of an account that has ended counts
 * for nothing.
 */
export function localDataIsThisAccount(token = getAuthToken()): boolean {
  const named = tokenUserId(token);
  const user = storedUserId();
  return localCopyIsCurrent() && (named === null || user === null || String(named) === user);
}
