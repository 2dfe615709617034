import { strToU8 } from 'fflate';
import { ServerError } from '@/app/server/request';
import type { OfflineDb } from './database';
import type { OutboxEntry } from './entries';
import type { Parcel } from './parcels';
import { callOnline, isNetworkError } from './server';

const PICTURES = /(?<=")data:image\/[^"]+/g;

function fileOf(url: string): FormData {
  const [head = '', base64 = ''] = url.split(',');
  const type = /image\/\w+/.exec(head)![0];
  const form = new FormData();
  form.append('file', new Blob([strToU8(atob(base64), true)], { type }), type.replace('/', '.'));
  return form;
}

/**
 * Photos taken without a connection wait here in the records that show them. They go up as files: a
 * phone could not hold a list with so many pictures in it. Answers false when there is none left to
 * send; those in `unwanted` stay where they are.
 */
export async function sendPicture(
  db: OfflineDb,
  ready: Parcel[],
  unwanted: Set<string>,
): Promise<boolean> {
  const waiting = JSON.stringify(ready.map(({ content }) => content)).match(PICTURES) ?? [];
  const picture = waiting.find((one) => !unwanted.has(one));
  if (!picture) return false;
  try {
    db.checkPerson();
    const { url } = await callOnline<{ url: string }>('POST', '/api/upload', {
      body: fileOf(picture),
    });
    await db.write(['outbox'], async (turn) => {
      const store = turn.objectStore('outbox');
      for (const entry of await store.getAll()) {
        const text = JSON.stringify(entry);
        if (text.includes(picture))
          await store.put(JSON.parse(text.replaceAll(picture, url)) as OutboxEntry);
      }
    });
  } catch (error) {
    if (!(error instanceof ServerError) || isNetworkError(error)) throw error;
  }
  unwanted.add(picture);
  return true;
}
