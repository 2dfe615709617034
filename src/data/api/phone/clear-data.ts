import { request } from '@/app/server/request';
import { fullSync, pushBeforeSignOut, stopSync } from '@/data/sync';
import { dbClearUserData, dbGetPendingSettings } from '@/db';
import { translate } from '@/i18n';

const LONG = 30_000;

/**
 * "Clear all data" on a phone with a server: gone there, and so here. What waits goes up before: the
 * settings stay, and the server remembers what must never come back.
 */
export async function clearData<Answer>(): Promise<Answer> {
  await pushBeforeSignOut(LONG);
  if ((await dbGetPendingSettings()).length) throw new Error(translate('errors.needs_connection'));
  const answer = await request<Answer>('DELETE', '/api/data', { timeout: LONG });
  await stopSync();
  await dbClearUserData();
  void fullSync();
  return answer;
}
