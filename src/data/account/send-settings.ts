import { logVerbose } from '@/app/diagnostics';
import { getServerUrl, isNative, needsNativeSetup } from '@/app/runtime';
import { ServerError } from '@/app/server/request';
import { onAccountChange, storedUserId, whenLocalCopyIsCurrent } from '@/app/session';
import { _applySetting, onSyncedChange, SECRETS, USER_PREFS } from '@/app/settings';
import { writeSetting, writeSettings } from '@/data/api/account';
import { queueSetting } from '@/data/offline';
import { checkOnline } from '@/data/sync';

export type Values = Record<string, unknown>;

const PAUSE = 600;

const waiting = new Map<string, { timer: ReturnType<typeof setTimeout>; value: unknown }>();
const sending = new Map<string, Promise<void>>();
let sentSince = new Set<string>();

/** Names from here on every setting that goes up: what the server says of it meanwhile is old. */
export function watchSending(): (key: string) => boolean {
  const sent = (sentSince = new Set(sending.keys()));
  return (key) => sent.has(key) || waiting.has(key);
}

/** Without accounts settings stay where they are; a phone alone has nobody to tell. */
export const canSyncSettings = () => !!storedUserId() && (!isNative || !!getServerUrl());

/** What may stand in plain sight: of a secret only that it changed. Its value is filled in when it is sent. */
export const withoutSecretValues = (values: Values): Values =>
  Object.fromEntries(
    Object.entries(values).map(([key, value]) => [key, SECRETS.has(key) ? null : value]),
  );

/** Sends a synced setting once its person has stopped changing it. */
export function scheduleSave(key: string, value: unknown): void {
  if (!USER_PREFS.has(key)) return;
  clearTimeout(waiting.get(key)?.timer);
  const user = storedUserId();
  const timer = setTimeout(() => {
    waiting.delete(key);
    if (storedUserId() === user) void send({ [key]: value });
  }, PAUSE);
  waiting.set(key, { timer, value });
}

/** Sends at once what still waits. Resolves when all of it is there, or kept for later. */
export async function sendWaitingSettings({ leaving = false } = {}): Promise<void> {
  const due = [...waiting];
  forgetWaiting();
  for (const [key, { value }] of due) void send({ [key]: value }, { keepalive: leaving });
  await Promise.all(sending.values());
}

function forgetWaiting(): void {
  for (const { timer } of waiting.values()) clearTimeout(timer);
  waiting.clear();
}

/** Writes many settings at once, and tells the server of them in one request. */
export async function bulkSet(values: Values): Promise<void> {
  for (const [key, value] of Object.entries(values ?? {})) _applySetting(key, value);
  const synced = Object.entries(values ?? {}).filter(([key]) => USER_PREFS.has(key));
  if (!synced.length) return;
  await keepRows(Object.fromEntries(synced));
  await send(Object.fromEntries(synced), { bulk: true });
}

interface Manner {
  bulk?: boolean;
  keepalive?: boolean;
}

/** What is said of one setting arrives in its order. */
function send(values: Values, manner: Manner = {}): Promise<void> {
  if (!canSyncSettings()) return Promise.resolve();
  const keys = Object.keys(values);
  const before = Promise.all(keys.map((key) => sending.get(key)));
  const sent = before
    .then(() => transmit(values, manner))
    .finally(() => {
      for (const key of keys) if (sending.get(key) === sent) sending.delete(key);
    });
  for (const key of keys) {
    sending.set(key, sent);
    sentSince.add(key);
  }
  return sent;
}

async function transmit(values: Values, { bulk, keepalive }: Manner): Promise<void> {
  const user = storedUserId();
  const [[key, value] = ['']] = Object.entries(values);
  const name = bulk ? `${Object.keys(values).length} keys` : key;
  try {
    // What could not be sent is a pending row by now: the next sync carries it.
    if (isNative && !(await checkOnline()))
      return logVerbose(`[settings] deferring ${name} push — server is currently unreachable`);
    const markSent = isNative ? await rowsOf(Object.keys(values)) : async () => {};
    if (!markSent || storedUserId() !== user) return;
    logVerbose(`[settings] pushing ${name}`);
    if (bulk) await writeSettings(values);
    else await writeSetting(key!, value, keepalive);
    logVerbose(`[settings] pushed ${name} to server OK`);
    await markSent();
  } catch (error) {
    console.warn(`[settings] direct push failed for ${name}:`, (error as Error).message);
    const isKept = !isNative && error instanceof ServerError && error.isPassing;
    if (!isKept || storedUserId() !== user) return;
    for (const [key, value] of Object.entries(withoutSecretValues(values)))
      await queueSetting(key, value).catch(() => false);
  }
}

/**
 * Notes which rows are about to be sent. One that changes meanwhile has still to go. Nothing when a push
 * has carried them: said again, they would be newer than what another device has written since.
 */
async function rowsOf(keys: string[]): Promise<undefined | (() => Promise<void>)> {
  const { dbGetPendingSettings, dbMarkSettingsSynced } = await import('@/db');
  const rows = (await dbGetPendingSettings()).filter(({ key }) => keys.includes(key));
  return rows.length ? () => dbMarkSettingsSynced(rows) : undefined;
}

/** On a phone a change waits in the database from the start, so that no end of the app loses it. */
async function keepRows(values: Values): Promise<void> {
  const user = storedUserId();
  if (!isNative || needsNativeSetup() || !user) return;
  try {
    const { dbUpsertSettings } = await import('@/db');
    if ((await whenLocalCopyIsCurrent()) && storedUserId() === user)
      await dbUpsertSettings(withoutSecretValues(values));
  } catch (error) {
    console.warn('[settings] not kept for the next sync:', (error as Error).message);
  }
}

/** From here on the server hears of every synced setting that changes. */
export function followSettings(): void {
  onSyncedChange((key, value) => {
    void keepRows({ [key]: value });
    scheduleSave(key, value);
  });
  onAccountChange(forgetWaiting);
  addEventListener('pagehide', () => void sendWaitingSettings({ leaving: true }));
}
