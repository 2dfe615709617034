import { type ReadableFile, readArchive } from '@/domain/archive';
import { momentOf } from '@/domain/restore';
import { translate } from '@/i18n';
import { BroughtPictures } from './brought-pictures';
import { readContent, readManifest } from './content';
import type { BackupCounts, Manifest, OnBackupProgress } from './format';
import { restoreHere } from './restore';

/**
 * Adds the content of a backup to the data on this phone, and deletes nothing. Restoring the same
 * backup twice changes nothing more.
 */
export async function importLocalBackup(
  file: Blob | ReadableFile,
  { onProgress = () => {} }: { onProgress?: OnBackupProgress } = {},
): Promise<{ counts: BackupCounts; manifest: Manifest }> {
  onProgress(0, translate('device_backup.reading'));
  const archive = await readArchive(file).catch((cause) => {
    throw new Error(translate('server.backup_incomplete'), { cause });
  });
  const manifest = await readManifest(archive);
  const content = await readContent(archive);
  const pictures = new BroughtPictures(archive, momentOf(manifest.exportedAt));
  const counts = await restoreHere(content, manifest, pictures, onProgress);
  onProgress(100, translate('device_backup.done'));
  return { counts, manifest };
}
