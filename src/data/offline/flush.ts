import { get } from 'svelte/store';
import { tellNews } from '@/app/news';
import { showError } from '@/app/notices';
import { explain } from '@/app/server/explain';
import { ServerError } from '@/app/server/request';
import { currentUser } from '@/app/session';
import { openOfflineDb, type OfflineDb } from './database';
import type { OutboxEntry, RequestEntry } from './entries';
import { isUnderWay, readOutbox, settle, tellSynced } from './outbox';
import { isVoid, parcelsOf, readyParcels, type Parcel } from './parcels';
import { pictureIn, sendPicture } from './pictures';
import { push } from './push';
import { Refusals } from './refusals';
import { callOnline } from './server';
import { changeState, isOnline, offlineState } from './state';

const PAUSE = { first: 3000, longest: 30_000 };
let pause = PAUSE.first;
let timer: ReturnType<typeof setTimeout> | undefined;
let running: Promise<boolean> | undefined;

/** Sends what waits after a while, unless somebody asks for it earlier. */
function scheduleFlush(delay = 0): void {
  clearTimeout(timer);
  timer = setTimeout(() => void flushOutbox(), delay);
}
/** For what has just been written: a network that is away says when it comes back. */
export const flushSoon = () => scheduleFlush(isOnline() ? 0 : pause);
/** For what had to wait for a request of its own. */
export const flushWaiting = () => void (get(offlineState).pending && flushSoon());
export function retryLater(): void {
  scheduleFlush(pause);
  pause = Math.min(pause * 2, PAUSE.longest);
}
export const resetPause = () => void (pause = PAUSE.first);

/** Tabs share the outbox, so only one of them sends. Where there are no locks, what arrives twice does no harm. */
const alone = <Result>(work: () => Promise<Result>): Promise<Result> =>
  globalThis.navigator?.locks ? navigator.locks.request('zelvora-offline-flush', work) : work();

/** What waits stays where it is until this is done, also in other tabs. */
export const whileNothingIsSent = (work: () => Promise<void>): Promise<void> => alone(work);

/** Sends what waits; answers whether nothing is left. Never rejects. */
export function flushOutbox(): Promise<boolean> {
  running ??= alone(flush).finally(() => (running = undefined));
  return running;
}

async function flush(): Promise<boolean> {
  const refusals = new Refusals();
  const isHeldUp = (parcel: Parcel) => refusals.includes(parcel) || parcel.entries.some(isUnderWay);
  let hasSent = false;
  try {
    const db = await openOfflineDb();
    for (; ; hasSent = true) {
      const waiting = await readOutbox(db);
      const ready = readyParcels(parcelsOf(waiting), isHeldUp);
      if (!ready.length) return finish(waiting, refusals, hasSent);
      if (!get(currentUser)) return false;
      if (!isOnline()) break;
      changeState({ syncing: true });
      // What does not leave the outbox would go up for ever.
      if (!(await send(db, ready, refusals))) break;
    }
  } catch (error) {
    if (!(error instanceof ServerError)) console.warn('[offline]', (error as Error).message);
    const isRefusal = error instanceof ServerError && !error.offline;
    changeState({ error: isRefusal ? explain(error) : null });
  } finally {
    changeState({ syncing: false });
  }
  retryLater();
  return false;
}

/** Sends the next part of what is ready. Records with photos come last, so that nothing waits for these. */
async function send(db: OfflineDb, ready: Parcel[], refusals: Refusals): Promise<boolean> {
  const needless = ready.filter(isVoid).flatMap(({ entries }) => entries);
  if (needless.length) return settle(db, needless, []);
  const light = ready.filter(({ content }) => !pictureIn(content));
  if (!light.length) return sendPicture(db, pictureIn(ready)!);
  const request = light.find(({ table }) => table === 'requests');
  return request ? sendRequest(db, request, refusals) : push(db, light, refusals);
}

function finish(waiting: OutboxEntry[], { reason }: Refusals, hasSent: boolean): boolean {
  changeState({ error: reason });
  if (reason) {
    retryLater();
    return false;
  }
  resetPause();
  // Behind a request of this page, which tells when it has ended; should it not, here is another try.
  if (!waiting.every(isUnderWay)) retryLater();
  if (hasSent) {
    tellSynced();
    tellNews('zv:offline-synced');
  }
  return !waiting.length;
}

/** One that the server will never take is dropped, and its person told: nothing else waits behind it. */
async function sendRequest(db: OfflineDb, parcel: Parcel, refusals: Refusals): Promise<boolean> {
  const { kind, method, path } = parcel.entries.at(-1) as RequestEntry;
  try {
    db.checkPerson();
    await callOnline(method, path, { body: parcel.content });
  } catch (error) {
    if (!(error instanceof ServerError) || error.offline) throw error;
    console.error(`[offline] your server refused ${kind}:`, error.message);
    if (error.status! >= 500) {
      refusals.add(parcel, error.message);
      return true;
    }
    showError(explain(error));
  }
  return settle(db, parcel.entries, ['requests']);
}
