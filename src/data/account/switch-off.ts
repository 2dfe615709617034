import { get } from 'svelte/store';
import { isNative, setAuthToken } from '@/app/runtime';
import { currentUser, forgetPerson, storedUserId } from '@/app/session';
import {
  clearSettings,
  migrateSettingsPrefix,
  reloadSettingStores,
  setSetting,
  settingPrefix,
} from '@/app/settings';
import { isUnder } from '@/app/settings/storage';
import { removeAllAccounts } from '@/data/api/household';
import { clearOffline, flushOutbox } from '@/data/offline';
import { pushBeforeSignOut } from '@/data/sync';
import type { CurrentUser } from '@/domain/records';
import { translate } from '@/i18n';
import { sendWaitingSettings } from './send-settings';
import { loadAuthState } from './session';

/** The settings in which people describe themselves on a server without accounts. */
const LOCAL = {
  full_name: 'localUserName',
  nickname: 'localUserNickname',
  birthday: 'dob',
  gender: 'gender',
  avatar_url: 'localUserAvatar',
} satisfies Partial<Record<keyof CurrentUser, string>>;

/**
 * Ends all accounts of the server. The administrator who does it goes on with all their data,
 * without an account.
 */
export async function switchAccountsOff(): Promise<void> {
  const user = get(currentUser);
  for (const [field, key] of Object.entries(LOCAL)) {
    const value = user?.[field as keyof typeof LOCAL];
    if (value) setSetting(key, value);
  }
  await sendWaitingSettings();
  // Changes that haven't been sent could not be sent under this account any more.
  if (!(await (isNative ? pushBeforeSignOut() : flushOutbox())))
    throw new Error(translate('settings.users.err_changes_waiting'));
  await removeAllAccounts();

  if (!isNative) await clearOffline();
  const place = storedUserId();
  if (place) {
    // These settings are from an earlier time without accounts.
    clearSettings(isUnder(settingPrefix(null)));
    migrateSettingsPrefix(place, null);
  }
  if (isNative) await setAuthToken(null);
  forgetPerson();
  reloadSettingStores({ force: true });
  await loadAuthState();
}
