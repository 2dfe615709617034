import { openDB, type DBSchema, type IDBPDatabase } from 'idb';
import type { SecretStore } from './secrets';

interface Sealed {
  iv: Uint8Array<ArrayBuffer>;
  data: ArrayBuffer;
}
interface Schema extends DBSchema {
  key: { key: string; value: CryptoKey };
  /** The value is plain text if the browser has no Web Crypto, which is so on plain http. */
  secrets: { key: string; value: Sealed | string };
}

const KEY = 'secrets';
const AES = 'AES-GCM';

/** A store in the browser. It is encrypted with a key that no script can read. */
export async function openBrowserStore(): Promise<SecretStore> {
  const database = await openDB<Schema>('zelvora-secrets', 1, {
    upgrade(fresh) {
      fresh.createObjectStore('key');
      fresh.createObjectStore('secrets');
    },
    blocking: (_now, _next, event) => (event.target as IDBDatabase).close(),
  });

  let key: Promise<CryptoKey> | undefined;
  const sealingKey = () => (key ??= readOrMakeKey(database));

  async function seal(text: string): Promise<Sealed | string> {
    if (!crypto.subtle) return text;
    const iv = crypto.getRandomValues(new Uint8Array(12));
    const bytes = new TextEncoder().encode(text);
    return { iv, data: await crypto.subtle.encrypt({ name: AES, iv }, await sealingKey(), bytes) };
  }
  async function unseal(value: Sealed | string): Promise<string> {
    if (typeof value === 'string') return value;
    const { iv, data } = value;
    const bytes = await crypto.subtle.decrypt({ name: AES, iv }, await sealingKey(), data);
    return new TextDecoder().decode(bytes);
  }

  return {
    async readAll() {
      const found: [string, string][] = [];
      for (const name of await database.getAllKeys('secrets')) {
        const value = await database.get('secrets', name);
        // A secret that can't be decrypted any more is skipped, so that the others can be read.
        const text = value && (await unseal(value).catch(() => null));
        if (text) found.push([name, text]);
      }
      return found;
    },
    write: async (name, text) => database.put('secrets', await seal(text), name),
    remove: (name) => database.delete('secrets', name),
  };
}

async function readOrMakeKey(database: IDBPDatabase<Schema>): Promise<CryptoKey> {
  const stored = await database.get('key', KEY);
  if (stored) return stored;
  const fresh = await crypto.subtle.generateKey({ name: AES, length: 256 }, false, [
    'encrypt',
    'decrypt',
  ]);
  // If another tab was faster, its key is used.
  const transaction = database.transaction('key', 'readwrite');
  const first = await transaction.store.get(KEY);
  if (!first) await transaction.store.put(fresh, KEY);
  await transaction.done;
  return first ?? fresh;
}
