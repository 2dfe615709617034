// @vitest-environment jsdom
// @vitest-environment-options { "url": "https://me/diary" }
import { beforeEach, expect, test, vi } from 'vitest';

/**
 * Hoisted because the mock below is set up before the imports run. The tests change this object to
 * turn the page into a phone with a server.
 */
const runtime = vi.hoisted(() => ({ isNative: false, getServerUrl: () => '' }));
vi.mock('../runtime', () => runtime);

const send = vi.fn<typeof fetch>();
const warn = vi.fn();
const debug = vi.fn();
/**
 * Reads the id from the options that reached the real `fetch`; a request that was passed on
 * untouched gives null.
 */
const sentId = () => new Headers(send.mock.lastCall![1]?.headers).get('X-Request-ID');

beforeEach(async () => {
  // The module remembers that it is installed. A fresh copy for each test wraps the new `send`;
  // the old one would return early and leave it bare.
  vi.resetModules();
  localStorage.clear();
  send.mockReset().mockResolvedValue(new Response());
  vi.spyOn(console, 'warn').mockImplementation(warn);
  vi.spyOn(console, 'debug').mockImplementation(debug);
  Object.assign(runtime, { isNative: false, getServerUrl: () => '' });
  window.fetch = send;
  (await import('./request-ids')).installRequestIdFetch();
});

test.each([
  ['/api/foods', true],
  ['/base/api/foods', true],
  ['/icons/api.png', false],
  ['https://elsewhere/api/x', false],
  ['https://home/base/api/diary/2024-03-05', true],
  ['https://home/other/api/x', false],
])('a request to %s has an id: %s', async (address, has) => {
  Object.assign(runtime, { isNative: true, getServerUrl: () => 'https://home/base' });
  await fetch(address);
  expect(!!sentId()).toBe(has);
});

// An id may have 128 characters, so 129 is one too many. An id that breaks the rules is replaced,
// not refused.
test.each([
  ['my-id.1', true],
  ['with space', false],
  ['x'.repeat(129), false],
])('a given request id %j stays: %s', async (id, stays) => {
  await fetch(new Request('https://me/api/foods', { headers: { 'X-Request-ID': id } }));
  expect(sentId() === id).toBe(stays);
  expect(sentId()).toMatch(/^[A-Za-z0-9._:-]{1,128}$/);
});

test('refused and failed requests are logged, and successful ones only in detailed mode', async () => {
  // The line has the path without the query, so what was searched for stays out of the log.
  await fetch('/api/foods?q=secret');
  expect(debug).not.toHaveBeenCalled();
  localStorage.setItem('zv:verboseLogging', '1');
  await fetch('/api/foods?q=secret');
  expect(debug.mock.lastCall![0]).toMatch(
    /^\[http\] request_id=\S+ GET \/api\/foods → 200 \(\d+ms\)$/,
  );

  // An id in the answer takes the place of the sent one in the line, and the invitation's code is
  // masked.
  send.mockResolvedValue(
    new Response(null, { status: 404, headers: { 'X-Request-ID': 'theirs' } }),
  );
  await fetch('/api/auth/invites/abc123', { method: 'delete' });
  expect(warn.mock.lastCall![0]).toMatch(
    /^\[http\] request_id=theirs DELETE \/api\/auth\/invites\/••• → 404/,
  );

  // A failed request is logged, but the caller still gets the error.
  send.mockRejectedValue(new TypeError('Failed to fetch'));
  await expect(fetch('/api/foods')).rejects.toThrow('Failed to fetch');
  expect(warn.mock.lastCall![0]).toMatch(/ → failed \(\d+ms\): Failed to fetch$/);
});
