/*
 * Runs a real server and sends requests to its two proxy routes, `/proxy` for products and
 * `/mealie/proxy` for recipes. Each test calls `open` for a server of its own; `faults` changes
 * what the food service answers, and `asked` counts the product requests that got through to it.
 * Answers that are too large come from `endless`, which speaks HTTP over a bare socket.
 */
import { once } from 'node:events';
import { createServer, type AddressInfo } from 'node:net';
import { gzipSync } from 'node:zlib';
import { expect, onTestFinished, test } from 'vitest';
import { MEALIE_TOKEN } from '../dev/services/recipes';
import { serve } from '../tests/support/serve';

async function open() {
  const server = await serve();
  onTestFinished(server.stop);
  const product = `${server.services.openFoodFacts}/api/v3/product/2000000010014`;
  const read = (url: string, more = '') =>
    server.anybody.send('GET', `/proxy?url=${encodeURIComponent(url)}${more}`);
  const asked = () => server.faults.requests.filter(({ path }) => path.startsWith('/api/v3/'));
  return { ...server, product, read, asked };
}

test('a product is asked for once a day, unless a fresh answer is wanted', async () => {
  const { product, read, asked } = await open();
  expect((await (await read(product)).json()).product.product_name).toBe('Skyr Natural');
  await read(product);
  expect(asked()).toHaveLength(1);
  await read(product, '&live=1');
  expect(asked()).toHaveLength(2);
});

// Both faulty answers are used once. The 503 keeps its status, while a page that isn't JSON
// becomes a 502 although it came with a 200. The last read gets the real product, so neither was
// kept.
test('a failed answer is passed on, but not stored', async () => {
  const { product, read, faults } = await open();
  faults.answer('GET /api/v3/product/:code', 503, { error: 'Busy' }, 1);
  expect((await read(product)).status).toBe(503);
  faults.answer('GET /api/v3/product/:code', 200, '<html>Sign in to the hotel</html>', 1);
  expect((await read(product)).status).toBe(502);
  expect((await read(product)).status).toBe(200);
});

test('the proxy reaches only food services, also by redirects and odd addresses', async () => {
  const { services, read, anybody } = await open();
  // The second and third begin with the text of an allowed address, so comparing beginnings isn't
  // enough. The third resolves to `/mealie/api/recipes`, outside `/off`.
  for (const url of [
    'http://127.0.0.1:1/',
    `${services.openFoodFacts}@127.0.0.1:1/`,
    `${services.openFoodFacts}/../mealie/api/recipes`,
    '',
  ])
    expect((await read(url)).status, url).toBe(403);

  const baseUrl = services.openFoodFacts.replace('/off', '/mealie');
  const recipes = (path: string) =>
    anybody.send('POST', '/mealie/proxy', { baseUrl, token: MEALIE_TOKEN, path });
  // This proves that address and token work, so the next two fail because of their paths.
  // `/mealie/api/../../off/search` would resolve to `/off/search`.
  expect((await (await recipes('/api/recipes')).json()).total).toBe(6);
  expect((await recipes('/api/../../off/search')).status).toBe(400);
  expect((await recipes('@127.0.0.1:1/api/')).status).toBe(400);
});

/** Starts a server that repeats these bytes without end, and returns its address. */
async function endless(head: string, body: Buffer) {
  const recipes = createServer((socket) => {
    const goOn = () => {
      // `write` returns false once the buffer is full, which ends the loop until `drain` starts it
      // again.
      while (socket.write(body));
    };
    // The proxy may hang up in the middle of an answer. Without a listener, the socket's error
    // would end the test process.
    socket.on('error', () => {}).on('drain', goOn);
    socket.once('data', () => {
      socket.write(head);
      goOn();
    });
  });
  recipes.listen(0, '127.0.0.1');
  onTestFinished(() => void recipes.close());
  await once(recipes, 'listening');
  return `http://127.0.0.1:${(recipes.address() as AddressInfo).port}`;
}

/**
 * The blank line that ends the head is left to each case, so that it can add headers. No length is
 * announced, so only counting shows that an answer is too large.
 */
const head = 'HTTP/1.1 200 OK\r\nContent-Type: application/json\r\n';
test.each([
  ['that never ends', head + '\r\n', Buffer.alloc(2 ** 20, '1')],
  // 64 MB of spaces are sent as 64 kB.
  ['that is packed', `${head}Content-Encoding: gzip\r\n\r\n`, gzipSync(Buffer.alloc(2 ** 26, ' '))],
])('the proxy refuses an answer %s', async (_, head, body) => {
  const { anybody } = await open();
  const asked = { baseUrl: await endless(head, body), token: 'x', path: '/api/recipes' };
  const answer = await anybody.send('POST', '/mealie/proxy', asked);
  expect(answer.status).toBe(502);
  expect((await answer.json()).error).toContain('sent more than 20 MB');
});

test('only few large answers are stored', async () => {
  const { product, read, faults, asked } = await open();
  faults.answer('GET /api/v3/product/:code', 200, { notes: 'x'.repeat(16_000_000) });
  // The first product is read again after the second. If both were kept, the service would be
  // asked only twice.
  for (const code of ['', '1', '']) await (await read(product + code)).arrayBuffer();
  expect(asked()).toHaveLength(3);
});
