/*
 * Keeps backups as zip files in one folder of the phone's documents. Making and restoring load
 * their code when it is needed and hand it a stream or an open file from here, so that code knows
 * nothing of names or folders. Automatic and manual backups lie side by side and differ only in
 * how their names begin, which is what pruning goes by.
 */
import { openFile, removeHalfFiles, writeFile } from '@/platform/large-files';
import { now } from '@/platform/clock';
import { deleteFile, fileUri, listFolder, makeFolder } from '@/platform/files';
import type { OnBackupProgress } from './format';

const FOLDER = 'zelvora-backups';
/**
 * A manual name continues with the year where this has `auto-`, so a manual backup never matches
 * this prefix, although both begin with `zelvora-backup-`.
 */
const AUTO = 'zelvora-backup-auto-';
const PLACE = 'documents';

export interface LocalBackupEntry {
  filename: string;
  size: number;
  createdAt: string;
}

const pathOf = (name: string) => `${FOLDER}/${name}`;
/**
 * A failure is dropped here, and the callers go on to list or write in any case.
 */
const openFolder = () => makeFolder(FOLDER, PLACE).catch(() => {});

/** Returns the backups in the phone's documents folder, the newest first. */
export async function listLocalBackups(): Promise<LocalBackupEntry[]> {
  await openFolder();
  const files = await listFolder(FOLDER, PLACE);
  // A file without a modification time counts as made now, which puts it at the top. The dates are
  // ISO strings in UTC, so comparing them as text compares the times.
  return files
    .filter(({ name }) => name.endsWith('.zip'))
    .map(({ name, size, mtime }) => ({
      filename: name,
      size: size || 0,
      createdAt: (mtime ? new Date(mtime) : now()).toISOString(),
    }))
    .sort((a, b) => (a.createdAt < b.createdAt ? 1 : -1));
}

/** Makes a backup and returns its name. The backup isn't listed before it is complete. */
export async function makeLocalBackup(
  options: { auto?: boolean; onProgress?: OnBackupProgress } = {},
): Promise<string> {
  const { exportLocalBackup } = await import('./write');
  await openFolder();
  // This has to run before the new file is begun, or it could take that one for a leftover.
  await removeHalfFiles(FOLDER, PLACE).catch(() => {});
  // 2024-05-01T03:00:07.123Z becomes 2024-05-01T03-00-07, in UTC. Text order is thus order of
  // time, which pruning relies on. Two backups of the same kind within one second would get the
  // same name.
  const stamp = now().toISOString().replace(/[:.]/g, '-').slice(0, 19);
  const name = `${options.auto ? AUTO : 'zelvora-backup-'}${stamp}.zip`;
  await exportLocalBackup(writeFile(pathOf(name), PLACE), options);
  return name;
}

export async function restoreLocalBackup(name: string, onProgress: OnBackupProgress) {
  const { importLocalBackup } = await import('./read');
  return importLocalBackup(await openFile(pathOf(name), PLACE), { onProgress });
}

export const deleteLocalBackup = (name: string) => deleteFile(pathOf(name), PLACE);
export const localBackupUri = (name: string) => fileUri(pathOf(name), PLACE);

/** Deletes all but the newest of the automatic backups. Never rejects. */
export async function pruneLocalBackups(count: number): Promise<void> {
  try {
    const names = (await listFolder(FOLDER, PLACE)).map(({ name }) => name);
    const own = names.filter((name) => name.startsWith(AUTO) && name.endsWith('.zip'));
    // Sorted and reversed, the newest name comes first. With five backups and a count of 3, the
    // two oldest are deleted. One that can't be deleted is logged, and the loop goes on.
    for (const name of own.sort().reverse().slice(count))
      await deleteLocalBackup(name).catch((error: Error) =>
        console.warn(`[local-backup] prune failed for ${name}: ${error.message}`),
      );
  } catch (error) {
    console.warn(`[local-backup] prune list failed: ${(error as Error).message}`);
  }
}
