import { onAccountChange } from '@/app/session';
import { onResume } from '@/platform/lifecycle';
import { noLongerThan } from '@/platform/pause';
import { bringBack } from './heard';
import { sendPictures } from './late-pictures';
import { pushChanges, type RefusedTables, type OnPushProgress } from './push';
import { checkOnline } from './reachable';
import { fullSync } from './run';
import { changeSyncState } from './state';
import { inTask, inTurn, stopTasks } from './task';

let scheduled: ReturnType<typeof setTimeout> | undefined;

const push = (force = false) =>
  inTask((task) =>
    inTurn(async () => {
      if (!task.current() || !(await checkOnline(force))) return false;
      return !(await bringBack(task, () => pushChanges(task))).size && task.current();
    }),
  );

/** Sends everything that waits, then the pictures, and reports the progress. */
export async function pushAll(
  onProgress?: OnPushProgress,
  refusals?: RefusedTables,
): Promise<void> {
  await inTask((task) =>
    inTurn(() => bringBack(task, () => pushChanges(task, onProgress, refusals))),
  );
  await sendPictures(true, onProgress);
}

/** Sends everything that waits, once no further change has been made for a while. */
export function schedulePush(milliseconds = 3000): void {
  clearTimeout(scheduled);
  scheduled = setTimeout(
    () =>
      push()
        // The app may be put away before the next sync.
        .then((isSent) => (isSent ? sendPictures(false) : undefined))
        .catch((error) => console.error('[sync] scheduled push failed:', error)),
    milliseconds,
  );
}

/** Stops all work between phone and server, and resolves when it has ended. */
export async function stopSync(): Promise<void> {
  clearTimeout(scheduled);
  await stopTasks();
}

/**
 * Sends everything that waits a last time before a sign-out, and stops other work for it. Returns
 * whether all changes arrived in time. Pictures that didn't are sent when the person comes back.
 */
export async function pushBeforeSignOut(timeout = 4000, { pictures = true } = {}) {
  let isSent = false;
  async function send() {
    await stopSync();
    isSent = await push(true);
    if (isSent && pictures) await sendPictures(true);
  }
  const sent = send().catch((error: Error) =>
    console.warn('[sync] push before sign-out failed:', error.message),
  );
  await noLongerThan(timeout, sent).finally(stopSync);
  return isSent;
}

/** Follows the phone's network for as long as the page is open. */
export function startNetworkMonitor(): void {
  addEventListener('online', () => void fullSync(false, true));
  addEventListener('offline', () => changeSyncState({ online: false }));
  onAccountChange(() => changeSyncState({ lastSync: null, error: null, showErrorBanner: false }));
}

/** Syncs regularly while the app is open, and at once when it comes back to the front. */
export function keepInStep(): void {
  setInterval(() => document.hidden || fullSync(true), 30_000);
  // The phone may have left the server's network meanwhile.
  void onResume(() => void fullSync(false, true));
}
