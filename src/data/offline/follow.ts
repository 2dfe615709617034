import { tellNews } from '@/app/news';
import { currentUser, onAccountChange } from '@/app/session';
import { networkStatus, onNetworkChange } from '@/platform/network';
import { onResume } from '@/platform/lifecycle';
import { clearOfflineDb, currentPerson, openOfflineDb } from './database';
import { flushOutbox, resetPause } from './flush';
import { followTabs, readOutbox } from './outbox';
import { dropPhotos } from './photo-store';
import { hidePhotos, showPhotos } from './photos';
import { sendNewPhotos, sendPhotos } from './send-photos';
import { changeOfflineState } from './state';

/** Sends the outbox as soon as there is a connection and somebody is signed in. */
export function wireOffline(): void {
  addEventListener('online', () => {
    resetPause();
    changeOfflineState({ online: true });
    void flushOutbox();
    void sendPhotos();
  });
  addEventListener('offline', () => changeOfflineState({ online: false }));
  document.addEventListener('visibilitychange', () => {
    if (document.hidden) return;
    void flushOutbox();
    // Another tab may have left new ones.
    void showPhotos().then(sendNewPhotos);
  });
  followTabs(() => tellNews('zv:offline-synced'));
  void openOfflineDb().then(readOutbox);
  onAccountChange(hidePhotos);
  currentUser.subscribe((user) => {
    if (!user) return;
    void flushOutbox();
    void showPhotos().then(sendPhotos);
  });
}

/** Follows the phone's network. A phone reports changes itself, but may have slept through one. */
export async function followPhoneNetwork(): Promise<void> {
  const take = ({ connected }: { connected: boolean }) => changeOfflineState({ online: connected });
  const look = async () => take(await networkStatus());
  void onNetworkChange(take);
  void onResume(look);
  await look();
}

/** Deletes the outbox, the photos and all copies of a person, who may have signed out. */
export async function clearOffline(person = currentPerson()): Promise<void> {
  await dropPhotos(person).catch(() => {});
  await clearOfflineDb(person);
  changeOfflineState({ pending: 0, syncing: false, error: null });
}
