import { get } from 'svelte/store';
import { isNative, setAuthToken } from '@/app/runtime';
import { currentUser, forgetPerson } from '@/app/session';
import { reloadSettingStores, setSetting } from '@/app/settings';
import { removeAllAccounts } from '@/data/api/household';
import { clearOffline, flushOutbox, leaveAccount } from '@/data/offline';
import { pushBeforeSignOut } from '@/data/sync';
import { translate } from '@/i18n';
import { moveSettingsOut } from './ended-accounts';
import { keepProfile } from './local-profile';
import { sendWaitingSettings } from './send-settings';
import { loadAuthState } from './session';

/**
 * Ends all accounts of the server. The administrator who does it goes on with all their data,
 * without an account.
 */
export async function switchAccountsOff(): Promise<void> {
  keepProfile(get(currentUser), setSetting);
  await sendWaitingSettings();
  // Changes that haven't been sent could not be sent under this account any more.
  if (!(await (isNative ? pushBeforeSignOut() : flushOutbox())))
    throw new Error(translate('settings.users.err_changes_waiting'));
  await removeAllAccounts();

  if (!isNative) {
    await leaveAccount();
    await clearOffline();
  }
  moveSettingsOut();
  if (isNative) await setAuthToken(null);
  forgetPerson();
  reloadSettingStores({ force: true });
  await loadAuthState();
}
