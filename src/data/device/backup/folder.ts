import { openFile, removeHalfFiles, writeFile } from '@/platform/large-files';
import { now } from '@/platform/clock';
import { deleteFile, fileUri, listFolder, makeFolder } from '@/platform/files';
import type { OnProgress } from './format';

const FOLDER = 'zelvora-backups';
const AUTO = 'zelvora-backup-auto-';
const PLACE = 'documents';

export interface LocalBackupEntry {
  filename: string;
  size: number;
  createdAt: string;
}

const pathOf = (name: string) => `${FOLDER}/${name}`;
const openFolder = () => makeFolder(FOLDER, PLACE).catch(() => {});

/** The backups in the phone's documents, the newest first. */
export async function listLocalBackups(): Promise<LocalBackupEntry[]> {
  await openFolder();
  const files = await listFolder(FOLDER, PLACE);
  return files
    .filter(({ name }) => name.endsWith('.zip'))
    .map(({ name, size, mtime }) => ({
      filename: name,
      size: size || 0,
      createdAt: (mtime ? new Date(mtime) : now()).toISOString(),
    }))
    .sort((a, b) => (a.createdAt < b.createdAt ? 1 : -1));
}

/** Makes a backup and answers its name. Until it is whole the list doesn't know it. */
export async function makeLocalBackup(
  options: { auto?: boolean; onProgress?: OnProgress } = {},
): Promise<string> {
  const { exportLocalBackup } = await import('./write');
  await openFolder();
  await removeHalfFiles(FOLDER, PLACE).catch(() => {});
  const stamp = now().toISOString().replace(/[:.]/g, '-').slice(0, 19);
  const name = `${options.auto ? AUTO : 'zelvora-backup-'}${stamp}.zip`;
  await exportLocalBackup(writeFile(pathOf(name), PLACE), options);
  return name;
}

export async function restoreLocalBackup(name: string, onProgress: OnProgress) {
  const { importLocalBackup } = await import('./read');
  return importLocalBackup(await openFile(pathOf(name), PLACE), { onProgress });
}

export const deleteLocalBackup = (name: string) => deleteFile(pathOf(name), PLACE);
export const localBackupUri = (name: string) => fileUri(pathOf(name), PLACE);

/** Of the backups that made themselves only the newest stay. Nothing else depends on it. */
export async function pruneLocalBackups(kept: number): Promise<void> {
  try {
    const names = (await listFolder(FOLDER, PLACE)).map(({ name }) => name);
    const own = names.filter((name) => name.startsWith(AUTO) && name.endsWith('.zip'));
    for (const name of own.sort().reverse().slice(kept))
      await deleteLocalBackup(name).catch((error: Error) =>
        console.warn(`[local-backup] prune failed for ${name}: ${error.message}`),
      );
  } catch (error) {
    console.warn(`[local-backup] prune list failed: ${(error as Error).message}`);
  }
}
