import { get } from 'svelte/store';
import { showError } from '@/app/notices';
import { apiUrl } from '@/app/runtime';
import { explain } from '@/app/server/explain';
import { request, ServerError } from '@/app/server/request';
import { currentUser } from '@/app/session';
import { HOUR, MINUTE, SECOND } from '@/domain/lengths-of-time';
import { oneByOne } from '@/domain/one-by-one';
import { UPLOADS_CACHE } from '@/domain/upload-name';
import { translate } from '@/i18n';
import { inOneTab } from '@/platform/one-tab';
import { noLongerThan } from '@/platform/pause';
import { currentPerson, openOfflineDb } from './database';
import { latePhotosIn, noteLatePhotos } from './outbox';
import { isTooLarge, uploadToFit } from './photo';
import { addressOf, asFile, dropPhoto, photosOf, readPhoto, type Photo } from './photo-store';
import { callOnline } from './server';
import { isOnline, offlineState } from './state';

/**
 * In milliseconds. Each photo that fails costs its person data, so the pauses grow. While the server is
 * away, it is only asked whether it is back.
 */
const PAUSE = { first: 3 * SECOND, longest: HOUR, away: 30 * SECOND };
let pause = PAUSE.first;
let timer: ReturnType<typeof setTimeout> | undefined;

/** How often photos have failed on this page, and `TOO_LARGE` for those that aren't tried on it again. */
const failures = new Map<string, number>();
const TOO_LARGE = Infinity;
const failuresOf = (name: string) => failures.get(name) ?? 0;

const inTurn = oneByOne();

/** Sends the photos that wait, until one fails. The others are tried again later. Never rejects. */
export const sendPhotos = (): Promise<void> =>
  inTurn(() => inOneTab('zelvora-photos', sendAll)).catch((error: Error) =>
    console.warn('[offline] photos come later:', error.message),
  );

/**
 * Sends photos that another tab has left, because it may be closed by now. Those that have failed on this
 * page are tried again at their own time.
 */
export async function sendNewPhotos(): Promise<void> {
  const waiting = await photosOf(currentPerson());
  if (!waiting.every((name) => failures.has(name))) await sendPhotos();
}

/** Sends the photos that wait. Takes no longer than somebody would wait for them. */
export const photosSent = (): Promise<unknown> => noLongerThan(10 * SECOND, sendPhotos());

async function sendAll(): Promise<void> {
  clearTimeout(timer);
  const person = currentPerson();
  /** Returns the next photo. Those that have failed come last. */
  async function next(): Promise<Photo | undefined> {
    const waiting = (await photosOf(person)).filter((name) => failuresOf(name) !== TOO_LARGE);
    const [name] = waiting.toSorted((one, other) => failuresOf(one) - failuresOf(other));
    return name === undefined ? undefined : readPhoto(person, name);
  }
  let photo = await next();
  const isThere = !!photo && isOnline() && (get(offlineState).online || (await isServerThere()));
  let failure: ServerError | undefined;
  while (photo && isThere && !failure && get(currentUser)) {
    failure = await send(photo);
    photo = await next();
  }
  if (person === currentPerson()) await report(await photosOf(person), failure);
}

/** Whether the server is there. Then a photo that got no answer has failed alone. */
const isServerThere = () =>
  callOnline('GET', '/api/health').then(
    () => true,
    () => false,
  );

/** Sends a photo. Returns the failure if it may succeed later. */
async function send(photo: Photo): Promise<ServerError | undefined> {
  const { person, name } = photo;
  try {
    await uploadToFit(asFile(photo), (file) => upload(photo, file));
    pause = PAUSE.first;
  } catch (error) {
    if (!(error instanceof ServerError)) throw error;
    if (isTooLarge(error)) return void failures.set(name, TOO_LARGE);
    if (error.code !== 'server.no_picture') {
      failures.set(name, failuresOf(name) + 1);
      return error;
    }
    showError(explain(error));
  }
  await dropPhoto(person, name);
  return undefined;
}

async function upload({ person, name }: Photo, file: File): Promise<void> {
  const body = new FormData();
  body.append('file', file);
  body.append('name', name);
  // Otherwise it would be sent with the session of somebody else.
  if (person !== currentPerson()) throw new Error(translate('errors.account_changed'));
  const answer = await request<{ url?: string }>('POST', '/api/upload', { body, timeout: MINUTE });
  if (answer?.url !== addressOf(name)) throw new ServerError(translate('errors.incomplete_answer'));
  void keepForWorker(name, file).catch(() => {});
}

/**
 * Leaves a copy for times without a connection. The worker has none, because this page has never asked the
 * server for the photo.
 */
async function keepForWorker(name: string, file: File): Promise<void> {
  const cache = await caches.open(UPLOADS_CACHE);
  await cache.put(apiUrl(addressOf(name)), new Response(file));
}

/** Tells the person once which photos the server lacks, and plans the next try. */
async function report(left: string[], failure: ServerError | undefined): Promise<void> {
  const db = await openOfflineDb();
  const before = (await db.read(['meta'], latePhotosIn)) ?? {};
  if (!left.length && !Object.keys(before).length) return;
  const isLarge = (name: string) => failuresOf(name) === TOO_LARGE;
  const hasFailedAlone = !!failure && (await isServerThere());
  // A moment after the first failure there may be no other.
  const isStuck = hasFailedAlone && pause > PAUSE.first;
  const news = left.filter((name) => !before[name] && (isStuck || isLarge(name)));
  const large = news.filter(isLarge).length;
  const late = news.length - large;
  if (large) showError(translate('sync.photos_too_large', { count: large }));
  if (late && failure) {
    const reason = failure.status ? explain(failure) : failure.message;
    showError(translate('sync.photos_late', { count: late, reason }));
  }

  if (!left.every(isLarge)) timer = setTimeout(sendPhotos, hasFailedAlone ? pause : PAUSE.away);
  if (hasFailedAlone) pause = Math.min(2 * pause, PAUSE.longest);
  const told = left.map((name) => [name, !!before[name] || news.includes(name)]);
  await noteLatePhotos(db, Object.fromEntries(told));
}
