// @vitest-environment jsdom
import { beforeEach, expect, test, vi } from 'vitest';

/**
 * The mock factories below are moved above the imports, so what they use must be hoisted too. Both
 * maps live outside the modules that `load` resets, so a second `load` in a test finds what the
 * first one stored.
 */
const phone = vi.hoisted(() => ({
  secrets: new Map<string, string>(),
  meta: new Map<string, string>(),
}));
vi.mock('@/platform/secure-store', () => ({
  phoneStore: {
    readAll: async () => [...phone.secrets],
    write: async (key: string, value: string) => void phone.secrets.set(key, value),
    remove: async (key: string) => void phone.secrets.delete(key),
  },
}));
vi.mock('@/db/meta', () => ({
  getMeta: async (key: string) => phone.meta.get(key) ?? null,
  setMeta: async (key: string, value: string) => void phone.meta.set(key, value),
}));

async function load(isNative: boolean, basePath = '') {
  // Fresh modules are needed because the image map and other state live at module level. `doMock`
  // isn't hoisted, so it can use the parameter, but it affects only later imports. That is why the
  // import comes last, after the config is in place as well.
  vi.resetModules();
  vi.doMock('@/platform/native', () => ({ isNative }));
  window.__ZV_CONFIG__ = { basePath };
  return import('.');
}

/**
 * Copies in the meta table are written without the caller waiting for them, so this tries again
 * until the value has arrived.
 */
const mirrored = (key: string, value: string) =>
  vi.waitFor(() => expect(phone.meta.get(key)).toBe(value));

// All tests share these stores. `__ZV_CONFIG__` needs no reset, because `load` sets it each time.
beforeEach(() => {
  localStorage.clear();
  phone.secrets.clear();
  phone.meta.clear();
  delete window.__ZV_VERSION__;
});

// The base path goes only before paths of the app itself. A full address stays as it is, even one
// on the page's own origin.
test.each([
  ['', '/uploads/a.jpg', '/uploads/a.jpg'],
  ['/food', '/uploads/a.jpg', '/food/uploads/a.jpg'],
  ['/food', '/icons/logo.png', '/food/icons/logo.png'],
  ['/food', 'https://pictures.example/a.jpg', 'https://pictures.example/a.jpg'],
  ['/food', `${location.origin}/uploads/a.jpg`, `${location.origin}/uploads/a.jpg`],
])('on the web under "%s", %s is loaded from %s', async (basePath, value, url) => {
  const runtime = await load(false, basePath);
  expect(runtime.resolveAssetUrl(value)).toBe(url);
  expect(runtime.apiUrl('/api/foods')).toBe(`${basePath}/api/foods`);
});

test('a phone shows its own copy of a picture, or else the one of its server', async () => {
  const runtime = await load(true);
  const { resolveAssetUrl } = runtime;
  // With neither a server nor a copy, the path comes back unchanged.
  expect(resolveAssetUrl('/uploads/a.jpg')).toBe('/uploads/a.jpg');

  runtime.setServerUrl('https://home.example/');
  await mirrored('server_url', 'https://home.example');
  runtime.setImageMap({
    '/uploads/a.jpg': 'file:///a',
    'https://home.example/uploads/b.jpg': 'file:///b',
  });
  // The copy of `b.jpg` is noted under its full address and is still found by its path. `c.jpg`
  // has no copy and comes from the server, while icons and blobs are left alone.
  const cases = {
    '/uploads/a.jpg': 'file:///a',
    '/uploads/b.jpg': 'file:///b',
    '/uploads/c.jpg': 'https://home.example/uploads/c.jpg',
    '/icons/logo.png': '/icons/logo.png',
    'blob:https://localhost/1': 'blob:https://localhost/1',
  };
  for (const [value, url] of Object.entries(cases)) expect(resolveAssetUrl(value)).toBe(url);
  expect(runtime.apiUrl('/api/foods')).toBe('https://home.example/api/foods');

  // Without a current server, pictures still come from the last one. Its mirrored value becomes
  // empty, and waiting for that keeps a late write out of the next test.
  runtime.setServerUrl(null);
  expect(runtime.getServerUrl()).toBeNull();
  expect(resolveAssetUrl('/uploads/c.jpg')).toBe('https://home.example/uploads/c.jpg');
  await mirrored('server_url', '');
});

