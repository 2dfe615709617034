import { apiUrl } from '@/app/runtime';
import { request, sessionHeaders } from '@/app/server/request';
import { upload } from '@/app/server/upload';
import type { BackupSchedule } from '@/domain/backup-schedule';

/* Copies that a server keeps of all it holds, for whoever runs it. */

export interface KeptBackup {
  filename: string;
  createdAt: string;
  /** Bytes. */
  size: number;
}

const PATH = '/api/full-backup';
const pathOf = (name: string, deed = '') => `${PATH}/${encodeURIComponent(name)}${deed}`;

/** Years of photos take a small machine a while. */
const timeout = 6 * 3_600_000;

export const listBackups = () => request<KeptBackup[]>('GET', PATH);
export const createBackup = () => request('POST', PATH, { timeout });
export const deleteBackup = (name: string) => request('DELETE', pathOf(name));
export const restoreBackup = (name: string) =>
  request('POST', pathOf(name, '/restore'), { timeout });

export const readBackupPlan = () => request<BackupSchedule>('GET', `${PATH}/schedule`);
export const changeBackupPlan = (change: object) =>
  request<BackupSchedule>('PUT', `${PATH}/schedule`, { body: change });

export function restoreFile(backup: File, onprogress: (part: number) => void): Promise<void> {
  const form = new FormData();
  form.append('backup', backup);
  return upload(`${PATH}/upload-restore`, form, onprogress);
}

/** A browser fetches it like any other file. */
export const backupUrl = (name: string) => apiUrl(pathOf(name, '/download'));

/** On a phone it goes to the downloads, past the page: only the page has the session. */
export async function saveBackup(name: string, onprogress: (part: number) => void): Promise<void> {
  const { makeFolder } = await import('@/platform/files');
  const { downloadWhole } = await import('@/platform/transfer');
  await makeFolder('Download', 'shared').catch(() => {});
  const headers = sessionHeaders('GET');
  const manner = { place: 'shared', headers, onprogress } as const;
  await downloadWhole(backupUrl(name), `Download/${name}`, manner);
}
