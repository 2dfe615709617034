import { fullSync, syncState, type SyncRun } from '@/data/sync';
import { when } from '@/platform/when';

const run = () => fullSync(false, true, true);

const waitForSyncIdle = (timeout = 30_000) => when(syncState, ({ syncing }) => !syncing, timeout);

/**
 * Runs a sync that the person has asked for. If another one is running, it waits for that. A
 * failure is shown.
 */
export async function runManualSync(): Promise<SyncRun> {
  const first = await run();
  if (first.ok || first.reason !== 'busy') return first;
  console.log('[sync] manual refresh queued behind active sync');
  await waitForSyncIdle();
  return run();
}
