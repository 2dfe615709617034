import { showError } from '@/app/notices';
import { keptImageCopies, setImageMap } from '@/app/runtime';
import { explain } from '@/app/server/explain';
import { request, ServerError } from '@/app/server/request';
import { HOUR, SECOND } from '@/domain/lengths-of-time';
import { HEAD_LENGTH, pictureKind } from '@/domain/picture-kind';
import { uploadName } from '@/domain/upload-name';
import { translate } from '@/i18n';
import { now } from '@/platform/clock';
import { fileOf } from '@/platform/data-url';
import { newUuid } from '@/platform/random';
import { serverNowIso } from '@/platform/server-clock';
import type { OfflineDb } from './database';
import { madeAt, type NewEntry, type OutboxEntry, type RequestEntry } from './entries';
import { isDraft, readOutbox, settle } from './outbox';
import { callOnline } from './server';

/*
 * Photos that fail while the server is there. Their records are sent first, with the address that each
 * photo will have. The photo stays in the outbox. It is a draft of the page that looks after it, so
 * nothing waits for it.
 */

interface Late {
  picture: string;
  name: string;
  isTold?: boolean;
}
export type LatePhoto<Entry = RequestEntry> = Entry & { body: Late };

export const isLate = (entry: OutboxEntry): entry is LatePhoto =>
  entry.type === 'request' && entry.path === '/api/upload';

export const addressOfLate = ({ body }: { body: Late }) => `/uploads/${body.name}`;

/** Makes the entry for a photo, with a name that it has from now on. */
export function lateEntry(picture: string) {
  const head = atob(picture.slice(picture.indexOf(',') + 1).slice(0, 4 * HEAD_LENGTH));
  const at = now().getTime();
  const random = newUuid().replaceAll('-', '').slice(-16);
  const name = uploadName(pictureKind(head) ?? 'jpg', at, random);
  return {
    type: 'request',
    kind: 'a photo',
    key: name,
    method: 'POST',
    path: '/api/upload',
    body: { picture, name } as Late & Record<string, unknown>,
    ...madeAt(serverNowIso()),
  } satisfies NewEntry;
}

/** With a name, the photo gets the address `/uploads/<name>`. */
export function formOf(picture: string, name?: string): FormData {
  const form = new FormData();
  form.append('file', fileOf(picture));
  if (name) form.append('name', name);
  return form;
}

/** Whether the server refuses a change for good. One that fails, as with a full disk, may take it later. */
export const isRefusal = (error: ServerError) => !error.offline && error.status! < 500;
/** Whether the server is there. Then a photo that got no answer has failed alone. */
export const isServerThere = () =>
  callOnline('GET', '/api/health').then(
    () => true,
    () => false,
  );

/** In milliseconds. Each try costs the person data, so the pauses grow. */
const PAUSE = { first: 3 * SECOND, longest: HOUR };
let pause = PAUSE.first;
let timer: ReturnType<typeof setTimeout> | undefined;

/** Sends a photo later, and shows it on this page until then. */
export function lookAfter(db: OfflineDb, photo: { body: Late }): void {
  const copies = keptImageCopies();
  const address = addressOfLate(photo);
  if (!copies[address])
    setImageMap({ ...copies, [address]: URL.createObjectURL(fileOf(photo.body.picture)) });
  sendSoon(db);
}

function sendSoon(db: OfflineDb): void {
  clearTimeout(timer);
  timer = setTimeout(() => void sendAll(db), pause);
}

async function sendAll(db: OfflineDb): Promise<void> {
  for (const photo of (await readOutbox(db)).filter(isLate).filter(isDraft)) {
    try {
      db.checkPerson();
      // A failure says nothing about the connection, so it isn't noted as one.
      await request('POST', '/api/upload', { body: formOf(photo.body.picture, photo.body.name) });
      pause = PAUSE.first;
    } catch (error) {
      // Somebody else has signed in. The photo waits for its person.
      if (!(error instanceof ServerError)) return;
      if (!isRefusal(error)) {
        if (await isServerThere()) await noteFailure(db, photo, error);
        return sendSoon(db);
      }
      showError(explain(error));
    }
    await settle(db, [photo], []);
  }
}

/** Tells the person once that a photo isn't on the server yet. */
async function noteFailure(db: OfflineDb, photo: LatePhoto, error: ServerError): Promise<void> {
  pause = Math.min(2 * pause, PAUSE.longest);
  if (photo.body.isTold) return;
  const reason = error.status ? explain(error) : error.message;
  showError(translate('sync.photos_late', { count: 1, reason }));
  await db.write(['outbox'], (transaction) =>
    transaction.objectStore('outbox').put({ ...photo, body: { ...photo.body, isTold: true } }),
  );
}
