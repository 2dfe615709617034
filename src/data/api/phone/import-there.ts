import { request } from '@/app/server/request';
import { uploadNow } from '@/data/offline';
import { sendPicture, syncNow } from '@/data/sync';
import { dbAsServerKnows, type Exported, type PulledTable } from '@/db';
import { translate } from '@/i18n';
import { accountCheck } from '../account-check';
import type { Importable } from '../contract';
import { httpApi } from '../http';
import { sendImport } from '../import';

const TABLES: Record<string, PulledTable> = {
  foodList: 'foods',
  meals: 'meals',
  recipes: 'meals',
  activity: 'activity_log',
  fasts: 'fasts',
};

/**
 * Imports records on a phone with a server. Everything that waits is sent before, because otherwise
 * the server would take a record and its exported copy for two.
 */
export async function importThere(content: Importable): Promise<unknown> {
  const check = accountCheck();
  const before = await syncNow();
  if (!before.ok && before.reason === 'offline')
    throw new Error(translate('errors.needs_connection'));
  const known: Importable = { ...content };
  for (const [list, table] of Object.entries(TABLES))
    if (content[list]) known[list] = await dbAsServerKnows(table, content[list] as Exported[]);
  check();
  const upload = (photo: File) => uploadNow(photo, httpApi().uploadImage);
  const answer = await sendImport(known, request, upload, sendPicture);
  const after = await syncNow();
  // The import has arrived on the server, and comes here with the next sync.
  if (!after.ok) {
    const reason = 'error' in after ? after.error : after.reason;
    console.warn('[bulk-import] post-import sync failed:', reason);
  }
  return answer;
}
