import { get } from 'svelte/store';
import { confirmRequest } from '@/app/notices';
import { onSessionRefused } from '@/app/server/refused';
import {
  accountChanged,
  authLoaded,
  currentUser,
  hasChangedHands,
  onAccountChange,
} from '@/app/session';
import { PATHS } from '@/data/api/account';
import { forgetSyncs } from '@/data/wellness/last-sync';
import { loadServerSettings } from './load-settings';
import { checkSession, loadAuthState } from './session';

/** A question that was put to one person is not for the next to answer. */
const withdrawQuestion = () =>
  confirmRequest.update((question) => {
    question?.resolve(false);
    return null;
  });

/** The first look at who is signed in: until then nothing shows. */
export async function openSession(): Promise<void> {
  onAccountChange(withdrawQuestion);
  onAccountChange(forgetSyncs);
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
  const load = () => !document.hidden && get(currentUser) && loadServerSettings();
  setInterval(load, 30_000);
  document.addEventListener('visibilitychange', load);
}

/** A session may end elsewhere: whatever is refused for it, the server is asked who is signed in. */
export function followSessionEnd(): void {
  let checking: Promise<void> | undefined;
  onSessionRefused((path) => {
    if (path !== PATHS.me && get(currentUser))
      checking ??= checkSession().finally(() => (checking = undefined));
  });
}
