/** Settings live in local storage, one entry each, under a key that names their user and server. */

export function settingScope(serverUrl = localStorage.getItem('zv:serverUrl')): string {
  const server = (serverUrl ?? '').trim().replace(/\/+$/, '').toLowerCase();
  return server && `@${server.replace(/^https?:\/\//, '').replace(/[^a-z0-9.-]/g, '-')}`;
}

export function settingPrefix(
  userId: string | number | null = localStorage.getItem('hv:userId'),
): string {
  return userId ? `hv_u${userId}${settingScope()}_` : 'hv_';
}

function parse(text: string): unknown {
  try {
    return JSON.parse(text);
  } catch {
    return text;
  }
}

export function getSetting<Value>(key: string, fallback: Value): Value;
export function getSetting(key: string): unknown;
export function getSetting(key: string, fallback: unknown = null): unknown {
  const kept = localStorage.getItem(settingPrefix() + key);
  return kept === null ? fallback : parse(kept);
}

/** Writes and announces a change; an equal value does neither unless forced. */
export function setSetting(key: string, value: unknown, force = false): void {
  const text = JSON.stringify(value);
  if (!force && localStorage.getItem(settingPrefix() + key) === text) return;
  localStorage.setItem(settingPrefix() + key, text);
  window.dispatchEvent(new CustomEvent('hv:setting', { detail: { key } }));
}
