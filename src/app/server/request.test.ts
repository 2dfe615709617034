/*
 * Runs `request` against small HTTP servers on this machine that are slow, silent, broken or
 * answer with an error, and checks what the caller gets and how `explain` words it. Only the last
 * test replaces `fetch` itself, to count what is sent. The tests share the module state of
 * `request` and `patience`, such as early answers and the time of the oldest open question. They
 * stub `localStorage` because the code under test reads it, for example for the second token of a
 * POST. Time limits are real, so the delays are chosen to lie clearly on one side of them.
 */
import { createServer, type ServerResponse } from 'node:http';
import type { AddressInfo } from 'node:net';
import { expect, onTestFinished, test, vi } from 'vitest';
import { explain } from './explain';
import { staysSilent } from './patience';
import { askAhead, request } from './request';

async function serverThat(answer: (response: ServerResponse) => void): Promise<string> {
  // Port 0 lets the system pick a free one.
  const server = createServer((_, response) => answer(response));
  await new Promise<void>((resolve) => server.listen(0, '127.0.0.1', resolve));
  // `close` alone would wait for open requests, and some of these servers never finish theirs.
  onTestFinished(() => void server.close().closeAllConnections());
  return `http://127.0.0.1:${(server.address() as AddressInfo).port}`;
}

test('a long answer may take its time on a slow line, but a silent server is given up', async () => {
  vi.stubGlobal('localStorage', { getItem: () => null });
  const slow = await serverThat((response) => {
    // Nine pieces at 100 ms each, and then the end, take about a second. That is longer than the
    // limit of 600 ms, but each piece starts the limit anew.
    const pieces = [...'[1,2,3,4]'];
    const timer = setInterval(() => {
      const piece = pieces.shift();
      if (piece) return response.write(piece);
      clearInterval(timer);
      response.end();
    }, 100);
  });
  expect(await request('GET', '/', { server: slow, timeout: 600 })).toEqual([1, 2, 3, 4]);

  // After three characters nothing follows, so the limit strikes 100 ms after the last piece, even
  // though an answer had begun.
  const stuck = await serverThat((response) => response.write('[1,'));
  await expect(request('GET', '/', { server: stuck, timeout: 100 })).rejects.toMatchObject({
    message: 'The server took too long to respond.',
    offline: true,
  });
});

test('a request that waits for earlier ones is not given up', async () => {
  vi.stubGlobal('localStorage', { getItem: () => null });
  const after = (ms: number) => serverThat((response) => setTimeout(() => response.end('[]'), ms));
  const [quick, slow] = [await after(400), await after(800)];
  // The slow answer comes after 800 ms, beyond its limit of 600. The quick one arrives at 400 ms
  // and was asked first, so it restarts the other's limit, which then ends at about 1000 ms.
  const ask = (server: string) => request('GET', '/', { server, timeout: 600 });
  expect(await Promise.all([ask(quick), ask(slow)])).toEqual([[], []]);
  // A request that got lost ends all the same.
  const lost = expect(ask(slow)).rejects.toMatchObject({ offline: true });
  // Here the slow request was asked first. An answer to a later request doesn't extend its limit,
  // so it ends at 600 ms.
  await Promise.all([lost, ask(quick)]);
});

test('what must not be done twice is sent again with the same id until an answer comes', async () => {
  vi.stubGlobal('localStorage', { getItem: () => null });
  const ids: unknown[] = [];
  const server = await serverThat((response) => {
    ids.push(response.req.headers['x-request-id']);
    // Requests one and three lose their connection, two and four are answered. So each call of
    // `ask` needs two attempts.
    if (ids.length % 2) response.destroy();
    else response.end('[]');
  });
  const ask = () => request('POST', '/', { server, once: true });
  await ask();
  await ask();
  const [first, again, next] = ids;
  // Both attempts of one call share an id. The second call asks for exactly the same, but gets a
  // new id because the first was forgotten with its answer.
  expect([first, next]).toEqual([again, expect.not.stringContaining(String(first))]);
});

