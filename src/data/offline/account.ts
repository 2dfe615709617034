import { get } from 'svelte/store';
import type { ServerError } from '@/app/server/request';
import { currentUser } from '@/app/session';
import type { CurrentUser } from '@/domain/records';
import { noLongerThan } from '@/platform/pause';
import { COPY_STORES, openOfflineDb } from './database';
import { madeAt } from './entries';
import { storeAndSend, type Call } from './exchange';
import { whileNothingIsSent } from './flush';
import { isRefusal } from './late-photos';
import { readOutbox, settle } from './outbox';
import { shrinkPhotoForOutbox } from './photo';
import { stillGoesUp } from './pictures';
import type { Routes } from './routes';
import { callOnline } from './server';
import { offlineState } from './state';

const changeProfile = ({ path, body, send, made }: Call) =>
  storeAndSend<{ user: CurrentUser }>({
    kind: 'requests',
    entry: {
      type: 'request',
      kind: 'your profile',
      key: 'profile',
      method: 'PUT',
      path,
      body,
      ...madeAt(made),
    },
    send,
    preview: async () => ({
      user: { ...get(currentUser)!, ...body },
      queued: true,
      offline: true,
    }),
  });

/** How many milliseconds saving a record waits for its photo. */
const PATIENCE = 5000;

/** Returns the photo's address, or the photo itself as text if the upload takes long or fails. */
async function upload({ path, body, isWhole, send }: Call): Promise<{ url: string }> {
  type Answer = { url: string };
  if (isWhole) return send<Answer>();
  const sending = get(offlineState).online ? callOnline<Answer>('POST', path, { body }) : undefined;
  const answer = sending?.catch((error: ServerError) => {
    if (isRefusal(error)) throw error;
    return undefined;
  });
  const there = answer && (await noLongerThan(PATIENCE, answer));
  if (there) return there;
  const url = await shrinkPhotoForOutbox((body as unknown as FormData).get('file') as File);
  if (sending) stillGoesUp(url, sending);
  return { url };
}

/**
 * Deletes the data on the server, then the copies and waiting changes here, so that nothing comes
 * back.
 */
const eraseAll = ({ send }: Call) =>
  whileNothingIsSent(async () => {
    const answer = await send();
    const db = await openOfflineDb();
    const waiting = (await readOutbox(db)).filter(
      ({ type }) => type === 'diary' || type === 'catalog',
    );
    const kinds = ['foods', 'meals', 'diary', 'activity', 'fasts'];
    await settle(db, waiting, kinds, async (transaction) => {
      for (const store of COPY_STORES) await transaction.objectStore(store).clear();
    });
    return answer;
  });

/** Requests about the whole account: its profile, photos, and the deletion of all data. */
export const accountRoutes: Routes = {
  'PUT /api/auth/profile': changeProfile,
  'POST /api/upload': upload,
  'DELETE /api/data': eraseAll,
};
