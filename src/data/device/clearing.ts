import { getWay, resolveAssetUrl } from '@/app/runtime';
import { accountChanged } from '@/app/session';
import { clearSettings, getSetting, setSetting } from '@/app/settings';
import { loadAuthState } from '@/data/account';
import { sendWaitingSettings } from '@/data/account/send-settings';
import { eraseData, eraseSettings } from '@/data/api/erase';
import { forgetQueuedSettings } from '@/data/offline';
import { fullSync } from '@/data/sync';
import { deleteFile, listFolder } from '@/platform/files';

/** The photos that a phone alone has taken, but for the person's own. */
async function forgetPhotos(): Promise<void> {
  const avatar = resolveAssetUrl(String(getSetting('localUserAvatar', '')));
  for (const { name } of await listFolder('uploads'))
    if (!avatar.endsWith(`/${name}`)) await deleteFile(`uploads/${name}`);
}

/** Everything logged goes for good, and from every screen. Settings stay. */
export async function clearAllData(): Promise<void> {
  const way = getWay();
  await eraseData();
  // Nobody may have taken any.
  if (way === 'phone alone') await forgetPhotos().catch(() => {});
  accountChanged();
  if (way === 'phone with server') void fullSync();
  await loadAuthState();
}

/**
 * Every setting goes back to its default, keys and passwords too; the page has to be loaded anew. The
 * server comes first: what it still had would be back with the next sync.
 */
export async function clearAllSettings(): Promise<void> {
  const way = getWay();
  if (way !== 'phone alone') {
    await sendWaitingSettings();
    await eraseSettings();
  }
  // Nothing that waits to be sent may bring one back.
  accountChanged();
  if (way === 'web') await forgetQueuedSettings();
  else await (await import('@/db')).dbForgetSettings();
  await clearSettings();
  setSetting('setupComplete', true);
  // A default is no choice of an earlier version.
  setSetting('unitMetadataMigrationV1', true);
}
