import { JsonFile } from '../json-file';
import { Plugin } from '../plugin';

interface Item {
  prefixedKey: string;
}

/** The phone's key store. Here it is a file that nobody but its owner may read. */
export class SecureStorage extends Plugin {
  readonly name = 'SecureStorage';
  readonly #items = new JsonFile<string>(this.device.file('secure-storage.json'));

  readonly methods = {
    internalGetItem: ({ prefixedKey }: Item) => ({ data: this.#items.get(prefixedKey) ?? null }),
    internalSetItem: ({ prefixedKey, data }: Item & { data: string }) => {
      this.#items.set(prefixedKey, data);
    },
    internalRemoveItem: ({ prefixedKey }: Item) => ({ success: this.#items.delete(prefixedKey) }),
    internalClearItemsWithPrefix: ({ prefix }: { prefix: string }) => {
      for (const key of this.#keys(prefix)) this.#items.delete(key);
    },
    internalGetPrefixedKeys: ({ prefix }: { prefix: string }) => ({ keys: this.#keys(prefix) }),
  };

  /** Stores a value as the app itself would do it. */
  put(key: string, value: string): void {
    this.#items.set(`capacitor-storage_${key}`, value);
  }

  #keys(prefix: string): string[] {
    return [...this.#items.keys()].filter((key) => key.startsWith(prefix));
  }
}
