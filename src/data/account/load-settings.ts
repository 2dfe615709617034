import { isNative } from '@/app/runtime';
import { accountGeneration, sameSession, whenLocalCopyIsCurrent } from '@/app/session';
import {
  _applySetting,
  DEVICE_PREFS,
  getSetting,
  isRecentlyChanged,
  SECRETS,
  setSetting,
  updateOldSettings,
} from '@/app/settings';
import { readSettings } from '@/data/api/account';
import { queuedSettings } from '@/data/offline';
import { checkOnline, heardQuery } from '@/data/sync';
import { canSyncSettings, watchSending, withoutSecretValues, type Values } from './send-settings';

let loading: { isOurs: () => boolean; done: Promise<void> } | undefined;

/** Takes the person's settings from the server, but for what changed here and has still to go up. */
function pullSettings(): Promise<void> {
  if (!canSyncSettings()) return Promise.resolve();
  if (loading?.isOurs()) return loading.done;
  const isOurs = sameSession();
  const mine = {
    isOurs,
    done: load(isOurs).finally(() => loading === mine && (loading = undefined)),
  };
  loading = mine;
  return mine.done;
}

/** The same, and when it fails all stays as it is. */
export const loadServerSettings = () => pullSettings().catch(() => {});

/** Whether they have ever arrived here. */
export const hasSettings = () => getSetting('unitMetadataMigrationV1') === true;

async function load(isOurs: () => boolean): Promise<void> {
  // The rows that wait for the server are in the phone's copy.
  if (isNative && !((await whenLocalCopyIsCurrent()) && (await checkOnline()))) return;
  const waiting = isNative ? pendingRows : queuedSettings;
  const goesUp = watchSending();
  // A setting that the outbox sends meanwhile may be missing in the answer, and no longer waits after it.
  const [before, values] = await Promise.all([
    waiting(),
    readSettings<Values>(isNative ? await heardQuery() : ''),
  ]);
  const unsent = new Set([...before, ...(await waiting())]);
  if (!isOurs()) return;

  const isOlder = (key: string) => unsent.has(key) || goesUp(key) || isRecentlyChanged(key);
  const taken = Object.entries(values).filter(([key]) => !DEVICE_PREFS.has(key) && !isOlder(key));
  for (const [key, value] of taken) _applySetting(key, value, !SECRETS.has(key));
  updateOldSettings();
  if (!isNative) return;
  // Last, for it tells who had set the app up before an update.
  setSetting('setupComplete', true);
  await mirror(Object.fromEntries(taken));
}

async function pendingRows(): Promise<string[]> {
  const { dbGetPendingSettings } = await import('@/db');
  return (await dbGetPendingSettings()).map(({ key }) => key);
}

/** The phone's next sync compares its rows with the server's. */
async function mirror(values: Values): Promise<void> {
  const account = accountGeneration();
  const { dbMirrorSettings } = await import('@/db');
  if (accountGeneration() === account) await dbMirrorSettings(withoutSecretValues(values));
}
