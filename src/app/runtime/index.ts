import { isNative } from '@/platform/native';

export { isNative };
export type NativeMode = 'server' | 'local';

declare global {
  interface Window {
    __ZV_CONFIG__?: { basePath?: string };
    __ZV_VERSION__?: string;
  }
}

const basePath = (globalThis.window?.__ZV_CONFIG__?.basePath ?? '').replace(/\/$/, '');

function keep(key: string, value: string | null): void {
  if (value) localStorage.setItem(key, value);
  else localStorage.removeItem(key);
}

export function getNativeMode(): NativeMode | null {
  const mode = isNative && localStorage.getItem('zv:nativeMode');
  return mode === 'server' || mode === 'local' ? mode : null;
}
export const setNativeMode = (mode: NativeMode | null) => keep('zv:nativeMode', mode);
export const needsNativeSetup = () => isNative && !getNativeMode();

/** The server a phone talks to, or null; the empty text on the web: the page's own origin. */
export const getServerUrl = () => (isNative ? localStorage.getItem('zv:serverUrl') : '');

export function setServerUrl(url: string | null): void {
  const kept = url ? url.replace(/\/$/, '') : null;
  keep('zv:serverUrl', kept);
  if (kept) keep('zv:lastServerUrl', kept);
}

let token: string | null = null;
export const getAuthToken = () => token;
export function setAuthToken(next: string | null): void {
  token = next || null;
}

/** Where to send a request for an API path. */
export const apiUrl = (path: string) => (isNative ? (getServerUrl() ?? '') : basePath) + path;
