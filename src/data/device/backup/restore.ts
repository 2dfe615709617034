import { getWay } from '@/app/runtime';
import { isChosen, restorableSettings } from '@/app/settings';
import { bulkSet } from '@/data/account';
import { restoreLists } from '@/data/api/phone/restore';
import { dbDateSettings } from '@/db';
import { translate } from '@/i18n';
import type { BroughtPictures } from './brought-pictures';
import type { BackupContent } from './content';
import type { BackupCounts, Manifest, OnBackupProgress } from './format';

/**
 * Adds the content of a backup to the data on this phone. Returns how many records of each kind are
 * here now.
 */
export async function restoreHere(
  { settings: exported, ...lists }: BackupContent,
  manifest: Partial<Manifest>,
  pictures: BroughtPictures,
  onProgress: OnBackupProgress,
): Promise<BackupCounts> {
  const counts = await restoreLists(
    lists,
    manifest,
    {
      isIn: () => true,
      bring: (row) => pictures.bring(row),
      bringAll: (rows) => pictures.bringAll(rows),
    },
    (part) =>
      onProgress(
        20 + part * 70,
        translate(part ? 'device_backup.importing' : 'device_backup.extracting'),
      ),
  );
  const settings = restorableSettings(exported);
  const { localUserAvatar: avatar } = settings;
  if (avatar) settings.localUserAvatar = await pictures.address(String(avatar));
  const filledIn = Object.keys(settings).filter((key) => !isChosen(key));
  await bulkSet(settings);
  // The server to which this phone may return can have newer ones.
  if (getWay() === 'phone alone' && manifest.exportedAt)
    await dbDateSettings(filledIn, manifest.exportedAt);
  return { ...counts, settings: Object.keys(settings).length };
}
