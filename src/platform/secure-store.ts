/*
 * Lists the keys first and then fetches their values in parallel, while writing and removing go
 * straight to the plugin.
 */
import { SecureStorage } from '@aparajita/capacitor-secure-storage';
import type { SecretStore } from './secrets';

/** Stores secrets in the phone's key store. */
export const phoneStore: SecretStore = {
  async readAll() {
    const keys = await SecureStorage.keys();
    // A key that has no value is read as the empty text.
    return Promise.all(
      keys.map(async (key) => [key, (await SecureStorage.getItem(key)) ?? ''] as const),
    );
  },
  write: (key, value) => SecureStorage.setItem(key, value),
  remove: (key) => SecureStorage.removeItem(key),
};
