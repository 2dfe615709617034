import { fileOf } from '@/platform/data-url';
import type { OfflineDb } from './database';
import type { Parcel } from './parcels';
import { callOnline, isRefusal } from './server';

/*
 * Photos taken without a connection wait here in the records that show them. They go up as files: a
 * phone could not hold a list with so many pictures in it.
 */

const PICTURES = /data:image\/[^"]+/g;

/** The addresses that pictures got since this page was opened: what it shows may still hold them. */
const addresses = new Map<string, string>();

export function withAddresses<Data>(data: Data): Data {
  if (!addresses.size || !data) return data;
  let text = JSON.stringify(data);
  for (const [picture, url] of addresses) text = text.replaceAll(picture, url);
  return JSON.parse(text);
}

/**
 * Sends one of the pictures in what is ready, unless it was tried before; false when there is none
 * left. One that the server doesn't want as a file stays where it is.
 */
export async function sendPicture(
  db: OfflineDb,
  ready: Parcel[],
  tried: Set<string>,
): Promise<boolean> {
  const waiting = JSON.stringify(ready.map(({ content }) => content)).match(PICTURES) ?? [];
  const picture = waiting.find((one) => !tried.has(one));
  if (!picture) return false;
  tried.add(picture);
  try {
    db.checkPerson();
    const body = new FormData();
    body.append('file', fileOf(picture));
    addresses.set(
      picture,
      (await callOnline<{ url: string }>('POST', '/api/upload', { body })).url,
    );
  } catch (error) {
    if (!isRefusal(error)) throw error;
  }
  await db.write(['outbox'], async (turn) => {
    const store = turn.objectStore('outbox');
    for (const entry of await store.getAll()) await store.put(withAddresses(entry));
  });
  return true;
}
