import { confirmDialog } from '@/app/notices';
import { getServerUrl, isNative } from '@/app/runtime';
import { request, type ServerError } from '@/app/server/request';
import { accountGate, endSession, localCopyIsCurrent } from '@/app/session';
import { clearOffline, flushOutbox, pendingCount } from '@/data/offline';
import { checkOnline, pushBeforeSignOut } from '@/data/sync';
import { translate } from '@/i18n';
import { openBrowser } from '@/platform/browser';
import { oweSignOut, payOwedSignOut } from './owed-sign-out';
import { forgetSignOutHint, signOutHint } from './provider';
import { sendWaitingSettings } from './send-settings';

let leaving: Promise<void> | undefined;

/** Signs out, once what waits has been sent. Never throws. */
export function logout(): Promise<void> {
  leaving ??= leave()
    .catch((error: Error) => console.warn('[app] signing out:', error.message))
    .finally(() => (leaving = undefined));
  return leaving;
}

async function leave(): Promise<void> {
  if (!(await (isNative ? sendFromPhone() : sendFromBrowser()))) return;
  // From here on nobody writes: it would be lost.
  accountGate.set({ state: 'signing_out', key: null, error: null });
  if (!isNative) oweSignOut();
  const isThere = !isNative || (await checkOnline());
  const logoutUrl = isThere ? await endAtProvider() : null;
  if (isThere) await endAtServer();
  if (!isNative) await clearOffline().catch(() => {});
  await endSession();
  if (logoutUrl && isNative) await openBrowser(logoutUrl);
  else if (logoutUrl) location.assign(logoutUrl);
}

/** What doesn't get there stays in the phone's copy, for its owner. */
async function sendFromPhone(): Promise<boolean> {
  // A copy that is somebody else's must not be sent with this session.
  if (getServerUrl() && localCopyIsCurrent()) await pushBeforeSignOut().catch(() => false);
  return true;
}

/** A browser keeps nothing: what can't be sent is lost, so the person decides. */
async function sendFromBrowser(): Promise<boolean> {
  await sendWaitingSettings();
  const sent = await flushOutbox().catch(() => false);
  const count = sent ? 0 : await pendingCount();
  if (!count) return true;
  return confirmDialog({
    title: translate('sync.sign_out_waiting_title'),
    message: translate('sync.sign_out_waiting', { count }),
    confirmText: translate('sync.sign_out_anyway'),
    dangerous: true,
  });
}

/** Answers the provider's own page for signing out, if it has one. */
async function endAtProvider(): Promise<string | null> {
  const path = `/api/auth/oidc/logout${isNative ? '?mobile=1' : ''}`;
  const body = isNative ? signOutHint() : undefined;
  try {
    const answer = await request<{ logoutUrl?: string }>('POST', path, { body, timeout: 5000 });
    forgetSignOutHint();
    return answer?.logoutUrl ?? null;
  } catch (error) {
    if (!(error as ServerError).offline) forgetSignOutHint();
    return null;
  }
}

const endAtServer = () =>
  (isNative ? request('POST', '/api/auth/logout', { timeout: 5000 }) : payOwedSignOut()).catch(
    () => {},
  );
