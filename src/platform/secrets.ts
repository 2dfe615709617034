import { oneByOne } from '@/domain/one-by-one';
import { openBrowserStore } from './browser-secrets';
import { isNative } from './native';
import { isNewBrowser } from './new-browser';
import { phoneStore } from './secure-store';

/**
 * Keeps everything that must never be in plain storage: tokens, passwords, and keys of other
 * services. It is read into memory at the start, so that callers needn't wait.
 */
export interface SecretStore {
  readAll(): Promise<(readonly [key: string, value: string])[]>;
  write(key: string, value: string): Promise<unknown>;
  remove(key: string): Promise<unknown>;
}

const values = new Map<string, string>();
let store: Promise<SecretStore> | undefined;
let loading: Promise<void> | undefined;
/** Writes run one after the other, so that the last one counts. */
const writes = oneByOne();

const openStore = () => (store ??= isNative ? Promise.resolve(phoneStore) : openBrowserStore());

/**
 * Reads all secrets, once. Never rejects: without the store nothing is known, as on a new device. In a new
 * browser nobody waits for the empty store.
 */
export function loadSecrets(): Promise<void> {
  if (loading) return loading;
  const loaded = load();
  return (loading = isNewBrowser() ? Promise.resolve() : loaded);
}

async function load(): Promise<void> {
  try {
    for (const [key, value] of await (await openStore()).readAll())
      if (!values.has(key)) values.set(key, value);
  } catch (error) {
    console.warn('[app] secrets cannot be read:', (error as Error).message);
  }
}

export const readSecretValue = (key: string): string | null => values.get(key) ?? null;
export const secretKeys = () => [...values.keys()];

/**
 * Changes a secret. The new value can be read at once, and the promise resolves when it is stored.
 * Null deletes it.
 */
export function keepSecretValue(key: string, value: string | null): Promise<void> {
  if (value === null) values.delete(key);
  else values.set(key, value);
  return inTurn((store) => (value === null ? store.remove(key) : store.write(key, value)));
}

/** Resolves when everything that was changed until now is stored, or has failed. */
export const secretsStored = (): Promise<void> => writes(() => {});

/**
 * Renames a secret. The old name is deleted only when the new one is stored. An existing value
 * under the new name stays.
 */
export function moveSecretValue(from: string, to: string): Promise<void> {
  const value = values.get(from);
  const existing = values.get(to);
  if (value === undefined) return Promise.resolve();
  values.delete(from);
  if (existing === undefined) values.set(to, value);
  return inTurn(async (store) => {
    if (existing === undefined) await store.write(to, value);
    await store.remove(from);
  });
}

/** Moves a value of an earlier version out of the local storage, once it is stored safely. */
export async function adoptPlainCopy(key: string): Promise<void> {
  const plain = localStorage.getItem(key);
  if (plain === null) return;
  try {
    if (plain && !values.has(key)) await keepSecretValue(key, plain);
    localStorage.removeItem(key);
  } catch (error) {
    console.warn(`[app] ${key} could not be moved to the secrets:`, (error as Error).message);
  }
}

/** Returns a text without secrets, so that it can be logged. */
export function withoutSecrets(text: string): string {
  for (const value of values.values()) {
    const secret = plain(value);
    if (secret.length > 5) text = text.replaceAll(secret, '•••');
  }
  return text;
}

/** Returns a secret without quotation marks, because settings are stored as JSON. */
function plain(value: string): string {
  try {
    return String(JSON.parse(value));
  } catch {
    return value;
  }
}

const inTurn = (write: (store: SecretStore) => Promise<unknown>): Promise<void> =>
  writes(async () => void (await write(await openStore())));
