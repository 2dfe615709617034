import { isNative } from '@/platform/native';
import { adoptPlainCopy, keepSecretValue, loadSecrets, readSecretValue } from '@/platform/secrets';
import { basePath } from './base-path';
import { clearSavedToken } from './saved-token';

const TOKEN = 'zv:authToken';

/** The server a phone talks to, or null; the empty text on the web: the page's own origin. */
export const getServerUrl = () => (isNative ? localStorage.getItem('zv:serverUrl') : '');

/** The last server this phone knew: pictures of a phone alone may still lie there. */
export const getLastServerUrl = () => getServerUrl() || localStorage.getItem('zv:lastServerUrl');

export function setServerUrl(url: string | null): void {
  const kept = url?.replace(/\/$/, '');
  // The saved token must not be sent to another server.
  if ((kept || null) !== (getServerUrl() || null)) void clearSavedToken();
  if (kept) {
    localStorage.setItem('zv:serverUrl', kept);
    localStorage.setItem('zv:lastServerUrl', kept);
  } else localStorage.removeItem('zv:serverUrl');
  void bootMirrorAuth();
}

/** Where to send a request for an API path. */
export const apiUrl = (path: string) => (isNative ? (getServerUrl() ?? '') : basePath) + path;

/** What a phone shows its server; a browser has a cookie. */
export const getAuthToken = () => readSecretValue(TOKEN);

/** In effect at once; kept for the next start when the promise is fulfilled. */
export function setAuthToken(token: string | null): Promise<void> {
  const kept = keepSecretValue(TOKEN, token || null);
  void bootMirrorAuth();
  return kept;
}

/** Reads the token, also one that an earlier version left in plain storage. */
export async function loadAuthToken(): Promise<void> {
  await loadSecrets();
  await adoptPlainCopy(TOKEN);
}

/** The phone's own background sync reads both from the database while the app is closed. */
export async function bootMirrorAuth(): Promise<void> {
  if (!isNative) return;
  try {
    const { setMeta } = await import('@/db/meta');
    await setMeta('server_url', getServerUrl() ?? '');
    await setMeta('auth_token', getAuthToken() ?? '');
  } catch {}
}
