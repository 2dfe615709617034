import { get, writable } from 'svelte/store';

/** Whether the browser reaches the server, and what waits in the outbox. */
export interface OfflineState {
  online: boolean;
  /** How many changes wait for the server. */
  pending: number;
  syncing: boolean;
  /** Why the server has refused changes. */
  error: string | null;
}

export const isOnline = () => globalThis.navigator?.onLine ?? true;

export const offlineState = writable<OfflineState>({
  online: isOnline(),
  pending: 0,
  syncing: false,
  error: null,
});

export function changeOfflineState(changes: Partial<OfflineState>): void {
  const state = get(offlineState);
  const names = Object.keys(changes) as (keyof OfflineState)[];
  if (names.some((name) => state[name] !== changes[name]))
    offlineState.set({ ...state, ...changes });
}
