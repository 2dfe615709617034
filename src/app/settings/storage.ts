import { deviceStorage } from '@/platform/browser-storage';
import { isNative } from '@/platform/native';
import { keepSecretValue, readSecretValue, secretKeys } from '@/platform/secrets';
import { SECRETS } from './table';

/**
 * Settings are stored in local storage, one entry each, under a key that names their user and
 * server. Secret ones have the same keys in a secure store.
 */

const storedUserId = () => deviceStorage.read('hv:userId') || null;

/**
 * Returns the part of a setting's key that names the server. Only a phone can change its server. In
 * a browser this part is empty.
 */
export function settingScope(
  serverUrl = isNative ? deviceStorage.read('zv:serverUrl') : null,
): string {
  const server = (serverUrl ?? '').trim().replace(/\/+$/, '').toLowerCase();
  return server && `@${server.replace(/^https?:\/\//, '').replace(/[^a-z0-9.-]/g, '-')}`;
}

/**
 * Returns how the keys of a user's settings begin. Call it each time, because the person and the
 * server may have changed.
 */
export function settingPrefix(
  userId: string | number | null = storedUserId(),
  serverUrl?: string | null,
): string {
  return userId ? `hv_u${userId}${settingScope(serverUrl)}_` : 'hv_';
}

function parse(text: string): unknown {
  try {
    return JSON.parse(text);
  } catch {
    return text;
  }
}

function read(key: string): string | null {
  const scoped = settingPrefix() + key;
  return SECRETS.has(key) ? readSecretValue(scoped) : localStorage.getItem(scoped);
}

export function getSetting<Value>(key: string, fallback: Value): Value;
export function getSetting(key: string): unknown;
export function getSetting(key: string, fallback: unknown = null): unknown {
  const text = read(key);
  return text === null ? fallback : parse(text);
}

/** Stores a setting and announces the change. An equal value does neither, unless `force` is set. */
export function setSetting(key: string, value: unknown, force = false): void {
  const text = JSON.stringify(value ?? null);
  if (!force && read(key) === text) return;
  write(key, text);
  window.dispatchEvent(new CustomEvent('hv:setting', { detail: { key } }));
}

export const removeSetting = (key: string) => write(key, null);

/** The new value can be read at once. Its storage goes on in the background. */
const keep = (scoped: string, text: string | null) =>
  keepSecretValue(scoped, text).catch((error: Error) =>
    console.warn(`[settings] ${scoped} could not be kept:`, error.message),
  );

function write(key: string, text: string | null): void {
  const scoped = settingPrefix() + key;
  if (SECRETS.has(key)) void keep(scoped, text);
  else if (text === null) localStorage.removeItem(scoped);
  else localStorage.setItem(scoped, text);
}

const SOMEBODYS = /^hv_u\d+(@[^_]*)?_/;
/** These keys look like settings but belong to the device, whoever uses it. */
const DEVICE_WIDE = /^hv_(updates_|scanEngine$|scanCamId$|wellness_lastSync_)/;

export const isSetting = (key: string) => key.startsWith('hv_') && !DEVICE_WIDE.test(key);

/** All keys of local storage, whoever they belong to. */
export const plainKeys = () =>
  Array.from({ length: localStorage.length }, (_, at) => localStorage.key(at)!);

/**
 * Returns a test for keys with this prefix. The prefix of a server without accounts also begins the
 * keys of every user, so those are left out.
 */
export const isUnder = (prefix: string) => (key: string) =>
  isSetting(key) && key.startsWith(prefix) && (prefix !== 'hv_' || !SOMEBODYS.test(key));

/** Returns all settings that may leave the device as they are, which means without the secrets. */
export function getAllSettings(): Record<string, unknown> {
  const prefix = settingPrefix();
  const keys = plainKeys()
    .filter(isUnder(prefix))
    .map((key) => key.slice(prefix.length))
    .filter((key) => !SECRETS.has(key));
  return Object.fromEntries(keys.map((key) => [key, getSetting(key)]));
}

/**
 * Deletes the settings that match for good, by default this user's. Resolves when the secrets are
 * deleted, too.
 */
export async function clearSettings(match = isUnder(settingPrefix())): Promise<void> {
  for (const key of plainKeys().filter(match)) localStorage.removeItem(key);
  await Promise.all(
    secretKeys()
      .filter(match)
      .map((key) => keep(key, null)),
  );
}
