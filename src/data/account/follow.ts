import { get } from 'svelte/store';
import { confirmRequest } from '@/app/notices';
import { onSessionRefused } from '@/app/server/refused';
import {
  accountChanged,
  authLoaded,
  currentUser,
  hasChangedHands,
  makesFirstAccount,
  onAccountChange,
} from '@/app/session';
import { PATHS } from '@/data/api/account';
import { forgetLastCopies } from '@/data/offline';
import { forgetSyncs } from '@/data/wellness/last-sync';
import { loadServerSettings } from './load-settings';
import { checkSession, loadAuthState } from './session';

/** Closes a question that was put to one person, so that the next can't answer it. */
const withdrawQuestion = () =>
  confirmRequest.update((question) => {
    question?.resolve(false);
    return null;
  });

/** Finds out who is signed in. Until then nothing is shown. */
export async function restoreSession(): Promise<void> {
  onAccountChange(withdrawQuestion);
  onAccountChange(forgetSyncs);
  await loadAuthState().finally(() => authLoaded.set(true));
}

/** Another tab may sign out or sign somebody else in, because a browser has only one session. */
export function followOtherTabs(): void {
  async function follow() {
    if (!hasChangedHands()) return;
    const forgotten = forgetLastCopies();
    authLoaded.set(false);
    accountChanged();
    currentUser.set(null);
    await forgotten;
    await restoreSession();
  }
  addEventListener('storage', follow);
  // A page that comes back from the browser's history has missed such changes.
  addEventListener('pageshow', ({ persisted }) => persisted && follow());
}

/** Loads settings that the person has changed on other devices. */
export function followServerSettings(): void {
  const load = () => !document.hidden && get(currentUser) && loadServerSettings();
  setInterval(load, 30_000);
  document.addEventListener('visibilitychange', load);
}

/**
 * Sessions may be ended on other devices. When a request is refused because of that, the server is
 * asked who is signed in. While somebody makes the server's first account, refusals only say that it
 * exists by now.
 */
export function followSessionEnd(): void {
  let checking: Promise<void> | undefined;
  onSessionRefused((path) => {
    if (path !== PATHS.me && get(currentUser) && !get(makesFirstAccount))
      checking ??= checkSession().finally(() => (checking = undefined));
  });
}
