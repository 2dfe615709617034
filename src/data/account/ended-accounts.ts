import { isNative } from '@/app/runtime';
import { keepLocalUser, sameSession, storedUser, storedUserId } from '@/app/session';
import {
  _applySetting,
  clearSettings,
  migrateSettingsPrefix,
  settingPrefix,
  USER_PREFS,
} from '@/app/settings';
import { isUnder } from '@/app/settings/storage';
import { readSettings } from '@/data/api/account';
import { leaveAccount } from '@/data/offline';
import { hasSettings } from './load-settings';
import { keepProfile } from './local-profile';

/** Deletes the settings from an earlier time without accounts. */
const forgetOldSettings = () => void clearSettings(isUnder(settingPrefix(null)));

/** Gives the settings of an account that has ended to the one user of its server. */
export function moveSettingsOut(): void {
  const place = storedUserId();
  if (!place) return;
  forgetOldSettings();
  migrateSettingsPrefix(place, null);
}

/**
 * Brings the settings of a server's one user to this device, once. If the server has given up its
 * accounts, the one user is the person whose account was made at `created`. Devices of this person
 * have the settings, and all others get them from the server. Returns false if somebody has signed in
 * meanwhile.
 */
export async function settingsWithoutAccount(created?: string): Promise<boolean> {
  const before = storedUser();
  const isTheirs = !created || !before?.created_at || before.created_at === created;
  if (before && isTheirs) {
    if (!isNative && created && before.created_at === created) await leaveAccount();
    keepProfile(before);
    moveSettingsOut();
  }
  if (before ? isTheirs : hasSettings()) return true;
  const isOurs = sameSession();
  const values = await readSettings<Record<string, unknown>>();
  if (!isOurs()) return false;
  if (before) forgetOldSettings();
  keepLocalUser({ setUserId: false });
  for (const [key, value] of Object.entries(values))
    if (USER_PREFS.has(key) && value !== null) _applySetting(key, value);
  return true;
}
