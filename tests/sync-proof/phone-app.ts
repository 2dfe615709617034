/*
 * Starts the app's services in a fixed order and returns the two things a test does with an open
 * phone: enter a session and sync.
 */
import { loadAuthToken } from '@/app/runtime';
import { whenLocalCopyIsCurrent } from '@/app/session';
import { startSettings } from '@/app/settings';
import { followSettings, restoreSession } from '@/data/account';
import { enterSession } from '@/data/account/sign-in';
import type { OpenedSession } from '@/data/api/account';
import { fullSync, picturesSent, startNetworkMonitor } from '@/data/sync';
import { installDay } from '@/day';
import { followAccount } from '@/startup/account';

/** Does what the app on a phone does when it is opened, without its screens. */
export async function open() {
  await startSettings();
  await loadAuthToken();
  installDay();
  await startNetworkMonitor();
  followAccount();
  followSettings();
  // Comes last, when the token is loaded and the followers of account and settings are already set
  // up.
  await restoreSession();
  return {
    async enter(session: OpenedSession) {
      await enterSession(session);
      if (!(await whenLocalCopyIsCurrent(undefined, 10_000)))
        throw new Error('The copy stays closed.');
    },
    async sync() {
      const run = await fullSync(false, true);
      // Waits for the pictures too, so a finished sync leaves none on their way.
      await picturesSent();
      return run;
    },
  };
}
