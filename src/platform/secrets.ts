import { oneByOne } from '@/domain/one-by-one';
import { openBrowserStore } from './browser-secrets';
import { isNative } from './native';
import { phoneStore } from './secure-store';

/**
 * The one place for what must never stand in plain storage: tokens, passwords, keys of other
 * services. Read into memory at boot, so that readers need not wait.
 */
export interface SecretStore {
  readAll(): Promise<(readonly [key: string, value: string])[]>;
  write(key: string, value: string): Promise<unknown>;
  remove(key: string): Promise<unknown>;
}

const values = new Map<string, string>();
let store: Promise<SecretStore> | undefined;
let loading: Promise<void> | undefined;
/** The write that was asked for last wins. */
const writes = oneByOne();

const openStore = () => (store ??= isNative ? Promise.resolve(phoneStore) : openBrowserStore());

/** Reads them all, once. Never fails: without the store nothing is known, as on a fresh device. */
export const loadSecrets = () => (loading ??= load());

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

/** Known at once; resolves when it is safe in the store. Null removes it. */
export function keepSecretValue(key: string, value: string | null): Promise<void> {
  if (value === null) values.delete(key);
  else values.set(key, value);
  return inTurn((store) => (value === null ? store.remove(key) : store.write(key, value)));
}

/** The old name is given up only once the new one is safe. A value already under the new name stays. */
export function moveSecretValue(from: string, to: string): Promise<void> {
  const value = values.get(from);
  const kept = values.get(to);
  if (value === undefined) return Promise.resolve();
  values.delete(from);
  if (kept === undefined) values.set(to, value);
  return inTurn(async (store) => {
    if (kept === undefined) await store.write(to, value);
    await store.remove(from);
  });
}

/** Takes in what an earlier version left in local storage; it stays there until it is safe. */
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

/** A text as it may be logged. */
export function withoutSecrets(text: string): string {
  for (const value of values.values()) {
    const secret = plain(value);
    if (secret.length > 5) text = text.replaceAll(secret, '•••');
  }
  return text;
}

/** Settings are kept as JSON, tokens as they are. */
function plain(value: string): string {
  try {
    return String(JSON.parse(value));
  } catch {
    return value;
  }
}

const inTurn = (write: (store: SecretStore) => Promise<unknown>): Promise<void> =>
  writes(async () => void (await write(await openStore())));
