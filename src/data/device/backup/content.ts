import type { Exported } from '@/db';
import type { Archive } from '@/domain/archive';
import { translate } from '@/i18n';
import { BACKUP_LISTS, type ListName, type Manifest } from './format';

/**
 * The content of a backup: records in the form in which an earlier version or another phone stored
 * them.
 */
export type BackupContent = Record<ListName, Exported[]> & { settings: Record<string, unknown> };

const isRecord = (value: unknown): value is Exported =>
  typeof value === 'object' && value !== null && !Array.isArray(value);

async function readMember(archive: Archive, name: string): Promise<unknown> {
  try {
    return JSON.parse(await archive.text(`${name}.json`));
  } catch (cause) {
    throw new Error(translate('server.backup_damaged'), { cause });
  }
}

export async function readManifest(archive: Archive): Promise<Manifest> {
  const isThere = archive.members.has('manifest.json');
  const manifest = (isThere ? await readMember(archive, 'manifest') : {}) as Partial<Manifest>;
  const { version = 1 } = manifest;
  if (version !== 1) throw new Error(translate('errors.backup_version', { version }));
  return { ...manifest, version } as Manifest;
}

/**
 * Reads the lists of a backup. A missing list counts as empty. A damaged one makes it reject before
 * anything is written.
 */
export async function readContent(archive: Archive): Promise<BackupContent> {
  const names = [...BACKUP_LISTS, 'settings'].filter((name) => archive.members.has(`${name}.json`));
  if (!names.length) throw new Error(translate('errors.not_a_backup'));
  const found: Record<string, unknown> = {};
  for (const name of names) found[name] = await readMember(archive, name);
  const lists = BACKUP_LISTS.map((name) => {
    const rows = found[name];
    return [name, Array.isArray(rows) ? rows.filter(isRecord) : []];
  });
  const settings = isRecord(found.settings) ? found.settings : {};
  return { ...Object.fromEntries(lists), settings } as BackupContent;
}
