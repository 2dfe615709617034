// @vitest-environment jsdom
import { readFileSync } from 'node:fs';
import { beforeEach, expect, test, vi } from 'vitest';

const html = readFileSync(`${process.cwd()}/index.html`, 'utf8');
const scripts = [...html.matchAll(/<script>([^]*?)<\/script>/g)].map(([, script]) => script!);
/**
 * The script is found by the global that it mentions, so the test runs the code of the real page
 * and not a copy.
 */
const early = scripts.find((script) => script.includes('__ZV_ASKED__'))!;

const send = vi.fn<typeof fetch>();
const sent = () => send.mock.calls.map(([path]) => String(path).replace('/food/api/', ''));
/**
 * Tells for each request, in the order of sending, whether its signal has been aborted. An aborted
 * early request is one whose answer the app has given up.
 */
const isEnded = () => send.mock.calls.map(([, options]) => options!.signal!.aborted);

beforeEach(() => {
  // The app's modules keep state between calls. Each test imports them anew, as a fresh page
  // would.
  vi.resetModules();
  // One second before midnight on 5 March, since months count from 0. Only `Date` is faked, so
  // promises and timers run as usual.
  vi.useFakeTimers({ now: new Date(2026, 2, 5, 23, 59, 59), toFake: ['Date'] });
  localStorage.clear();
  location.hash = '';
  window.__ZV_CONFIG__ = { basePath: '/food' };
  send.mockReset().mockImplementation(async () => new Response('{}'));
  window.fetch = send;
});

/** Runs the page's inline script and then, after something has happened, the start of the app. */
async function start(meanwhile = () => {}): Promise<void> {
  // Runs the text as a function in the global scope, where it finds the `window` and
  // `localStorage` prepared above.
  new Function(early)();
  meanwhile();
  const { installRequestIdFetch } = await import('@/app/diagnostics');
  installRequestIdFetch();
  const { askFirstQuestions } = await import('./first-day');
  askFirstQuestions();
}

const EVERYBODY = ['auth/status', 'auth/me'];
const ALL = [...EVERYBODY, 'diary/2026-03-05'];

// The day is asked for only if the address opens the diary and nobody is known to be signed out.
// User management without a stored user id means signed out.
test.each([
  ['', {}, ALL],
  ['#/?from=home', { 'hv:userId': '7', 'zv:cachedUserMgmt': '1' }, ALL],
  ['', { 'zv:cachedUserMgmt': '0' }, ALL],
  ['#/foods', {}, EVERYBODY],
  ['', { 'zv:cachedUserMgmt': '1' }, EVERYBODY],
])('at "%s" with %j the page asks early all that its script wants', async (hash, stored, asked) => {
  location.hash = hash;
  for (const [key, value] of Object.entries(stored)) localStorage.setItem(key, value);
  await start();
  expect(sent()).toEqual(asked);
  // Nothing was asked twice and nothing was aborted, so the app took over the early requests.
  expect(isEnded()).not.toContain(true);
});

// Null stands for the questions of the next day: 59 + 9 seconds is eight seconds past midnight, so
// the diary of 6 March is asked for.
test.each([
  ['somebody else has signed in', () => localStorage.setItem('hv:userId', '8'), ALL],
  ['the computer has slept', () => vi.setSystemTime(new Date(2026, 2, 5, 23, 59, 59 + 9)), null],
])('if %s meanwhile, no early answer is used', async (_, meanwhile, again) => {
  await start(meanwhile);
  expect(sent()).toEqual([...ALL, ...(again ?? [...EVERYBODY, 'diary/2026-03-06'])]);
  // The three early requests are dropped and the three later ones stay.
  expect(isEnded()).toEqual([true, true, true, false, false, false]);
});

// Here the clock moves by one second only. The two questions about the person stay valid, and just
// the third, about the day, is replaced.
test('after midnight the new day is asked for, and the answer for the last one is dropped', async () => {
  await start(() => vi.setSystemTime(new Date(2026, 2, 6)));
  expect(sent()).toEqual([...ALL, 'diary/2026-03-06']);
  expect(isEnded()).toEqual([false, false, true, false]);
});

test('the phone’s app doesn’t ask the address that it was loaded from', () => {
  vi.stubGlobal('Capacitor', { isNativePlatform: () => true });
  new Function(early)();
  vi.unstubAllGlobals();
  expect(send).not.toHaveBeenCalled();
});
