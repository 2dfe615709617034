import { explain } from '@/app/server/explain';
import { ServerError } from '@/app/server/request';
import { showError } from '@/app/notices';
import { fileOf } from '@/platform/data-url';
import type { OfflineDb } from './database';
import { callOnline } from './server';

/*
 * A photo that can't be uploaded at once waits in the outbox, inside the record that shows it. It
 * is uploaded before the record is sent, because the server would send photos inside records to
 * every device.
 */

/** Returns the first picture that a record contains as text. */
export const pictureIn = (thing: unknown): string | undefined =>
  /data:image\/[^"]+/.exec(JSON.stringify(thing) ?? '')?.[0];

/**
 * The addresses of pictures that were uploaded since the page was opened, because screens may still
 * have the pictures as text.
 */
const addresses = new Map<string, string>();

export function withAddresses<Data>(data: Data): Data {
  if (!addresses.size || !data) return data;
  let text = JSON.stringify(data);
  for (const [picture, url] of addresses) text = text.replaceAll(picture, url);
  return JSON.parse(text);
}

type Upload = Promise<{ url: string }>;
/** Uploads that took so long that their record was saved with the photo as text. They still go on. */
const underWay = new Map<string, Upload>();

/** Remembers such an upload by the text of its picture. */
export function stillGoesUp(picture: string, upload: Upload): void {
  underWay.set(picture, upload);
  const forget = () => underWay.delete(picture);
  upload.then(forget, forget);
}

function upload(picture: string): Upload {
  const body = new FormData();
  body.append('file', fileOf(picture));
  return callOnline('POST', '/api/upload', { body });
}

/**
 * Uploads a picture and returns its address. If the server refuses the picture, the person is told
 * and the record has none.
 */
async function addressOf(picture: string): Promise<string> {
  try {
    const sending = underWay.get(picture)?.catch(() => upload(picture)) ?? upload(picture);
    return (await sending).url;
  } catch (error) {
    if (!(error instanceof ServerError) || error.offline || error.status! >= 500) throw error;
    showError(explain(error));
    return '';
  }
}

/**
 * Uploads a picture and puts its address into all entries that contain it. Returns whether the
 * entries could be written.
 */
export async function uploadWaitingPicture(db: OfflineDb, picture: string): Promise<boolean> {
  db.checkPerson();
  addresses.set(picture, await addressOf(picture));
  const isDone = await db.write(['outbox'], async (transaction) => {
    const store = transaction.objectStore('outbox');
    for (const entry of await store.getAll())
      if (pictureIn(entry)) await store.put(withAddresses(entry));
    return true;
  });
  return !!isDone;
}
