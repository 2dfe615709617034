import { onAccountChange } from '@/app/session';
import { onResume } from '@/platform/lifecycle';
import { bringBack } from './heard';
import { pushChanges, type Refusals, type Tell } from './push';
import { checkOnline } from './reachable';
import { fullSync } from './run';
import { changeState } from './state';
import { inTask, inTurn, stopTasks } from './task';

let scheduled: ReturnType<typeof setTimeout> | undefined;

const push = (force = false) =>
  inTask((task) =>
    inTurn(async () => {
      if (!task.current() || !(await checkOnline(force))) return false;
      return !(await bringBack(task, () => pushChanges(task))).size && task.current();
    }),
  );

/** Sends all that waits, for somebody who watches how far it is. */
export const pushAll = (tell?: Tell, refusals?: Refusals): Promise<unknown> =>
  inTask((task) => inTurn(() => bringBack(task, () => pushChanges(task, tell, refusals))));

/** Sends all that waits here, once nobody has asked for it for a while. */
export function schedulePush(milliseconds = 3000): void {
  clearTimeout(scheduled);
  scheduled = setTimeout(
    () => push().catch((error) => console.error('[sync] scheduled push failed:', error)),
    milliseconds,
  );
}

/** Ends all that is under way to the server, and resolves when it has ended. */
export async function stopSync(): Promise<void> {
  clearTimeout(scheduled);
  await stopTasks();
}

/**
 * Sends what waits once more, before its owner leaves; answers whether it got there in time. Whatever
 * else is under way gives way.
 */
export async function pushBeforeSignOut(timeout = 4000): Promise<boolean> {
  const sent = stopSync()
    .then(() => push(true))
    .catch((error: Error) => {
      console.warn('[sync] push before sign-out failed:', error.message);
      return false;
    });
  const late = new Promise<boolean>((resolve) => setTimeout(resolve, timeout, false));
  return Promise.race([sent, late]).finally(stopSync);
}

/** Follows the phone's network for the life of the page. */
export function startNetworkMonitor(): void {
  addEventListener('online', () => void fullSync(false, true));
  addEventListener('offline', () => changeState({ online: false }));
  onAccountChange(() => changeState({ lastSync: null, error: null, showErrorBanner: false }));
}

/** What others change arrives here while the app is open, and at once when it is taken up again. */
export function keepInStep(): void {
  setInterval(() => document.hidden || fullSync(true), 30_000);
  // The phone may have left the server's network since.
  void onResume(() => void fullSync(false, true));
}
