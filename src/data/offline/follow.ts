import { tellNews } from '@/app/news';
import { currentUser } from '@/app/session';
import { networkStatus, onNetworkChange } from '@/platform/network';
import { onResume } from '@/platform/lifecycle';
import { clearOfflineDb, openOfflineDb } from './database';
import { flushOutbox, resetPause } from './flush';
import { followTabs, readOutbox } from './outbox';
import { changeOfflineState } from './state';

/** Sends the outbox as soon as there is a connection and somebody is signed in. */
export function wireOffline(): void {
  addEventListener('online', () => {
    resetPause();
    changeOfflineState({ online: true });
    void flushOutbox();
  });
  addEventListener('offline', () => changeOfflineState({ online: false }));
  document.addEventListener('visibilitychange', () => document.hidden || flushOutbox());
  followTabs(() => tellNews('zv:offline-synced'));
  void openOfflineDb().then(readOutbox);
  currentUser.subscribe((user) => user && void flushOutbox());
}

/** Follows the phone's network. A phone reports changes itself, but may have slept through one. */
export async function followPhoneNetwork(): Promise<void> {
  const take = ({ connected }: { connected: boolean }) => changeOfflineState({ online: connected });
  const look = async () => take(await networkStatus());
  void onNetworkChange(take);
  void onResume(look);
  await look();
}

/** Deletes the outbox and all copies of the person signed in. */
export async function clearOffline(): Promise<void> {
  await clearOfflineDb();
  changeOfflineState({ pending: 0, syncing: false, error: null });
}
