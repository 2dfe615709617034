import { request } from '@/app/server/request';
import { fullSync, pushBeforeSignOut, stopSync } from '@/data/sync';
import { dbClearUserData, dbGetPendingSettings } from '@/db';
import { translate } from '@/i18n';

const LONG = 30_000;

/**
 * Clears all data on a phone with a server: first on the server, then here. Everything that waits
 * is sent before, because settings stay, and because the server has to know which records must
 * never come back.
 */
export async function clearData<Answer>(): Promise<Answer> {
  await pushBeforeSignOut(LONG, { pictures: false });
  if ((await dbGetPendingSettings()).length) throw new Error(translate('errors.needs_connection'));
  const answer = await request<Answer>('DELETE', '/api/data', { timeout: LONG });
  await stopSync();
  await dbClearUserData();
  void fullSync();
  return answer;
}
