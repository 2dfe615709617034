import { apiUrl, isNative } from '@/app/runtime';
import { request, sessionHeaders } from '@/app/server/request';
import { upload } from '@/app/server/upload';
import { flushOutbox, photosSent } from '@/data/offline';
import { picturesSent, syncNow } from '@/data/sync';
import type { BackupSchedule } from '@/domain/backup-schedule';
import { HOUR } from '@/domain/lengths-of-time';
import { makeFolder } from '@/platform/files';

/* Backups of the whole server, for its administrators. */

export interface StoredBackup {
  filename: string;
  createdAt: string;
  /** In bytes. */
  size: number;
}

const PATH = '/api/full-backup';
const pathOf = (name: string, action = '') => `${PATH}/${encodeURIComponent(name)}${action}`;

/** A small server may take hours to pack years of photos. */
const timeout = 6 * HOUR;

export const listBackups = () => request<StoredBackup[]>('GET', PATH);

/** Makes a backup of the server. What this device still holds is sent before, or it would be missing there. */
export async function createBackup(): Promise<unknown> {
  await (isNative ? syncNow().then(picturesSent) : flushOutbox().then(photosSent));
  return request('POST', PATH, { timeout, once: true });
}

export const deleteBackup = (name: string) => request('DELETE', pathOf(name), { once: true });
export const restoreBackup = (name: string) =>
  request('POST', pathOf(name, '/restore'), { timeout, once: true });

export const readBackupPlan = () => request<BackupSchedule>('GET', `${PATH}/schedule`);
export const changeBackupPlan = (change: object) =>
  request<BackupSchedule>('PUT', `${PATH}/schedule`, { body: change });

export function restoreFile(backup: File, onprogress: (part: number) => void): Promise<void> {
  const form = new FormData();
  form.append('backup', backup);
  return upload(`${PATH}/upload-restore`, form, onprogress);
}

/** A browser downloads the backup from this address like any other file. */
export const backupUrl = (name: string) => apiUrl(pathOf(name, '/download'));

/**
 * On a phone the app downloads the backup itself, because a download by the system would lack the
 * session.
 */
export async function saveBackup(name: string, onprogress: (part: number) => void): Promise<void> {
  const { downloadWhole } = await import('@/platform/transfer');
  await makeFolder('Download', 'shared').catch(() => {});
  const headers = sessionHeaders('GET');
  const manner = { place: 'shared', headers, onprogress } as const;
  await downloadWhole(backupUrl(name), `Download/${name}`, manner);
}
