/*
 * Checks that `importWhenHere` runs an import only after its files could be fetched, and that
 * `loadPatiently` tries again by itself. The browser's name, `fetch` and the timers are replaced,
 * so nothing here needs a server.
 */
import { expect, test, vi } from 'vitest';
import { importWhenHere, loadPatiently } from './scripts';

const FILES = ['./Sheet.js', './Field.js'];
// Names Firefox and has no service worker, so the files are fetched first and nothing is
// preloaded, which would need a `document`.
vi.stubGlobal('navigator', { userAgent: 'Firefox/140.0' });
const IMPORTER = 'https://home.example/food/assets/index.js';

test('in Firefox a script is imported only when all its files have arrived', async () => {
  let answer = (_address: string) => Promise.reject<Response>(new TypeError('Failed to fetch'));
  vi.stubGlobal('fetch', (address: string) => answer(address));
  const load = vi.fn(async () => 'a sheet');
  const open = () => importWhenHere(load, FILES, IMPORTER);

  await expect(open()).rejects.toMatchObject({ isOutdated: false });
  // Some proxies answer like this while the server is away. The page must not be reloaded then.
  answer = async () => new Response('', { status: 404 });
  await expect(open()).rejects.toMatchObject({ isOutdated: false });
  // The page answers but its script is gone, so the server must have a newer page.
  answer = async (address) => new Response('', { status: address === './' ? 200 : 404 });
  await expect(open()).rejects.toMatchObject({ isOutdated: true });
  expect(load).not.toHaveBeenCalled();

  // Failed fetches weren't remembered, so the same files are asked for again.
  answer = async () => new Response('code');
  expect(await open()).toBe('a sheet');
});

test('what nobody has tapped comes by itself after a lost answer', async () => {
  vi.useFakeTimers();
  const load = vi.fn(async () => 'a part').mockRejectedValueOnce(new TypeError('Failed to fetch'));
  const part = loadPatiently(load);
  await vi.advanceTimersByTimeAsync(5000);
  expect(await part).toBe('a part');
});
