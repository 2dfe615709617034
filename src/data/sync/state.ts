import { writable } from 'svelte/store';

/** Why the server can't be reached. */
export interface ConnectionIssue {
  kind: 'no_network' | 'server_error' | 'server_unreachable';
  host: string;
  /** In the phone's words: "cellular", "wifi", "none" or "unknown". */
  connectionType: string;
  status: number | null;
  detail: string | null;
  at: string;
}

export interface SyncState {
  syncing: boolean;
  phase: '' | 'health' | 'pushing' | 'pulling' | 'images';
  progress: string;
  lastSync: string | null;
  /** Why the last sync failed. It is kept until a sync succeeds. */
  error: string | null;
  /** Whether the server answered the last time. */
  online: boolean;
  connectionIssue: ConnectionIssue | null;
  /** Whether the person has asked for this sync, so that its failure is shown. */
  showErrorBanner: boolean;
}

export const syncState = writable<SyncState>({
  syncing: false,
  phase: '',
  progress: '',
  lastSync: null,
  error: null,
  online: true,
  connectionIssue: null,
  showErrorBanner: false,
});

export const changeSyncState = (changes: Partial<SyncState>) =>
  syncState.update((state) => ({ ...state, ...changes }));
