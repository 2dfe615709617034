import { fileOf } from '@/platform/data-url';
import { nameForPicture } from '@/platform/new-picture';
import { makeRoom } from './copies';
import type { OfflineDb } from './database';
import type { OutboxEntry, RequestEntry } from './entries';
import { storePhoto } from './photo-store';

/*
 * Earlier versions left photos as text in the changes that wait. They are taken out whenever a page opens,
 * because another tab may still have such a version.
 */

/** A photo whose record was sent without it. */
type LatePhoto = RequestEntry & { body: { picture: string; name: string } };
const isLate = (entry: OutboxEntry): entry is LatePhoto =>
  entry.type === 'request' && entry.path === '/api/upload';

const headOf = (picture: string) => atob(picture.slice(picture.indexOf(',') + 1).slice(0, 24));

/** Returns the photos in some changes, each with its name. */
function photosIn(entries: OutboxEntry[]): Map<string, string> {
  const names = new Map(entries.filter(isLate).map(({ body }) => [body.picture, body.name]));
  for (const picture of JSON.stringify(entries).match(/data:image\/[^",]+;base64,[^"]+/g) ?? []) {
    const name = names.get(picture) ?? nameForPicture(headOf(picture));
    if (name) names.set(picture, name);
  }
  return names;
}

/** Rejects if there is no room. Then the server takes the photos out of their records. */
export async function takeOutPhotos(db: OfflineDb, person: string): Promise<void> {
  const readAll = db.read(['outbox'], (transaction) => transaction.objectStore('outbox').getAll());
  const photos = photosIn(((await readAll) ?? []) as OutboxEntry[]);
  if (!photos.size) return;
  await makeRoom(db);
  for (const [picture, name] of photos)
    await storePhoto({ person, name, bytes: await fileOf(picture).arrayBuffer() });
  await db.write(['outbox'], async (transaction) => {
    const outbox = transaction.objectStore('outbox');
    for (const entry of (await outbox.getAll()) as OutboxEntry[]) {
      let text = JSON.stringify(entry);
      for (const [picture, name] of photos) text = text.replaceAll(picture, `/uploads/${name}`);
      if (isLate(entry)) await outbox.delete(entry.seq);
      // It keeps its number: if another tab sends it at this moment, the server gets the same photo.
      else await outbox.put(JSON.parse(text));
    }
  });
}
