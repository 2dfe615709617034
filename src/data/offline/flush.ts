import { get } from 'svelte/store';
import { tellNews } from '@/app/news';
import { showError } from '@/app/notices';
import { explain } from '@/app/server/explain';
import { ServerError } from '@/app/server/request';
import { currentUser } from '@/app/session';
import { inOneTab } from '@/platform/one-tab';
import { openOfflineDb, type OfflineDb } from './database';
import type { OutboxEntry, RequestEntry } from './entries';
import {
  isAnythingWaiting,
  isUnderWay,
  readOutbox,
  settle,
  tellSynced,
  whenAnswered,
} from './outbox';
import { isVoid, parcelsOf, readyParcels, type Parcel } from './parcels';
import { sendParcels } from './send-parcels';
import { Refusals } from './refusals';
import { callOnline } from './server';
import { changeOfflineState, isOnline } from './state';

const PAUSE = { first: 3000, longest: 30_000 };
let pause = PAUSE.first;
let timer: ReturnType<typeof setTimeout> | undefined;
let running: Promise<boolean> | undefined;

/** Sends the outbox after a while, unless it is asked to do so earlier. */
function scheduleFlush(delay = 0): void {
  clearTimeout(timer);
  timer = setTimeout(() => void flushOutbox(), delay);
}
/**
 * Call this after a change was stored. Without a network it waits, because the browser says when
 * the network is back.
 */
export const flushSoon = () => scheduleFlush(isOnline() ? 0 : pause);
/** Call this after a request of its own has ended, because other entries may have waited for it. */
export const flushWaiting = () => void (isAnythingWaiting() && flushSoon());
export function retryLater(): void {
  scheduleFlush(pause);
  pause = Math.min(pause * 2, PAUSE.longest);
}
export const resetPause = () => void (pause = PAUSE.first);

/** Only one tab sends the shared outbox. An entry that is sent twice does no harm. */
const alone = <Result>(work: () => Promise<Result>) => inOneTab('zelvora-offline-flush', work);

/**
 * Does some work during which nothing leaves the outbox, not even in other tabs. It begins when
 * everything that this page is sending has been answered.
 */
export const whileNothingIsSent = <Result>(work: () => Promise<Result>): Promise<Result> =>
  alone(async () => {
    await whenAnswered();
    return work();
  });

/** Sends the outbox. Returns whether nothing is left in it. Never rejects. */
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
      changeOfflineState({ syncing: true });
      // Entries that can't be removed from the outbox would be sent for ever.
      if (!(await send(db, ready, refusals))) break;
    }
  } catch (error) {
    if (!(error instanceof ServerError)) console.warn('[offline]', (error as Error).message);
    const isRefusal = error instanceof ServerError && !error.offline;
    changeOfflineState({ error: isRefusal ? explain(error) : null });
  } finally {
    changeOfflineState({ syncing: false });
  }
  retryLater();
  return false;
}

/** Sends the next part of what is ready. */
async function send(db: OfflineDb, ready: Parcel[], refusals: Refusals): Promise<boolean> {
  const needless = ready.filter(isVoid).flatMap(({ entries }) => entries);
  if (needless.length) return settle(db, needless, []);
  const request = ready.find(({ table }) => table === 'requests');
  return request ? sendRequest(db, request, refusals) : sendParcels(db, ready, refusals);
}

function finish(waiting: OutboxEntry[], { reason }: Refusals, hasSent: boolean): boolean {
  changeOfflineState({ error: reason });
  if (reason) {
    retryLater();
    return false;
  }
  resetPause();
  // Some entries wait for a request of another tab, which may never end. So there will be another try.
  if (!waiting.every(isUnderWay)) retryLater();
  if (hasSent) {
    tellSynced();
    tellNews('zv:offline-synced');
  }
  return !waiting.length;
}

/**
 * Sends a request on its own. If the server refuses it for good, it is dropped and the person is
 * told, so that it doesn't hold up the others.
 */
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
