/*
 * Runs the real index.html in jsdom and checks what its inline scripts do before the app's modules
 * load: colours, base path, marks for the device, the message for old browsers and the removal of
 * service workers in the Android app. `open` builds a browser from a short description and returns
 * its window, from which the tests read the result. Nothing is shared between the tests but the
 * text of the page.
 */
import { readFileSync } from 'node:fs';
import { JSDOM } from 'jsdom';
import { expect, test, vi } from 'vitest';

const html = readFileSync(new URL('../../index.html', import.meta.url), 'utf8');

/**
 * What differs from a fresh, current browser with light colours. `kept` is its local storage and
 * `worker` the address of the script that controls the page.
 */
interface Browser {
  kept?: Record<string, string>;
  dark?: boolean;
  worker?: string;
  config?: { basePath: string };
  agent?: string;
  touchPoints?: number;
  homeScreen?: boolean;
  language?: string;
  isOld?: boolean;
}

/** Returns the page as its inline scripts leave it, before any module runs. */
function open({ kept = {}, dark = false, worker, config, ...device }: Browser) {
  const { window } = new JSDOM(html, {
    url: 'https://home.example/food/',
    runScripts: 'dangerously',
    // The inline scripts run while the page is parsed, so all they read must be in place before
    // that.
    beforeParse(window) {
      for (const [key, value] of Object.entries(kept)) window.localStorage.setItem(key, value);
      const has = (name: string, value: unknown) =>
        Object.defineProperty(window.navigator, name, { value });
      has('serviceWorker', { controller: worker ? { scriptURL: worker } : null });
      has('maxTouchPoints', device.touchPoints ?? 0);
      has('standalone', device.homeScreen);
      if (device.agent) has('userAgent', device.agent);
      if (device.language) has('language', device.language);
      // Without this method the page takes the browser for one that is too old. Each JSDOM has its
      // own `Array`, so other tests keep theirs.
      if (device.isOld) Reflect.deleteProperty(window.Array.prototype, 'toSorted');
      // jsdom has no `matchMedia`. This one gives the same answer to every query.
      window.matchMedia = () => ({ matches: dark }) as MediaQueryList;
      if (config) window.__ZV_CONFIG__ = config;
    },
  });
  return window;
}

// The most specific key wins: a user's choice on one server goes before the same user's general
// choice. In the key, the server's address has lost its scheme and last slash, and its colon has
// become a hyphen.
test.each([
  ['a fresh device at night', {}, true, 'dark'],
  ['a fresh device by day', {}, false, 'light'],
  ['dark chosen', { hv_appearance: '"dark"' }, false, 'dark'],
  [
    'the choice of who is signed in',
    { 'hv:userId': '7', hv_u7_appearance: '"light"' },
    true,
    'light',
  ],
  [
    'their choice on this server',
    {
      'hv:userId': '7',
      'zv:serverUrl': 'HTTP://192.168.1.20:81/',
      'hv_u7@192.168.1.20-81_appearance': '"dark"',
      hv_u7_appearance: '"light"',
    },
    false,
    'dark',
  ],
])('the first screen’s colours follow %s', (_, kept, dark, theme) => {
  const { document } = open({ kept, dark });
  expect(document.documentElement.dataset.theme).toBe(theme);
  expect(document.querySelector('#theme-color-meta')?.getAttribute('content')).toBe(
    theme === 'dark' ? '#0A0B0F' : '#F5F7FA',
  );
});

// The path is what stands before `/sw.js` in the worker's address, so a worker at the root gives
// an empty string. A path that the server has told goes first, and without either there is none.
test.each([
  [{ worker: 'https://home.example/food/sw.js' }, '/food'],
  [{ worker: 'https://home.example/sw.js' }, ''],
  [{ worker: 'https://home.example/food/sw.js', config: { basePath: '/told' } }, '/told'],
  [{}, undefined],
])('%j gives the base path %j', (browser, basePath) => {
  expect(open(browser).__ZV_CONFIG__?.basePath).toBe(basePath);
});

// An iPad can call itself a Macintosh, so the touch points decide: 5 mean iOS, 0 a computer.
test.each([
  [{ agent: 'iPhone', homeScreen: true }, 'ios-home-screen ios'],
  [{ agent: 'Macintosh', touchPoints: 5 }, 'ios'],
  [{ agent: 'Macintosh' }, ''],
])('%j is marked "%s"', (device, classes) => {
  expect(open(device).document.documentElement.className).toBe(classes);
});

// A language without its own text, such as Polish here, gets the English one.
test.each([
  [
    { isOld: true, language: 'de-AT' },
    'de',
    /zu alt .* Chrome 111, Firefox 121 oder Safari 16\.4\./,
  ],
  [{ isOld: true, language: 'pl' }, 'en', /too old .* Chrome 111, Firefox 121, Safari 16\.4 or/],
])('%j is told what to use', (device, language, sentence) => {
  const text = open(device).document.querySelector<HTMLElement>('body > p');
  expect(text?.textContent).toMatch(sentence);
  expect(text?.lang).toBe(language);
});

test('a browser that can run the app is told nothing', () =>
  expect(open({}).document.querySelector('body > p')).toBeNull());

test('in the Android app no service worker runs, not even an old one', async () => {
  const unregister = vi.fn();
  const register = vi.fn();
  const workers = { register, getRegistrations: async () => [{ unregister }] };
  new JSDOM(html, {
    url: 'https://localhost/',
    runScripts: 'dangerously',
    beforeParse(window) {
      Object.defineProperty(window.navigator, 'serviceWorker', { value: workers });
      Object.assign(window, {
        Capacitor: { isNativePlatform: () => true },
        matchMedia: () => ({ matches: false }),
      });
    },
  });
  // The list of registrations arrives through a promise, after the constructor has returned.
  await vi.waitFor(() => expect(unregister).toHaveBeenCalledOnce());
  // The page has replaced `register` on this very object, so the call no longer reaches the mock.
  await workers.register('sw.js');
  expect(register).not.toHaveBeenCalled();
});
