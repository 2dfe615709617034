import type { ServerError } from '@/app/server/request';
import { isKnownHere, storageIdOf } from '@/app/session';
import {
  clearSettings,
  getSetting,
  migrateSettingsPrefix,
  settingPrefix,
  USER_PREFS,
} from '@/app/settings';
import { isUnder } from '@/app/settings/storage';
import { ZvApi } from '@/data/api';
import { makeAccount, openSession, type NewAccount } from '@/data/api/account';
import { localProfile } from './local-profile';
import { payOwedSignOut } from './owed-sign-out';
import { bulkSet } from './send-settings';
import { showAccount } from './session';
import { enterSession } from './sign-in';

/** Returns the stored text, unless it is blank. */
const written = (key: string) => String(getSetting(key) ?? '').trim() || undefined;

const syncedSettings = () =>
  Object.fromEntries(
    [...USER_PREFS].map((key) => [key, getSetting(key)]).filter(([, value]) => value !== null),
  );

/**
 * Where no answer arrived, the account may be there all the same. After a reload the next attempt is
 * refused because of it.
 */
async function open(account: NewAccount) {
  await payOwedSignOut();
  try {
    return await makeAccount(account);
  } catch (error) {
    const { offline, status } = error as ServerError;
    if (!offline && status !== 403) throw error;
    return openSession(account.username, account.password).catch(() => {
      throw error;
    });
  }
}

/**
 * Makes a server's first account, that of its administrator, and signs it in. Everything that was
 * set on this device before belongs to the account from now on. Returns false if the browser didn't
 * keep the session.
 */
export async function makeFirstAccount({
  username,
  password,
  full_name,
  nickname,
  email,
}: NewAccount): Promise<boolean> {
  const session = await open({
    username: username.trim(),
    password,
    full_name: full_name?.trim() || written('localUserName'),
    nickname: nickname?.trim() || written('localUserNickname'),
    email: email?.trim() || undefined,
  });
  const { birthday, gender, avatar_url } = localProfile();
  const chosen = syncedSettings();

  const isBack = isKnownHere(session.user);
  const place = storageIdOf(session.user);
  // These settings belong to somebody else, who had this number on an earlier server at this address.
  if (!isBack) clearSettings(isUnder(settingPrefix(place)));
  migrateSettingsPrefix(null, place);

  if (!(await enterSession(session))) return false;
  void bulkSet({ ...syncedSettings(), ...chosen });
  if (birthday || gender || avatar_url)
    await ZvApi.updateProfile({ birthday, gender, avatar_url }).then(
      ({ user }) => showAccount(user),
      () => {},
    );
  return true;
}