test('a request ends with its task, also in a web view without AbortSignal.any', async () => {
  vi.stubGlobal('localStorage', { getItem: () => null });
  vi.spyOn(AbortSignal, 'any').mockImplementation(() => {
    throw new TypeError('AbortSignal.any is not a function');
  });
  const silent = await serverThat(() => {});
  const task = new AbortController();
  const asked = request('GET', '/', { server: silent, signal: task.signal });
  setTimeout(() => task.abort(), 50);
  await expect(asked).rejects.toMatchObject({ offline: true });
  // This signal is aborted already and will send no more events, so the request has to check its
  // state at the start.
  const { signal } = task;
  await expect(request('GET', '/', { server: silent, signal })).rejects.toMatchObject({
    offline: true,
  });
});

test('a broken connection is not explained in the browser’s own words', async () => {
  vi.stubGlobal('localStorage', { getItem: () => null });
  const broken = await serverThat((response) => response.destroy());
  const said = { message: 'Could not reach server', offline: true };
  await expect(request('GET', '/', { server: broken })).rejects.toMatchObject(said);
});

test('a request that may take minutes doesn’t make the server look silent', async () => {
  vi.stubGlobal('localStorage', { getItem: () => null });
  const busy = await serverThat(() => {});
  // The request is still open when the test ends and its server closes, so its failure must be
  // caught.
  const long = request('POST', '/', { server: busy, timeout: 600_000 }).catch(() => {});
  await new Promise((resolve) => setTimeout(resolve, 1100));
  // Had the long request counted, the 1000 ms of silence would be used up by now. As it doesn't,
  // the full second is left, and work of 100 ms is done in time.
  expect(await staysSilent(new Promise((resolve) => setTimeout(resolve, 100)))).toBe(false);
  void long;
});

// JSON with a reason is the server's own word, even with status 502. A 401 still counts as
// offline, because the session may be renewed. Pages that aren't JSON lose their status, except
// with 413 or from 500 up. A code that the catalogs lack leaves the server's sentence as it is.
test.each([
  [400, '{"error":"No such food."}', { status: 400, offline: false }, 'No such food.'],
  [502, '{"error":"Your watch is away."}', { status: 502, offline: false }, 'Your watch is away.'],
  [413, '<h1>Too large</h1>', { status: 413, offline: false }, /HTTP 413/],
  [401, '{"error":"Sign in first."}', { status: 401, offline: true }, 'Sign in first.'],
  [500, '{"error":"The disk is full."}', { status: 500, offline: false }, 'The disk is full.'],
  [502, '', { status: 502, offline: true }, /HTTP 502/],
  [401, '<h1>Hotel</h1>', { status: undefined, offline: true }, 'Could not reach server'],
  [200, '<h1>Hotel</h1>', { status: undefined, offline: true }, 'Could not reach server'],
  [404, 'Restarting', { status: undefined, offline: true }, 'Could not reach server'],
  [429, '{"error":"…","code":"server.too_many_attempts","values":{"seconds":5}}', {}, /in 5 s\.$/],
  [
    502,
    '{"error":"…","code":"kivo.errors.silent","values":{"host":"ai"}}',
    {},
    /model on ai can't/,
  ],
  [400, '{"error":"Said {later}.","code":"server.of_tomorrow"}', {}, 'Said {later}.'],
])(
  'the answer %i %s counts as a refusal only if the server itself sent it',
  async (status, text, error, said) => {
    vi.stubGlobal('localStorage', { getItem: () => null });
    const server = await serverThat((response) => response.writeHead(status).end(text));
    const failure = await request('GET', '/', { server }).catch((error) => error);
    expect(failure).toMatchObject(error);
    expect(explain(failure)).toMatch(said);
  },
);

test('an answer that was requested early is used once, and not after a change', async () => {
  let asked = 0;
  vi.stubGlobal('localStorage', { getItem: () => null });
  vi.stubGlobal('fetch', async () => new Response(String(++asked)));
  const ask = () => request('GET', '/api/auth/me');
  askAhead('/api/auth/me');
  // The early request got 1 and the first caller takes it, so the second caller has to send its
  // own.
  expect([await ask(), await ask()]).toEqual([1, 2]);
  askAhead('/api/auth/me');
  await request('POST', '/api/auth/logout');
  // The early answer was 3 and the POST got 4. The POST discarded the early one, so this is the
  // fifth request.
  expect(await ask()).toBe(5);
});
