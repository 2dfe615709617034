import { fullSync, syncState, type SyncRun } from '@/data/sync';
import { when } from '@/platform/when';

const run = () => fullSync(false, true, true);

const waitForSyncIdle = (timeout = 30_000) => when(syncState, ({ syncing }) => !syncing, timeout);

/** A sync that the person asked for: it waits its turn, and its failure shows. */
export async function runManualSync(): Promise<SyncRun> {
  const first = await run();
  if (first.ok || first.reason !== 'busy') return first;
  console.log('[sync] manual refresh queued behind active sync');
  await waitForSyncIdle();
  return run();
}
