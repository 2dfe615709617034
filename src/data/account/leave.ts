import { setServerUrl, setWay } from '@/app/runtime';
import { authLoaded, endSession } from '@/app/session';
import { bringSettingsToPhone, settingPrefix } from '@/app/settings';

/** Names the settings of the account that a phone is leaving, until all is done. */
const LEAVING = 'zv:leaving';

/**
 * Goes on without the server, with all that the phone holds and as its person has set it up. The server
 * hears nothing of it: what waits for it goes up if they come back.
 */
export async function leaveServer(): Promise<void> {
  // Until the page starts anew nobody is asked to sign in.
  authLoaded.set(false);
  localStorage.setItem(LEAVING, settingPrefix());
  setWay('phone alone');
  setServerUrl(null);
  await finishLeaving();
}

/** The phone is alone from the first moment on. Killed before the rest is done, the app does it when it starts. */
export async function finishLeaving(): Promise<void> {
  const theirs = localStorage.getItem(LEAVING);
  if (theirs === null) return;
  try {
    await endSession();
    await bringSettingsToPhone(theirs);
    await (await import('./local-copy')).setLocalOwner();
  } catch (error) {
    console.warn('[account] not all of it could be taken along:', (error as Error).message);
  }
  localStorage.removeItem(LEAVING);
}
