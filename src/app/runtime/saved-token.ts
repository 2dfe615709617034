import { isNative } from '@/platform/native';
import { keepSecretValue, readSecretValue } from '@/platform/secrets';

/**
 * The session of somebody who has signed out of this phone, kept so that their fingerprint can open
 * it again.
 */
const KEY = 'zv:biometric:token';

export const readSavedToken = () => (isNative && readSecretValue(KEY)) || null;

export async function saveTokenForBiometric(token: string | null): Promise<void> {
  if (isNative && localStorage.getItem('zv:serverUrl') && token) await keepSecretValue(KEY, token);
}

export const clearSavedToken = async () => {
  if (readSecretValue(KEY) !== null) await keepSecretValue(KEY, null).catch(() => {});
};
