import { explain } from '@/app/server/explain';
import { ServerError } from '@/app/server/request';
import { showError } from '@/app/notices';
import { noLongerThan } from '@/platform/pause';
import type { OfflineDb } from './database';
import type { OutboxEntry } from './entries';
import {
  addressOfLate,
  formOf,
  isLate,
  isRefusal,
  isServerThere,
  lateEntry,
  lookAfter,
} from './late-photos';
import { readOutbox, thisPage } from './outbox';
import { callOnline, needsConnection } from './server';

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

const upload = (picture: string): Upload =>
  callOnline('POST', '/api/upload', { body: formOf(picture) });

/** In milliseconds. So long a record waits for its photo, if the server is there. */
const PATIENCE = 10_000;
/** Photos that have failed once. A moment later they may succeed. */
const failed = new Set<string>();

/**
 * Uploads a picture and returns its address. If the server refuses the picture, the person is told
 * and the record has none. Returns undefined if only the picture fails while the server is there, as
 * at a proxy whose disk is full.
 */
async function addressOf(picture: string): Promise<string | undefined> {
  let failure: unknown;
  try {
    const sending = underWay.get(picture)?.catch(() => upload(picture)) ?? upload(picture);
    const there = await noLongerThan(PATIENCE, sending);
    if (there) return there.url;
  } catch (error) {
    if (error instanceof ServerError && isRefusal(error)) {
      showError(explain(error));
      return '';
    }
    failure = error;
  }
  const isFirst = failure && !failed.has(picture);
  failed.add(picture);
  if (isFirst || !(await isServerThere())) throw failure ?? needsConnection();
  return undefined;
}

/**
 * Uploads a picture and puts its address into all entries that contain it. If only the picture
 * fails, it comes after them. Returns whether the entries could be written.
 */
export async function uploadWaitingPicture(db: OfflineDb, picture: string): Promise<boolean> {
  db.checkPerson();
  // A page that was closed may have left this photo behind.
  const left = (await readOutbox(db)).filter(isLate).find(({ body }) => body.picture === picture);
  const address = left ? undefined : await addressOf(picture);
  const late = address === undefined ? (left ?? lateEntry(picture)) : undefined;
  addresses.set(picture, late ? addressOfLate(late) : address!);
  const isDone = await db.write(['outbox'], async (transaction) => {
    const store = transaction.objectStore('outbox');
    for (const entry of (await store.getAll()) as OutboxEntry[])
      if (pictureIn(entry) && !isLate(entry)) await store.put(withAddresses(entry));
    if (late) await store.put({ ...late, page: thisPage() });
    return true;
  });
  if (isDone && late) lookAfter(db, late);
  return !!isDone;
}
