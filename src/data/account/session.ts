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
  keptUser,
  keptUserMgmt,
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
import { hasSettings, loadServerSettings } from './load-settings';
import { isSignOutOwed, payOwedSignOut } from './owed-sign-out';

const filled = (key: string) => {
  const text = getSetting(key);
  return typeof text === 'string' && text.trim() ? text.trim() : null;
};

/** Where there are no accounts, people describe themselves in the settings. */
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

/** Finds out who is signed in. A phone that knows somebody shows them at once and asks its server behind their back. */
export async function loadAuthState(): Promise<void> {
  if (isNative && (!getServerUrl() || needsNativeSetup())) {
    userMgmtActive.set(false);
    setLocalUser();
    // A phone that has yet to be set up may belong to an account: no default may go ahead of its settings.
    if (!needsNativeSetup()) updateOldSettings();
    return;
  }
  const kept = isNative && keptUser();
  if (kept) showKept(kept);
  else if (isNative) {
    // The id of a phone alone is somebody's on this server.
    keepLocalUser({ setUserId: false });
    reloadSettingStores();
  }
  const checked = checkSession(isNative ? 3000 : 8000);
  if (kept || ((await staysSilent(checked)) && showLast())) return;
  await checked;
}

function showKept(user: CurrentUser): void {
  userMgmtActive.set(keptUserMgmt() ?? false);
  showAccount(user);
}

/** Asks the server who is signed in, and believes nothing but a clear answer. */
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
  // The answer was about somebody else.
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
  // Whoever had an account on this phone has none any more. The gate sees to their data.
  setLocalUser({ setUserId: false, created_at });
  updateOldSettings();
}

/** Who is new to a browser first gets their settings: no screen shows them somebody else's units. */
async function welcome(user: CurrentUser): Promise<void> {
  keepAccount(user);
  const isOurs = sameSession();
  const loaded = loadServerSettings();
  if (!isNative && !get(currentUser) && !hasSettings()) await loaded;
  if (isOurs()) showPerson(user);
  else await checkSession();
}

/** Whoever is there stays. Else the last one is, as far as this device knows; answers whether it does. */
function showLast(): boolean {
  if (get(currentUser)) return true;
  const user = isSignOutOwed() ? null : keptUser();
  if (user) showKept(user);
  else if (keptUserMgmt() === false) setLocalUser({ setUserId: false });
  return !!get(currentUser);
}

function showWithoutServer(): void {
  if (showLast()) return;
  userMgmtActive.set(keptUserMgmt() ?? isNative);
  askAgain();
}

let again: ReturnType<typeof setTimeout> | undefined;

/** Somebody may well be signed in, and nobody should have to do it twice. */
function askAgain(): void {
  clearTimeout(again);
  again = setTimeout(() => {
    if (get(currentUser)) return;
    if (document.hidden) askAgain();
    else void checkSession();
  }, 5000);
}
