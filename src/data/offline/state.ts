import { get, writable } from 'svelte/store';

/** The browser's way to the server, and what waits to go there. */
export interface OfflineState {
  online: boolean;
  /** Writes kept here until the server has them. */
  pending: number;
  syncing: boolean;
  /** Why the server would not take them. */
  error: string | null;
}

export const isOnline = () => globalThis.navigator?.onLine ?? true;

export const offlineState = writable<OfflineState>({
  online: isOnline(),
  pending: 0,
  syncing: false,
  error: null,
});

export function changeState(changes: Partial<OfflineState>): void {
  const state = get(offlineState);
  const names = Object.keys(changes) as (keyof OfflineState)[];
  if (names.some((name) => state[name] !== changes[name]))
    offlineState.set({ ...state, ...changes });
}
