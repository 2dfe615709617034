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

/** How many writes wait here for the server. */
export const pendingCount = async (): Promise<number> => 0;

/** Sends what waits; answers whether nothing is left. */
export const flushOutbox = async (): Promise<boolean> => true;

/** Empties the outbox and every copy of this browser's person. */
export const clearOffline = async (): Promise<void> => {};

/** Keeps a setting until the server can be reached; false when it could not be kept. */
export const queueSetting = async (_key: string, _value: unknown): Promise<boolean> => false;

/** The settings that wait here. */
export const queuedSettings = async (): Promise<string[]> => [];
