import { get } from 'svelte/store';
import { showError } from '@/app/notices';
import { ServerError } from '@/app/server/request';
import { currentUser } from '@/app/session';
import { openOfflineDb, type OfflineDb } from './database';
import type { OutboxEntry, RequestEntry } from './entries';
import { isUnderWay, readOutbox, settle, tellSynced } from './outbox';
import { isVoid, parcelsOf, readyParcels, type Parcel } from './parcels';
import { sendPicture } from './pictures';
import { push } from './push';
import { Refusals } from './refusals';
import { callOnline, isNetworkError } from './server';
import { changeState, isOnline } from './state';

const PAUSE = { first: 3000, longest: 30_000 };
let pause = PAUSE.first;
let timer: ReturnType<typeof setTimeout> | undefined;
let running: Promise<boolean> | undefined;

/** Sends what waits after a while, unless somebody asks for it earlier. */
export function scheduleFlush(delay = 0): void {
  clearTimeout(timer);
  timer = setTimeout(() => void flushOutbox(), delay);
}
/** For what has just been written: a network that is away says when it comes back. */
export const flushSoon = () => scheduleFlush(isOnline() ? 0 : pause);
export function retryLater(): void {
  scheduleFlush(pause);
  pause = Math.min(pause * 2, PAUSE.longest);
}
export const resetPause = () => void (pause = PAUSE.first);

/** Tabs share the outbox, so only one of them sends. Where there are no locks, what arrives twice does no harm. */
const alone = (work: () => Promise<boolean>): Promise<boolean> =>
  globalThis.navigator?.locks ? navigator.locks.request('zelvora-offline-flush', work) : work();

/** Sends what waits; answers whether nothing is left. Never rejects. */
export function flushOutbox(): Promise<boolean> {
  running ??= alone(flush).finally(() => (running = undefined));
  return running;
}

export const tellScreens = () => window.dispatchEvent(new Event('zv:offline-synced'));

async function flush(): Promise<boolean> {
  const db = await openOfflineDb();
  const refusals = new Refusals();
  const isHeldUp = (parcel: Parcel) => refusals.includes(parcel) || parcel.entries.some(isUnderWay);
  const pictures = new Set<string>();
  let sent = 0;
  try {
    for (; ; sent++) {
      const waiting = await readOutbox(db);
      const parcels = parcelsOf(waiting);
      const needless = parcels.filter((parcel) => isVoid(parcel) && !isHeldUp(parcel));
      if (needless.length) {
        await settle(
          db,
          needless.flatMap(({ entries }) => entries),
          [],
        );
        continue;
      }
      const ready = readyParcels(parcels, isHeldUp);
      if (!ready.length) return finish(waiting, refusals, sent > 0);
      if (!isOnline() || !get(currentUser)) break;
      changeState({ syncing: true });
      if (await sendPicture(db, ready, pictures)) continue;
      const request = ready.find(({ table }) => table === 'requests');
      if (request) await sendRequest(db, request, refusals);
      else await push(db, ready, refusals);
    }
  } catch (error) {
    changeState({ error: isNetworkError(error) ? null : (error as Error).message });
  } finally {
    changeState({ syncing: false });
  }
  retryLater();
  return false;
}

function finish(waiting: OutboxEntry[], { reason }: Refusals, hasSent: boolean): boolean {
  changeState({ error: reason });
  if (reason) {
    retryLater();
    return false;
  }
  resetPause();
  if (hasSent) {
    tellSynced();
    tellScreens();
  }
  return !waiting.length;
}

/** One that the server will never take is dropped, and its person told: nothing else waits behind it. */
async function sendRequest(db: OfflineDb, parcel: Parcel, refusals: Refusals): Promise<void> {
  const { kind, method, path } = parcel.entries.at(-1) as RequestEntry;
  try {
    db.checkPerson();
    await callOnline(method, path, { body: parcel.content });
  } catch (error) {
    if (!(error instanceof ServerError) || isNetworkError(error)) throw error;
    console.error(`[offline] your server refused ${kind}:`, error.message);
    if (error.isPassing) return refusals.add(parcel, error.message);
    showError(error.message);
  }
  await settle(db, parcel.entries, ['requests']);
}
