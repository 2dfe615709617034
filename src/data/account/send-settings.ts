import { getServerUrl, isNative } from '@/app/runtime';
import { onAccountChange, storedUserId } from '@/app/session';
import { _applySetting, getSetting, onSyncedChange, SECRETS, USER_PREFS } from '@/app/settings';
import { writeSetting, writeSettings } from '@/data/api/account';
import { saveSettings, writeDownSettings } from '@/data/offline';

export type Values = Record<string, unknown>;

/** How changed settings get from this device to the server. */
export interface Carrier {
  /** Remembers that these settings have changed, also when the app ends now. */
  writeDown(keys: string[]): Promise<void>;
  /** Sends them with this request. If it fails, they are sent later. */
  send(keys: string[], request: () => Promise<unknown>): Promise<void>;
}
const browser: Carrier = { writeDown: writeDownSettings, send: saveSettings };
const carrier = async () => (isNative ? (await import('./phone-settings')).phone : browser);

const PAUSE = 600;

/** Settings that changed a moment ago, with the timers that will send them. */
const pauses = new Map<string, ReturnType<typeof setTimeout>>();
const sending = new Map<string, Promise<void>>();
let sentSince = new Set<string>();

/** Names from here on every setting that goes up: what the server says of it meanwhile is old. */
export function watchSending(): (key: string) => boolean {
  const sent = (sentSince = new Set(sending.keys()));
  return (key) => sent.has(key);
}

/** Without accounts settings stay where they are; a phone alone has nobody to tell. */
export const canSyncSettings = () => !!storedUserId() && (!isNative || !!getServerUrl());

export const valuesOf = (keys: Iterable<string>): Values =>
  Object.fromEntries(Array.from(keys, (key) => [key, getSetting(key)]));

/** What may stand in plain sight: of a secret only that it changed. Its value is filled in when it is sent. */
export const withoutSecretValues = (values: Values): Values =>
  Object.fromEntries(
    Object.entries(values).map(([key, value]) => [key, SECRETS.has(key) ? null : value]),
  );

/** Sends a synced setting once its person has stopped changing it. */
function scheduleSave(key: string): void {
  clearTimeout(pauses.get(key));
  const timer = setTimeout(() => {
    pauses.delete(key);
    void send([key]);
  }, PAUSE);
  pauses.set(key, timer);
}

function forgetPauses(): void {
  for (const timer of pauses.values()) clearTimeout(timer);
  pauses.clear();
}

/** Sends without a pause what changed a moment ago. Resolves when it has arrived, or is kept for later. */
export async function sendWaitingSettings(): Promise<void> {
  const due = [...pauses.keys()];
  forgetPauses();
  for (const key of due) void send([key]);
  await Promise.all(sending.values());
}

/** Writes many settings at once, and tells the server of them in one request. */
export async function bulkSet(values: Values): Promise<void> {
  for (const [key, value] of Object.entries(values ?? {})) _applySetting(key, value);
  const synced = Object.keys(values ?? {}).filter((key) => USER_PREFS.has(key));
  if (!synced.length) return;
  await writeDown(synced);
  await send(synced);
}

async function writeDown(keys: string[]): Promise<void> {
  try {
    if (storedUserId()) await (await carrier()).writeDown(keys);
  } catch (error) {
    console.warn('[settings] not kept for later:', (error as Error).message);
  }
}

/** What is said of one setting arrives in its order. */
function send(keys: string[]): Promise<void> {
  if (!canSyncSettings()) return Promise.resolve();
  const user = storedUserId();
  async function transmit() {
    await Promise.all(keys.map((key) => sending.get(key)));
    const { send } = await carrier();
    if (storedUserId() !== user) return;
    await send(keys, () =>
      keys.length > 1
        ? writeSettings(valuesOf(keys))
        : writeSetting(keys[0]!, getSetting(keys[0]!)),
    );
  }
  const sent = transmit()
    .catch((error: Error) =>
      console.warn(`[settings] direct push failed for ${keys.join(', ')}:`, error.message),
    )
    .finally(() => {
      for (const key of keys) if (sending.get(key) === sent) sending.delete(key);
    });
  for (const key of keys) {
    sending.set(key, sent);
    sentSince.add(key);
  }
  return sent;
}

/** When the page closes, other devices get the last changes at once. Should that fail, the next start sends them. */
function sendOnLeaving(): void {
  const unsent = new Set([...pauses.keys(), ...sending.keys()]);
  if (unsent.size && canSyncSettings())
    writeSettings(valuesOf(unsent), { keepalive: true }).catch(() => {});
}

/** From here on the server hears of every synced setting that changes. */
export function followSettings(): void {
  onSyncedChange((key) => {
    void writeDown([key]);
    scheduleSave(key);
  });
  onAccountChange(forgetPauses);
  addEventListener('pagehide', sendOnLeaving);
}
