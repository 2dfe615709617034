import { serverNowIso } from '@/platform/server-clock';
import { openOfflineDb, type Transaction } from './database';
import { madeAt, type OutboxEntry } from './entries';
import { sendEntries } from './exchange';
import { flushSoon } from './flush';
import {
  isDraft,
  isLostSecret,
  isUnderWay,
  keepEntries,
  readOutbox,
  settle,
  thisPage,
} from './outbox';
import { isOnline } from './state';

const isSetting = (entry: OutboxEntry) => entry.type === 'setting';

/** When settings were changed that aren't sent yet. Browsers may store them later. */
const changed = new Map<string, string>();

/**
 * Makes entries for changed settings. They replace earlier ones, because entries don't contain
 * values. A draft replaces only other drafts: if an entry is being sent at the moment, the next
 * request has to wait for it.
 */
async function entriesFor(
  keys: string[],
  transaction: Transaction,
  waiting: OutboxEntry[],
  page?: string,
) {
  const isReplaced = (one: OutboxEntry) => isDraft(one) || !(page || isUnderWay(one));
  for (const one of waiting)
    if (one.type === 'setting' && keys.includes(one.key) && isReplaced(one))
      await transaction.objectStore('outbox').delete(one.seq);
  return keys.map((key) => {
    const made = changed.get(key) ?? serverNowIso();
    return { type: 'setting' as const, key, ...madeAt(made), ...(page && { page }) };
  });
}

/**
 * Remembers settings that somebody may still be changing, in case the page is closed before they
 * are sent.
 */
export async function writeDownSettings(keys: string[]): Promise<void> {
  const made = serverNowIso();
  for (const key of keys) changed.set(key, made);
  const db = await openOfflineDb();
  await keepEntries(db, (transaction, waiting) =>
    entriesFor(keys, transaction, waiting, thisPage()),
  );
}

/** Sends settings in a request of their own, or with the outbox if other settings wait there. */
export async function saveSettings(
  keys: string[],
  send: (made?: string) => Promise<unknown>,
): Promise<void> {
  const db = await openOfflineDb();
  let isDirect = isOnline();
  const stored = await keepEntries(db, async (transaction, waiting) => {
    isDirect &&= !waiting.some((one) => isSetting(one) && !isDraft(one));
    const entries = await entriesFor(keys, transaction, waiting);
    for (const key of keys) changed.delete(key);
    return entries.map((entry) => ({ ...entry, tried: isDirect }));
  });
  if (!isDirect) return flushSoon();
  await sendEntries(db, stored, 'settings', () => send(stored.at(-1)?.made));
}

/** Returns the settings that wait in the outbox. */
export async function queuedSettings(): Promise<string[]> {
  const waiting = await readOutbox(await openOfflineDb());
  return waiting.flatMap((entry) =>
    entry.type === 'setting' && !isLostSecret(entry) ? entry.key : [],
  );
}

/** Removes all settings from the outbox, so that they are never sent. */
export async function forgetQueuedSettings(): Promise<void> {
  const db = await openOfflineDb();
  await settle(db, (await readOutbox(db)).filter(isSetting), []);
}
