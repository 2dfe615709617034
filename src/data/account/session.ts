import { get } from 'svelte/store';
import { getServerUrl, isNative, needsNativeSetup } from '@/app/runtime';
import { staysSilent } from '@/app/server/patience';
import { ServerError } from '@/app/server/request';
import {
  currentUser,
  endSession,
  keepAccount,
  keepCsrf,
  keepLocalUser,
  storedUser,
  storedUserMgmt,
  LOCAL_USER,
  sameSession,
  setupRequired,
  setUserMgmt,
  showPerson,
  userMgmtActive,
} from '@/app/session';
import { getSetting, reloadSettingStores, updateOldSettings } from '@/app/settings';
import { askMe, askStatus, type AuthStatus, type Me } from '@/data/api/account';
import type { CurrentUser } from '@/domain/records';
import { settingsWithoutAccount } from './ended-accounts';
import { hasSettings, loadServerSettings } from './load-settings';
import { isSignOutOwed, payOwedSignOut } from './owed-sign-out';

const filled = (key: string) => {
  const text = getSetting(key);
  return typeof text === 'string' && text.trim() ? text.trim() : null;
};

/**
 * Shows the user of a server without accounts, or of a phone alone. They describe themselves in the
 * settings.
 */
export function setLocalUser({
  created_at,
  ...options
}: { setUserId?: boolean; created_at?: string } = {}): void {
  keepLocalUser(options);
  showPerson({
    ...LOCAL_USER,
    created_at,
    full_name: filled('localUserName') ?? LOCAL_USER.full_name,
    nickname: filled('localUserNickname'),
    birthday: filled('dob'),
    gender: filled('gender'),
    avatar_url: filled('localUserAvatar'),
  });
}

export function showAccount(user: CurrentUser): void {
  keepAccount(user);
  showPerson(user);
}

/**
 * Finds out who is signed in. A phone that knows its user shows them at once, and asks the server
 * meanwhile.
 */
export async function loadAuthState(): Promise<void> {
  if (isNative && (!getServerUrl() || needsNativeSetup())) {
    userMgmtActive.set(false);
    setLocalUser();
    // A new phone may turn out to belong to an account, whose settings must not be preceded by defaults.
    if (!needsNativeSetup()) updateOldSettings();
    return;
  }
  const lastUser = isNative && storedUser();
  if (lastUser) showStored(lastUser);
  else if (isNative) {
    // On this server the id of a phone alone may belong to somebody.
    keepLocalUser({ setUserId: false });
    reloadSettingStores();
  }
  const checked = checkSession(isNative ? 3000 : 8000);
  if (lastUser || ((await staysSilent(checked)) && showLast())) return;
  await checked;
}

function showStored(user: CurrentUser): void {
  userMgmtActive.set(storedUserMgmt() ?? false);
  showAccount(user);
}

/** Asks the server who is signed in. Only a clear answer changes anything. */
export async function checkSession(timeout = 8000): Promise<void> {
  let isOurs = sameSession();
  try {
    await payOwedSignOut();
    isOurs = sameSession();
    const [status, me] = await Promise.all([
      askStatus({ timeout }),
      askMe({ timeout }).catch(signedOut),
    ]);
    if (isOurs()) return await believe(status, me);
  } catch (error) {
    console.warn('[app] the session could not be checked:', (error as Error).message);
    if (isOurs()) return showWithoutServer();
  }
  // The session has changed meanwhile, so the answer was about somebody else.
  if (!get(currentUser)) await checkSession(timeout);
}

function signedOut(error: unknown): Me {
  if (error instanceof ServerError && (error.status === 401 || error.status === 403)) return {};
  throw error;
}

async function believe(
  { active, setup_required }: AuthStatus,
  { user, csrf, created_at }: Me,
): Promise<void> {
  if (active == null) throw new Error('The server did not say whether it has accounts.');
  setUserMgmt(active);
  setupRequired.set(!isNative && !!setup_required);
  if (!user && active) return endSession({ keepToken: true });
  keepCsrf(csrf);
  if (user) return welcome(user);
  if (!(await settingsWithoutAccount(created_at))) return checkSession();
  // The server has given up its accounts. The account gate decides what happens to the data on this
  // phone.
  setLocalUser({ setUserId: false, created_at });
  updateOldSettings();
}

/**
 * Shows the person. If they are new to this browser, their settings are loaded first, so that no
 * screen shows wrong units.
 */
async function welcome(user: CurrentUser): Promise<void> {
  keepAccount(user);
  const isOurs = sameSession();
  const loaded = loadServerSettings();
  if (!isNative && !get(currentUser) && !hasSettings()) await loaded;
  if (isOurs()) showPerson(user);
  else await checkSession();
}

/**
 * Shows the last user that this device knows, unless somebody is shown already. Returns whether
 * anybody is shown now.
 */
function showLast(): boolean {
  if (get(currentUser)) return true;
  const user = isSignOutOwed() ? null : storedUser();
  if (user) showStored(user);
  else if (storedUserMgmt() === false) setLocalUser({ setUserId: false });
  return !!get(currentUser);
}

function showWithoutServer(): void {
  if (showLast()) return;
  userMgmtActive.set(storedUserMgmt() ?? isNative);
  askAgain();
}

let again: ReturnType<typeof setTimeout> | undefined;

/** Asks again later, because the person may still be signed in and shouldn't have to sign in twice. */
function askAgain(): void {
  clearTimeout(again);
  again = setTimeout(() => {
    if (get(currentUser)) return;
    if (document.hidden) askAgain();
    else void checkSession();
  }, 5000);
}
