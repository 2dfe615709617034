import { isNative } from '@/app/runtime';
import { accountGeneration, sameSession, whenLocalCopyIsCurrent } from '@/app/session';
import {
  _applySetting,
  _resetSetting,
  DEVICE_PREFS,
  getSetting,
  isRecentlyChanged,
  SECRETS,
  setSetting,
  updateOldSettings,
} from '@/app/settings';
import { getAutoCheck, noteOffNoticeSeen, setAutoCheck } from '@/app/updates/stored-state';
import { readSettings } from '@/data/api/account';
import { queuedSettings } from '@/data/offline';
import { checkOnline, heardQuery } from '@/data/sync';
import {
  canSyncSettings,
  watchSending,
  withoutSecretValues,
  type SettingValues,
} from './send-settings';

let loading: { isOurs: () => boolean; done: Promise<void> } | undefined;

/** Loads the person's settings from the server, except those that were changed here and not sent yet. */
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

/** Loads the person's settings from the server. If that fails, the settings stay as they are. */
export const loadServerSettings = () => pullSettings().catch(() => {});

/** Whether settings have ever arrived here from the server. */
export const hasSettings = () => getSetting('unitMetadataMigrationV1') === true;

async function load(isOurs: () => boolean): Promise<void> {
  // The phone's copy says which settings were not sent yet.
  if (isNative && !((await whenLocalCopyIsCurrent()) && (await checkOnline()))) return;
  const waiting = isNative ? pendingRows : queuedSettings;
  const goesUp = watchSending();
  // The outbox is read before and after. A setting that it sends meanwhile may be missing in the
  // answer, and no longer waits afterwards.
  const [before, values] = await Promise.all([
    waiting(),
    readSettings<SettingValues>(isNative ? await heardQuery() : ''),
  ]);
  const unsent = new Set([...before, ...(await waiting())]);
  if (!isOurs()) return;

  const isOlder = (key: string) => unsent.has(key) || goesUp(key) || isRecentlyChanged(key);
  const taken = Object.entries(values).filter(([key]) => !DEVICE_PREFS.has(key) && !isOlder(key));
  for (const [key, value] of taken)
    if (value === null) _resetSetting(key);
    else _applySetting(key, value, !SECRETS.has(key));
  updateOldSettings();
  if (!isNative) return;
  // Without a stored value, a new phone would count as one that checked for updates before people
  // were asked about it.
  if (getSetting('setupComplete') !== true) {
    setAutoCheck(getAutoCheck());
    noteOffNoticeSeen();
  }
  // This comes last, because until then it tells `updateOldSettings` who had set the app up before
  // an update.
  setSetting('setupComplete', true);
  await mirror(Object.fromEntries(taken.filter(([, value]) => value !== null)));
}

async function pendingRows(): Promise<string[]> {
  const { dbGetPendingSettings } = await import('@/db');
  return (await dbGetPendingSettings()).map(({ key }) => key);
}

/**
 * Stores the server's values in the phone's database, too, because the next sync compares its rows
 * with the server's.
 */
async function mirror(values: SettingValues): Promise<void> {
  const account = accountGeneration();
  const { dbMirrorSettings } = await import('@/db');
  if (accountGeneration() === account) await dbMirrorSettings(withoutSecretValues(values));
}
