import { get } from 'svelte/store';
import { confirmDialog } from '@/app/notices';
import { getServerUrl, isNative } from '@/app/runtime';
import type { ServerError } from '@/app/server/request';
import { accountGate, endSession, localCopyIsCurrent } from '@/app/session';
import { closeAtProvider, closeSession } from '@/data/api/account';
import { clearOffline, flushOutbox, offlineState, pendingCount, photosSent } from '@/data/offline';
import { checkOnline, pushBeforeSignOut } from '@/data/sync';
import { translate } from '@/i18n';
import { openBrowser } from '@/platform/browser';
import { noLongerThan, pause } from '@/platform/pause';
import { keepForFinger } from './fingerprint';
import { oweSignOut, payOwedSignOut } from './owed-sign-out';
import { forgetSignOutHint, signOutHint } from './provider-sign-in';
import { sendWaitingSettings } from './send-settings';

let leaving: Promise<void> | undefined;

/** Sends what hasn't been sent, then signs out. Never throws. */
export function logout(): Promise<void> {
  leaving ??= leave().finally(() => (leaving = undefined));
  return leaving;
}

/** Runs one step of signing out. If it fails, the next steps run all the same. */
async function attempt<Answer>(step: () => Answer): Promise<Awaited<Answer> | undefined> {
  try {
    return await step();
  } catch (error) {
    console.warn('[app] signing out:', (error as Error).message);
    return undefined;
  }
}

async function leave(): Promise<void> {
  if ((await attempt(isNative ? sendFromPhone : sendFromBrowser)) === false) return;
  // From here on nothing may be written any more, because it would be lost.
  accountGate.set({ state: 'signing_out', key: null, error: null });
  if (!isNative) await attempt(oweSignOut);
  const isThere = !isNative || (await attempt(checkOnline));
  const logoutUrl = isThere && (await attempt(endAtProvider));
  const keepSession = isNative && (await attempt(keepForFinger));
  if (isThere && !keepSession) await attempt(endAtServer);
  if (!isNative) await attempt(clearOffline);
  await attempt(() => endSession({ keepSession }));
  if (logoutUrl) await attempt(() => (isNative ? openBrowser : goTo)(logoutUrl));
}
const goTo = async (url: string) => location.assign(url);

/** Changes that can't be sent stay in the phone's copy, for their owner. */
async function sendFromPhone(): Promise<boolean> {
  // If the copy belongs to somebody else, it must not be sent with this session.
  if (getServerUrl() && localCopyIsCurrent()) await pushBeforeSignOut().catch(() => false);
  return true;
}

/** In milliseconds. So long a sign-out waits for changes that are on their way, on phones as well. */
const PATIENCE = 4000;

/** Returns how many changes and photos the server doesn't have afterwards. */
async function sendChanges(): Promise<number> {
  const end = performance.now() + PATIENCE;
  for (; ; await pause(200)) {
    // A server that stopped answering must not keep anybody here.
    const sent = flushOutbox().catch(() => false);
    if (await noLongerThan(end - performance.now(), sent)) return photosSent().then(pendingCount);
    const count = await pendingCount();
    const { online, error } = get(offlineState);
    const isOnItsWay = online && !error && performance.now() < end;
    if (!count || !isOnItsWay) return count;
  }
}

/**
 * A browser keeps no data after the sign-out. So the person decides whether changes that can't be
 * sent may be lost.
 */
async function sendFromBrowser(): Promise<boolean> {
  await sendWaitingSettings();
  const count = await sendChanges();
  if (!count) return true;
  return confirmDialog({
    title: translate('sync.sign_out_waiting_title'),
    message: translate('sync.sign_out_waiting', { count }),
    confirmText: translate('sync.sign_out_anyway'),
    dangerous: true,
  });
}

/** Ends the session at the sign-in provider. Returns the provider's own sign-out page, if it has one. */
async function endAtProvider(): Promise<string | null> {
  try {
    const answer = await closeAtProvider(isNative, isNative ? signOutHint() : undefined);
    forgetSignOutHint();
    return answer?.logoutUrl ?? null;
  } catch (error) {
    if (!(error as ServerError).offline) forgetSignOutHint();
    return null;
  }
}

const endAtServer = (): Promise<unknown> => (isNative ? closeSession() : payOwedSignOut());
