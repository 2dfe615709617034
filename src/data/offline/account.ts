import { get } from 'svelte/store';
import { currentUser } from '@/app/session';
import type { CurrentUser } from '@/domain/records';
import { COPY_STORES, currentPerson, openOfflineDb, type OfflineDb } from './database';
import { madeAt } from './entries';
import { storeAndSend, type Call } from './exchange';
import { whileNothingIsSent } from './flush';
import { readOutbox, settle } from './outbox';
import { uploadNow } from './photo';
import { dropPhoto, photosOf } from './photo-store';
import { keepPhoto } from './photos';
import type { Routes } from './routes';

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

/** Returns the photo's address. Only imports wait for the server, and browsers that can't store it. */
async function upload({ body, isWhole, send }: Call): Promise<{ url: string }> {
  const file = (body as unknown as FormData).get('file') as File;
  const url = isWhole ? undefined : await keepPhoto(file);
  if (url) return { url };
  return uploadNow(file, (photo) => {
    const form = new FormData();
    form.append('file', photo);
    return send(form);
  });
}

/** Drops the photos that wait, except the person's own picture. */
async function dropLoggedPhotos(db: OfflineDb): Promise<void> {
  const kept = JSON.stringify([get(currentUser), await readOutbox(db)]);
  const person = currentPerson();
  for (const name of await photosOf(person))
    if (!kept.includes(name)) await dropPhoto(person, name);
}

/**
 * Deletes the data on the server, then the copies, waiting changes and photos here, so that nothing
 * comes back.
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
    await dropLoggedPhotos(db).catch(() => {});
    return answer;
  });

/** Requests about the whole account: its profile, photos, and the deletion of all data. */
export const accountRoutes: Routes = {
  'PUT /api/auth/profile': changeProfile,
  'POST /api/upload': upload,
  'DELETE /api/data': eraseAll,
};
