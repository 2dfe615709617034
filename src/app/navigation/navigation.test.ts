/*
 * Tests the lookup of screens, the back button, links that open the app, and going back. History,
 * location and the platform calls are replaced, so nothing really navigates and the tests read the
 * effects from the mocks. The toasts, the back handlers and the time of the last press live in
 * modules and outlast a single test.
 */
import { beforeEach, expect, test, vi } from 'vitest';
import { get } from 'svelte/store';
import { toasts } from '@/app/notices';
import {
  findScreen,
  followLink,
  navigateBack,
  pressBack,
  registerBackHandler,
  type Screen,
} from '.';

/**
 * Vitest moves `vi.mock` above the imports, so the mocks must be hoisted too, or they wouldn't
 * exist yet when the factories run.
 */
const { exitApp, closeBrowser } = vi.hoisted(() => ({ exitApp: vi.fn(), closeBrowser: vi.fn() }));
vi.mock('@/platform/lifecycle', () => ({ exitApp }));
vi.mock('@/platform/browser', () => ({ closeBrowser }));

const back = vi.fn();
const lastToast = () => get(toasts).at(-1);

beforeEach(() => {
  vi.useFakeTimers();
  vi.stubGlobal('history', { back });
  vi.stubGlobal('location', { hash: '' });
});

const load = () => Promise.reject(new Error('not opened here'));
const screens: Screen[] = [
  { path: '/', load },
  { path: '/foods', load },
  { path: '/foods/edit', param: 'id', load },
  { path: '/settings', param: 'section', load },
];

// A parameter keeps its capitals, while the path is compared in lower case. "%E0" alone can't be
// decoded, so the section is undefined, which `toEqual` treats as absent. "/settings/updates/more"
// has one segment too many: its parent "/settings/updates" is no screen, so the first one is
// shown.
test.each([
  ['/', '/', {}],
  ['/foods', '/foods', {}],
  ['/foods/edit', '/foods/edit', {}],
  ['/foods/edit/-12', '/foods/edit', { id: '-12' }],
  ['/Settings/Import%20Export/', '/settings', { section: 'Import Export' }],
  ['/settings/%E0', '/settings', {}],
  ['/foods/other', '/', {}],
  ['/settings/updates/more', '/', {}],
])('%s shows %s', (path, screen, params) => {
  const place = findScreen(screens, path);
  expect(place.screen.path).toBe(screen);
  expect(place.params).toEqual(params);
});

test('the back button closes what is on top, then goes back, then leaves the app at the second press', () => {
  const closed: string[] = [];
  const leaveSheet = registerBackHandler(() => closed.push('sheet'));
  // Unregisters itself and then throws. The error is caught and the press still counts as handled,
  // so the second press reaches the sheet.
  const leaveDialog = registerBackHandler(() => {
    closed.push('dialog');
    leaveDialog();
    throw new Error('while closing');
  });
  vi.spyOn(console, 'warn').mockReturnValue();
  pressBack(true);
  pressBack(true);
  expect(closed).toEqual(['dialog', 'sheet']);

  // The sheet stays registered after closing until this call. The second call must remove nothing,
  // although the entry is already gone.
  leaveSheet();
  leaveSheet();
  pressBack(true);
  expect(back).toHaveBeenCalledOnce();

  // The press after 2500 ms comes too late for the limit of 2000, so it counts as a new first
  // press. The one 1000 ms after that leaves the app.
  pressBack(false);
  expect(lastToast()?.message).toBe('Tap again to exit');
  vi.advanceTimersByTime(2500);
  pressBack(false);
  expect(exitApp).not.toHaveBeenCalled();
  vi.advanceTimersByTime(1000);
  pressBack(false);
  expect(exitApp).toHaveBeenCalledOnce();
});

test.each([
  ['withings=connected', 'Withings connected!', '/wellness'],
  ['google_health=connected', 'Google Health connected!', '/wellness'],
  ['garmin=error', 'Authorization failed', '/wellness'],
  ['fitbit=error&msg=Not%20now', 'Not now', '/wellness'],
  ['fitbit=other', undefined, ''],
])('a link back with the result %s shows its message', async (query, message, hash) => {
  // An earlier case may have left a toast, so the case without a message checks that the last one
  // is still the same.
  const before = lastToast();
  const signIn = vi.fn();
  vi.spyOn(console, 'log').mockReturnValue();
  await followLink(`zelvora://wellness?${query}`, signIn);
  expect(closeBrowser).toHaveBeenCalled();
  expect(location.hash).toBe(hash);
  if (message) expect(lastToast()?.message).toBe(message);
  else expect(lastToast()).toBe(before);
  expect(signIn).not.toHaveBeenCalled();
});

test('the result of a sign-in is passed on, and never logged', async () => {
  const log = vi.spyOn(console, 'log').mockReturnValue();
  const signIn = vi.fn();
  // `URL` keeps capitals in the host of a scheme it doesn't know, so `followLink` has to lower
  // them itself to recognize the sign-in.
  await followLink('zelvora://OIDC-Callback?code=s3cret', signIn);
  expect(signIn.mock.calls[0]?.[0].get('code')).toBe('s3cret');
  expect(JSON.stringify(log.mock.calls)).toContain('oidc-callback');
  expect(JSON.stringify(log.mock.calls)).not.toContain('s3cret');
});

test.each([
  [1, 'opened by its address: the diary follows', ['#/'], []],
  [3, 'reached from another', [], [-1]],
])('without `navigation`, after %d pages, the screen was %s', async (length, _, replaced, gone) => {
  const replace = vi.fn();
  const go = vi.fn();
  // An empty window has no `navigation`, so `goBack` counts `history.length - 1` screens behind: 0
  // for one page, which is fewer than the 1 step wanted, and 2 for three pages.
  vi.stubGlobal('window', {});
  vi.stubGlobal('history', { length, go });
  vi.stubGlobal('location', { replace });
  await navigateBack();
  expect([replace.mock.calls.flat(), go.mock.calls.flat()]).toEqual([replaced, gone]);
});
