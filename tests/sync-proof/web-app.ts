import { startSettings } from '@/app/settings';
import {
  followSessionEnd,
  followSettings,
  loadServerSettings,
  restoreSession,
} from '@/data/account';
import { sendWaitingSettings } from '@/data/account/send-settings';
import { enterSession } from '@/data/account/sign-in';
import { flushOutbox, wireOffline } from '@/data/offline';
import { installDay } from '@/day';

/** Does what the app in a browser does when it is opened, without its screens. */
export async function open() {
  await startSettings();
  installDay();
  followSettings();
  wireOffline();
  followSessionEnd();
  await restoreSession();
  return {
    enter: enterSession,
    async sync() {
      await sendWaitingSettings();
      const ok = await flushOutbox();
      await loadServerSettings();
      return { ok };
    },
  };
}
