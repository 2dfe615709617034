import { showError } from '@/app/notices';
import { getServerUrl, isNative } from '@/app/runtime';
import { explain } from '@/app/server/explain';
import { onAccountChange, storedUserId } from '@/app/session';
import {
  _applySetting,
  getSetting,
  onSyncedChange,
  onUnstoredChange,
  SECRETS,
  USER_PREFS,
} from '@/app/settings';
import { writeSetting, writeSettings } from '@/data/api/account';
import { saveSettings, writeDownSettings } from '@/data/offline';
import { serverNowIso } from '@/platform/server-clock';

export type SettingValues = Record<string, unknown>;

/** How changed settings get from this device to the server. */
export interface SettingsCarrier {
  /** Remembers that these settings have changed, even if the app ends now. */
  writeDown(keys: string[]): Promise<void>;
  /** Sends them with this request, which says when they were changed. If it fails, they are sent later. */
  send(keys: string[], request: (made?: string) => Promise<unknown>): Promise<void>;
}
const browser: SettingsCarrier = { writeDown: writeDownSettings, send: saveSettings };
const carrier = async () => (isNative ? (await import('./phone-settings')).phoneCarrier : browser);

const PAUSE = 600;

/** Settings that changed a moment ago, with the timers that will send them. */
const pauses = new Map<string, ReturnType<typeof setTimeout>>();
const sending = new Map<string, Promise<void>>();
let sentSince = new Set<string>();

/**
 * Returns a function that says whether a setting was being sent since this call. The server's
 * answer has an old value of such a setting.
 */
export function watchSending(): (key: string) => boolean {
  const sent = (sentSince = new Set(sending.keys()));
  return (key) => sent.has(key);
}

/** Without accounts settings stay on the device, and a phone alone has no server. */
export const canSyncSettings = () => !!storedUserId() && (!isNative || !!getServerUrl());

export const valuesOf = (keys: Iterable<string>): SettingValues =>
  Object.fromEntries(Array.from(keys, (key) => [key, getSetting(key)]));

/**
 * Leaves out the values of secrets, because this is stored in plain text. They are filled in when
 * they are sent.
 */
export const withoutSecretValues = (values: SettingValues): SettingValues =>
  Object.fromEntries(
    Object.entries(values).map(([key, value]) => [key, SECRETS.has(key) ? null : value]),
  );

/** Sends a synced setting when the person has stopped changing it for a moment. */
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

/** Sends recent changes at once. Resolves when they have arrived, or are stored to be sent later. */
export async function sendWaitingSettings(): Promise<void> {
  const due = [...pauses.keys()];
  forgetPauses();
  for (const key of due) void send([key]);
  await Promise.all(sending.values());
}

/** Writes many settings and sends them in one request. */
export async function bulkSet(values: SettingValues): Promise<void> {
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

/** Values of the same setting are sent one after the other. */
function send(keys: string[]): Promise<void> {
  if (!canSyncSettings()) return Promise.resolve();
  const user = storedUserId();
  async function transmit() {
    await Promise.all(keys.map((key) => sending.get(key)));
    const { send } = await carrier();
    if (storedUserId() !== user) return;
    await send(keys, (made) =>
      keys.length > 1
        ? writeSettings(valuesOf(keys), { made })
        : writeSetting(keys[0]!, getSetting(keys[0]!), { made }),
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

/**
 * Sends the last changes when the page closes, so that other devices have them at once. If that
 * fails, the next start sends them.
 */
function sendOnLeaving(): void {
  const unsent = new Set([...pauses.keys(), ...sending.keys()]);
  if (unsent.size && canSyncSettings())
    writeSettings(valuesOf(unsent), { keepalive: true, made: serverNowIso() }).catch(() => {});
}

/**
 * From now on each synced setting that changes is sent to the server, and the person hears of each
 * change that can't be stored.
 */
export function followSettings(): void {
  onSyncedChange((key) => {
    void writeDown([key]);
    scheduleSave(key);
  });
  onUnstoredChange((error) => showError(explain(error)));
  onAccountChange(forgetPauses);
  addEventListener('pagehide', sendOnLeaving);
}
