import { isNative } from '@/platform/native';
import { adoptPlainCopy, keepSecretValue, loadSecrets, readSecretValue } from '@/platform/secrets';
import { basePath } from './base-path';
import { clearSavedToken } from './saved-token';

const TOKEN = 'zv:authToken';

/**
 * The address of the server that a phone talks to, or null. Always empty in a browser, whose server
 * is where the page comes from.
 */
export const getServerUrl = () => (isNative ? localStorage.getItem('zv:serverUrl') : '');

/** The last server that this phone knew. A phone alone may still show pictures from there. */
export const getLastServerUrl = () => getServerUrl() || localStorage.getItem('zv:lastServerUrl');

export function setServerUrl(url: string | null): void {
  const address = url?.replace(/\/$/, '');
  // The saved token must not be sent to another server.
  if ((address || null) !== (getServerUrl() || null)) void clearSavedToken();
  if (address) {
    localStorage.setItem('zv:serverUrl', address);
    localStorage.setItem('zv:lastServerUrl', address);
  } else localStorage.removeItem('zv:serverUrl');
  void bootMirrorAuth();
}

/** Returns the full address of an API path. */
export const apiUrl = (path: string) => (isNative ? (getServerUrl() ?? '') : basePath) + path;

/** The token that a phone sends with its requests. A browser has a cookie instead. */
export const getAuthToken = () => readSecretValue(TOKEN);

/** Takes effect at once. The promise resolves when the token is stored for the next start. */
export function setAuthToken(token: string | null): Promise<void> {
  const stored = keepSecretValue(TOKEN, token || null);
  void bootMirrorAuth();
  return stored;
}

/** Reads the token, also one that an earlier version left in plain storage. */
export async function loadAuthToken(): Promise<void> {
  await loadSecrets();
  await adoptPlainCopy(TOKEN);
}

/**
 * Copies the address and the token into the phone's database, where the background sync finds them
 * while the app is closed.
 */
export async function bootMirrorAuth(): Promise<void> {
  if (!isNative) return;
  try {
    const { setMeta } = await import('@/db/meta');
    await setMeta('server_url', getServerUrl() ?? '');
    await setMeta('auth_token', getAuthToken() ?? '');
  } catch {}
}