test('icons of the app are requested with its version', async () => {
  const { iconUrl } = await load(false);
  expect(iconUrl('/icons/logo.png')).toBe('/icons/logo.png?v=dev');
  window.__ZV_VERSION__ = 'v1.4.0+1';
  // A bare plus sign in a query would be read as a space, so it has to be escaped.
  expect(iconUrl('/icons/logo.png')).toBe('/icons/logo.png?v=v1.4.0%2B1');
  expect(iconUrl('/icons/logo.png?a=1')).toBe('/icons/logo.png?a=1');
});

// An upload path wins over other addresses, wherever it stands in the list. Without one, a web
// address goes before other keys such as `odd`, and a proxy address is unpacked to the one inside
// it.
test.each([
  [
    ['https://home.example/api/proxy?url=https%3A%2F%2Fx.example%2F1.jpg'],
    'https://x.example/1.jpg',
  ],
  [
    ['https://home.example/api/proxy?url=x', 'HTTPS://home.example/base/uploads/a.jpg?v=2'],
    '/uploads/a.jpg',
  ],
  [['https://home.example/uploads/a.jpg', '/uploads/b.jpg'], '/uploads/b.jpg'],
  [['odd', 'https://x.example/1.jpg'], 'https://x.example/1.jpg'],
  [[], null],
])('the picture with the addresses %j gets the address %s back', async (keys, path) => {
  const { setImageMap, restoreCachedAssetUrl } = await load(true);
  // The key `other` belongs to another file and must never be returned.
  setImageMap({ other: 'file:///2', ...Object.fromEntries(keys.map((key) => [key, 'file:///1'])) });
  expect(restoreCachedAssetUrl('file:///1')).toBe(path);
});

test('the list of stored pictures is read only in its present form', async () => {
  const { loadImageMap, resolveAssetUrl } = await load(true);
  phone.meta.set('image_map', '{"/uploads/a.jpg":"file:///a"}');
  // Version 2 isn't the present 3, so the stored map is ignored although it can be read.
  phone.meta.set('image_cache_version', '2');
  await loadImageMap();
  expect(resolveAssetUrl('/uploads/a.jpg')).toBe('/uploads/a.jpg');
  phone.meta.set('image_cache_version', '3');
  await loadImageMap();
  expect(resolveAssetUrl('/uploads/a.jpg')).toBe('file:///a');
});

test('after a restart the session token is only in the secure store', async () => {
  const first = await load(true);
  const kept = first.setAuthToken('one');
  // The token counts at once, before the secure store has finished writing it.
  expect(first.getAuthToken()).toBe('one');
  await kept;
  await mirrored('auth_token', 'one');
  expect(JSON.stringify(localStorage)).not.toContain('one');

  // Loading again stands for a restart: memory is empty, but the stores are kept.
  const second = await load(true);
  expect(second.getAuthToken()).toBeNull();
  await second.loadAuthToken();
  expect(second.getAuthToken()).toBe('one');
  await second.setAuthToken(null);
  expect(phone.secrets.size).toBe(0);
  await mirrored('auth_token', '');
});

test('a token of an earlier version moves out of plain storage', async () => {
  localStorage.setItem('zv:authToken', 'old');
  const runtime = await load(true);
  await runtime.loadAuthToken();
  expect(runtime.getAuthToken()).toBe('old');
  expect(localStorage.getItem('zv:authToken')).toBeNull();
  expect([...phone.secrets.values()]).toEqual(['old']);
});

// An address with plain HTTP is explained only on a phone, whatever its case. An error that names
// cleartext is explained everywhere, and an empty message gets a general text.
test.each([
  [true, 'Failed to fetch', 'HTTP://home.lan', /^This build only allows HTTPS/],
  [true, 'Failed to fetch', 'https://home.lan', /^Failed to fetch$/],
  [false, 'Failed to fetch', 'http://home.lan', /^Failed to fetch$/],
  [false, 'Cleartext not permitted', 'http://home.lan', /^This build only allows HTTPS/],
  [true, '', 'https://home.lan', /^Could not reach server$/],
])('on a phone: %s. The error "%s" at %s is explained', async (isNative, message, url, shown) => {
  const { explainConnectError } = await load(isNative);
  expect(explainConnectError(new Error(message), url)).toMatch(shown);
});
