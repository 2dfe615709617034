import { setServerUrl, setWay } from '@/app/runtime';
import { authLoaded, endSession, storedUser } from '@/app/session';
import { bringSettingsToPhone, settingPrefix } from '@/app/settings';
import { keepProfile } from './local-profile';

/** The prefix of the account's settings, for as long as the phone is leaving its server. */
const LEAVING = 'zv:leaving';

/**
 * Makes a phone go on without its server, with all its data and settings. Changes that the server
 * doesn't have yet are sent if the person comes back to it.
 */
export async function leaveServer(): Promise<void> {
  // Nobody is asked to sign in before the page has started again.
  authLoaded.set(false);
  keepProfile(storedUser());
  localStorage.setItem(LEAVING, settingPrefix());
  setWay('phone alone');
  setServerUrl(null);
  await finishLeaving();
}

/**
 * Moves the settings once the phone is alone. If the app was killed before it was done, it does so
 * at the next start.
 */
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
