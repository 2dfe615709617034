import { get } from 'svelte/store';
import { getServerUrl, isNative, needsNativeSetup } from '@/app/runtime';
import { request, ServerError } from '@/app/server/request';
import {
  accountChanged,
  authLoaded,
  currentUser,
  endSession,
  hasChangedHands,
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
import { getSetting, updateOldSettings } from '@/app/settings';
import type { CurrentUser } from '@/domain/records';
import { loadServerSettings, pullSettings } from './load-settings';
import { isSignOutOwed, payOwedSignOut } from './owed-sign-out';
import type { AuthStatus } from './status';

interface Me {
  user?: CurrentUser | null;
  csrf?: string | null;
}

const filled = (key: string) => {
  const text = getSetting(key);
  return typeof text === 'string' && text.trim() ? text.trim() : null;
};

/** Where there are no accounts, people describe themselves in the settings. */
export function setLocalUser(options?: { setUserId?: boolean }): void {
  keepLocalUser(options);
  showPerson({
    ...LOCAL_USER,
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
  if (isNative && !getServerUrl()) {
    userMgmtActive.set(false);
    setLocalUser();
    // A phone that has yet to be set up may belong to an account: no default may go ahead of its settings.
    if (!needsNativeSetup()) updateOldSettings();
    return;
  }
  const kept = isNative && keptUser();
  if (kept) showKept(kept);
  const checked = checkSession(isNative ? 3000 : 8000);
  if (!kept) await checked;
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
      request<AuthStatus>('GET', '/api/auth/status', { timeout }),
      request<Me>('GET', '/api/auth/me', { timeout }).catch(signedOut),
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

async function believe({ active, setup_required }: AuthStatus, { user, csrf }: Me): Promise<void> {
  if (active == null) throw new Error('The server did not say whether it has accounts.');
  setUserMgmt(active);
  setupRequired.set(!isNative && !!setup_required);
  if (user) {
    keepCsrf(csrf);
    showAccount(user);
    const loaded = loadServerSettings();
    // A phone first has to find out whose data it holds.
    if (!isNative) await loaded;
  } else if (active) {
    await endSession({ keepToken: true });
  } else {
    // Whoever had an account on this phone has none any more. The gate sees to their data.
    setLocalUser({ setUserId: false });
    keepCsrf(csrf);
    updateOldSettings();
  }
}

/** Whoever is there stays. Else the last one is, as far as this device knows. */
function showWithoutServer(): void {
  if (get(currentUser)) return;
  const user = isSignOutOwed() ? null : keptUser();
  const accounts = keptUserMgmt();
  if (user) showKept(user);
  else if (accounts === false) setLocalUser({ setUserId: false });
  else userMgmtActive.set(accounts ?? isNative);
}

/** The first look at who is signed in: until then nothing shows. */
export async function openSession(): Promise<void> {
  await loadAuthState().finally(() => authLoaded.set(true));
}

/** Another tab may sign out, or sign somebody else in: the browser has one session. */
export function followOtherTabs(): void {
  async function follow() {
    if (!hasChangedHands()) return;
    authLoaded.set(false);
    accountChanged();
    currentUser.set(null);
    await openSession();
  }
  addEventListener('storage', follow);
  // A page that comes back from the browser's history has heard of nothing.
  addEventListener('pageshow', ({ persisted }) => persisted && follow());
}

/** Somebody who uses several devices finds here what they changed there. */
export function followServerSettings(): void {
  if (!get(userMgmtActive) || !get(currentUser)) return;
  const load = () => {
    if (!document.hidden && get(currentUser)) pullSettings().catch(recheck);
  };
  setInterval(load, 30_000);
  document.addEventListener('visibilitychange', load);
}

/** The session may have ended elsewhere. */
const recheck = (error: unknown) => {
  if (error instanceof ServerError && error.status === 401) void checkSession();
};
