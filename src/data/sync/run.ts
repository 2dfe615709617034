import { get } from 'svelte/store';
import { notify } from '@/app/notices';
import { getAuthToken } from '@/app/runtime';
import { explain as inWords, refusalOfChanges } from '@/app/server/explain';
import type { ServerError } from '@/app/server/request';
import { storedUserMgmt } from '@/app/session';
import { getMeta } from '@/db';
import { MINUTE } from '@/domain/lengths-of-time';
import { translate } from '@/i18n';
import { nowIso } from '@/platform/clock';
import { when } from '@/platform/when';
import { isHealthDue, readHealth } from './health';
import { bringBack } from './heard';
import { fetchSkipped } from './skipped-rows';
import { cachePictures } from './picture-cache';
import { tellScreens } from './news';
import { sendPictures } from './late-pictures';
import { pullChanges } from './pull';
import { pushChanges } from './push';
import { checkOnline, noteAnswer, noteUnreachable } from './reachable';
import { tellRefusals } from './refused-pictures';
import { changeSyncState, syncState, type ConnectionIssue } from './state';
import { PULLED_UP_TO } from './take';
import { inTask, inTurn, type Task } from './task';
import { tryLargeRowsAgain } from './too-large';

export type SyncRun =
  | { ok: true }
  | { ok: false; reason: 'busy' | 'not_authenticated' | 'other_account' }
  | { ok: false; reason: 'offline'; issue: ConnectionIssue | null }
  | { ok: false; reason: 'error'; error: string | null };

let isFailing = false;

/** `syncNow` waits no longer for a sync that is already running. */
const PATIENCE = MINUTE;

/**
 * Syncs everything up to now. If a sync is already running it may miss the latest changes, so
 * another one follows.
 */
export async function syncNow(): Promise<SyncRun> {
  await when(syncState, ({ syncing }) => !syncing, PATIENCE);
  return fullSync(true, true);
}

/** Whether a sync has ever loaded everything from the server. */
export const hasPulled = async () => !!(await getMeta(PULLED_UP_TO));

/** On a phone where somebody has just signed in, waits until their data is here. */
export async function firstPull(): Promise<void> {
  if (await hasPulled()) return;
  await when(syncState, ({ syncing }) => !syncing, PATIENCE);
  if (!(await hasPulled())) await fullSync(true);
}

/**
 * Syncs this phone with its server. Never rejects. `quiet` means that nobody has asked for it,
 * `force` checks again whether the server can be reached, and `showBanner` tells the person about a
 * failure.
 */
export async function fullSync(quiet = false, force = false, showBanner = false): Promise<SyncRun> {
  if (get(syncState).syncing) return { ok: false, reason: 'busy' };
  if (!getAuthToken() && storedUserMgmt() !== false) {
    // This shows whether the server can be reached, even though nobody is signed in.
    void checkOnline(force, showBanner);
    return { ok: false, reason: 'not_authenticated' };
  }
  const show = (phase: 'health' | 'pushing' | 'pulling') =>
    !quiet && changeSyncState({ phase, progress: translate(`sync.progress.${phase}`) });

  async function run(task: Task): Promise<SyncRun> {
    if (!(await checkOnline(force, showBanner)))
      return { ok: false, reason: 'offline', issue: get(syncState).connectionIssue };
    if (!task.current()) return { ok: false, reason: 'other_account' };
    if (isHealthDue(!quiet)) {
      show('health');
      await readHealth(task);
    }
    if (!quiet) tryLargeRowsAgain();
    show('pushing');
    const refusals = await pushChanges(task);
    await tellRefusals();
    await fetchSkipped(task, refusals);
    show('pulling');
    await pullChanges(task);
    if (!task.current()) return { ok: false, reason: 'other_account' };
    if (tellScreens(!quiet)) cachePictures();
    void sendPictures(!quiet);
    if (refusals.size) throw new Error(refusalOfChanges([...refusals.values()].join(' ')));
    isFailing = false;
    noteAnswer();
    changeSyncState({ lastSync: nowIso(), error: null });
    return { ok: true };
  }

  async function explain(task: Task, error: Error | ServerError): Promise<SyncRun> {
    const status = 'status' in error && error.status;
    if (task.signal.aborted && !status) return { ok: false, reason: 'other_account' };
    if (status === 401) return { ok: false, reason: 'not_authenticated' };
    if ('offline' in error && error.offline)
      return { ok: false, reason: 'offline', issue: await noteUnreachable(error, showBanner) };
    console.error('[sync] error:', error, '| phase:', get(syncState).phase);
    const reason = inWords(error);
    changeSyncState({ error: reason, ...(showBanner && { showErrorBanner: true }) });
    // A sync runs every half minute, so the person is told only about the first one that fails.
    if (!isFailing) {
      const said = reason || translate('sync.unknown_error');
      void notify('notifSyncFailures', translate('sync.failed_notice'), said);
    }
    isFailing = true;
    return { ok: false, reason: 'error', error: error.message };
  }

  changeSyncState({ syncing: true });
  return inTask((task) =>
    inTurn(() => bringBack(task, () => run(task))).catch((error) => explain(task, error)),
  ).finally(() => changeSyncState({ syncing: false, phase: '', progress: '' }));
}
