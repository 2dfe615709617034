/*
 * Starts the data layer step by step, with settings first and the session restored before other
 * tabs are followed, and hands back a way to sign in and a way to sync.
 */
import { get } from 'svelte/store';
import { onNews } from '@/app/news';
import { startSettings } from '@/app/settings';
import {
  followOtherTabs,
  followSessionEnd,
  followSettings,
  loadServerSettings,
  restoreSession,
} from '@/data/account';
import { sendWaitingSettings } from '@/data/account/send-settings';
import { enterSession } from '@/data/account/sign-in';
import { flushOutbox, pendingCount, photosSent, wireOffline } from '@/data/offline';
import { currentDate, installDay, loadEntry } from '@/day';

/** Does what the app in a browser does when it is opened, without its screens. */
export async function open() {
  await startSettings();
  installDay();
  followSettings();
  wireOffline();
  followSessionEnd();
  await restoreSession();
  followOtherTabs();
  // So does the diary.
  onNews(() => void loadEntry(get(currentDate)));
  return {
    enter: enterSession,
    // Waiting settings go out before the server's are loaded. `ok` needs an emptied outbox and,
    // once the photos are through, a pending count of zero, so callers can repeat this until it is
    // true.
    async sync() {
      await sendWaitingSettings();
      const isEmpty = await flushOutbox();
      await photosSent();
      const ok = isEmpty && !(await pendingCount());
      await loadServerSettings();
      return { ok };
    },
  };
}
