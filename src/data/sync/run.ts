import { syncState, type ConnectionIssue } from './state';

export type SyncRun =
  | { ok: true }
  | { ok: false; reason: 'busy' | 'not_authenticated' | 'other_account' }
  | { ok: false; reason: 'offline'; issue: ConnectionIssue | null }
  | { ok: false; reason: 'error'; error: string | null };

type Options = [quiet?: boolean, forceHealth?: boolean, showBanner?: boolean];

/** Never rejects. Without a session there is nobody to sync for. */
export const fullSync = async (..._: Options): Promise<SyncRun> => ({
  ok: false,
  reason: 'not_authenticated',
});

/** Follows the phone's network for the life of the page. */
export function startNetworkMonitor(): void {
  const follow = () => syncState.update((state) => ({ ...state, online: navigator.onLine }));
  addEventListener('online', follow);
  addEventListener('offline', follow);
}
