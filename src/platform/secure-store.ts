import { SecureStorage } from '@aparajita/capacitor-secure-storage';

/** The phone's key store. */
export const readSecret = (key: string) => SecureStorage.getItem(key);
export const writeSecret = (key: string, value: string) => SecureStorage.setItem(key, value);
export const removeSecret = (key: string) => SecureStorage.removeItem(key);
export const secretKeys = () => SecureStorage.keys();
