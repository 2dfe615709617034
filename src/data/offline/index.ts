import { writable } from 'svelte/store';

/** The browser's way to the server, and what waits to go there. */
export interface OfflineState {
  online: boolean;
  /** Writes kept here until the server has them. */
  pending: number;
  syncing: boolean;
  /** Why the server would not take them. */
  error: string | null;
}

export const offlineState = writable<OfflineState>({
  online: globalThis.navigator?.onLine ?? true,
  pending: 0,
  syncing: false,
  error: null,
});
