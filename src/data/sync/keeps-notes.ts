import { getServerUrl } from '@/app/runtime';
import { request } from '@/app/server/request';

const versions = new Map<string, number>();

/** Whether the server merges the notes of a day itself, as all do since sync version 2. */
export async function serverKeepsNotes(): Promise<boolean> {
  const url = getServerUrl() ?? '';
  try {
    if (!versions.has(url)) {
      const options = { session: false, timeout: 4000 };
      const status = await request<{ sync_version?: number }>('GET', '/api/auth/status', options);
      versions.set(url, status.sync_version ?? 1);
    }
  } catch {}
  return (versions.get(url) ?? 1) >= 2;
}
