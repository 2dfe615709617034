import { getWay, resolveAssetUrl } from '@/app/runtime';
import { accountChanged } from '@/app/session';
import { clearSettings, getSetting, setSetting } from '@/app/settings';
import { loadAuthState } from '@/data/account';
import { sendWaitingSettings } from '@/data/account/send-settings';
import { eraseData, eraseSettings } from '@/data/api/erase';
import { forgetQueuedSettings } from '@/data/offline';
import { fullSync } from '@/data/sync';
import { deleteFile, listFolder } from '@/platform/files';

/** Deletes the photos on a phone alone, except the person's own picture. */
async function forgetPhotos(): Promise<void> {
  const avatar = resolveAssetUrl(String(getSetting('localUserAvatar', '')));
  for (const { name } of await listFolder('uploads'))
    if (!avatar.endsWith(`/${name}`)) await deleteFile(`uploads/${name}`);
}

/** Deletes everything that was logged, for good. Settings stay. */
export async function clearAllData(): Promise<void> {
  const way = getWay();
  await eraseData();
  // This fails if there never were any photos.
  if (way === 'phone alone') await forgetPhotos().catch(() => {});
  accountChanged();
  if (way === 'phone with server') void fullSync();
  await loadAuthState();
}

/**
 * Resets all settings to their defaults, including keys and passwords. The page has to be loaded
 * again afterwards. The server comes first, because otherwise the next sync would bring its
 * settings back.
 */
export async function clearAllSettings(): Promise<void> {
  const way = getWay();
  if (way !== 'phone alone') {
    await sendWaitingSettings();
    await eraseSettings();
  }
  // Settings that wait to be sent must not come back.
  accountChanged();
  if (way === 'web') await forgetQueuedSettings();
  else await (await import('@/db')).dbForgetSettings();
  await clearSettings();
  setSetting('setupComplete', true);
  // Marks the settings as up to date, so that `updateOldSettings` doesn't take a default for the
  // choice of an earlier version.
  setSetting('unitMetadataMigrationV1', true);
}
