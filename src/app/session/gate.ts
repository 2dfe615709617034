import { get, writable } from 'svelte/store';
import { when } from '@/platform/when';
import { getNativeMode, getServerUrl } from '../runtime';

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

const storedUserId = () => Number(localStorage.getItem('hv:userId'));

/** Only a phone with a server ever has to ask: everywhere else the data is the person's own. */
export const localCopyIsCurrent = (userId = storedUserId()) =>
  getNativeMode() !== 'server' || accountReadyFor(get(accountGate), userId);

export const whenLocalCopyIsCurrent = async (userId = storedUserId(), timeout = 60_000) =>
  localCopyIsCurrent(userId) || when(accountGate, (gate) => accountReadyFor(gate, userId), timeout);
