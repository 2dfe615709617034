import { now } from '@/platform/clock';
import { openOfflineDb } from './database';
import { flushSoon } from './flush';
import { keepEntry, readOutbox, settle } from './outbox';

/** Keeps a setting until the server can be reached; false when it could not be kept. */
export async function queueSetting(key: string, data: unknown): Promise<boolean> {
  const db = await openOfflineDb();
  const entry = { type: 'setting' as const, key, data, at: now().getTime() };
  const kept = await keepEntry(db, async () => entry);
  await readOutbox(db);
  flushSoon();
  return !!kept;
}

/** The settings that wait here. */
export async function queuedSettings(): Promise<string[]> {
  const waiting = await readOutbox(await openOfflineDb());
  return waiting.flatMap((entry) => (entry.type === 'setting' ? entry.key : []));
}

/** No server hears of them any more. */
export async function forgetQueuedSettings(): Promise<void> {
  const db = await openOfflineDb();
  const waiting = (await readOutbox(db)).filter(({ type }) => type === 'setting');
  await settle(db, waiting, []);
}
