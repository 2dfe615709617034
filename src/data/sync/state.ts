import { writable } from 'svelte/store';

/** Why the server cannot be reached. */
export interface ConnectionIssue {
  kind: 'no_network' | 'server_error' | 'server_unreachable';
  host: string;
  /** As the phone names it: "cellular", "wifi", "none", "unknown". */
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
  /** Why the last run failed. It stands until one succeeds, however often that is tried. */
  error: string | null;
  /** The server answered when last asked. */
  online: boolean;
  connectionIssue: ConnectionIssue | null;
  /** The person waits for this run, so its failure is shown. */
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

export const changeState = (changes: Partial<SyncState>) =>
  syncState.update((state) => ({ ...state, ...changes }));
