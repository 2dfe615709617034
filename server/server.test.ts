/*
 * Tests the server from outside, over HTTP, from its start to its end. Most tests start one with
 * `serve`, talk to it through the clients that this returns, and stop it at the end. The test of
 * signals instead runs `server/main.ts` as a process of its own, because it has to be killed.
 * `raw` and plain sockets send what `fetch` would not, such as half a body. Some tests also watch
 * `console.error`, to show that requests which are merely bad leave the log empty.
 */
import { spawn } from 'node:child_process';
import { once } from 'node:events';
import { request, type IncomingMessage } from 'node:http';
import { mkdtemp, rm, writeFile } from 'node:fs/promises';
import { connect } from 'node:net';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { text } from 'node:stream/consumers';
import { expect, test, vi } from 'vitest';
import { pause } from '@/platform/pause';
import { Client, serve } from '../tests/support/serve';
import { openDatabase, Sql } from './database';
import { parseJson } from './input';
import { takeOutPictures } from './uploads';

/**
 * What `raw` sends. Without `body` the request is empty, and `headers` can replace the JSON
 * content type that `raw` sets.
 */
interface Asked {
  method?: string;
  headers?: Record<string, string>;
  body?: string;
  /** Whether more of the body is still to come. */
  goesOn?: boolean;
}
/** Sends a request as it is. `fetch` would correct its mistakes. */
async function raw(url: string, { method, headers, body = '', goesOn }: Asked = {}) {
  const [, hostname, port, path] = /^http:..(.*?):(\d+)(.*)$/.exec(url)!;
  const json = { 'Content-Type': 'application/json' };
  const asking = request({ hostname, port, path, method, headers: { ...json, ...headers } });
  // Without `end` the server knows that more is to come. An answer then proves that it did not
  // wait for the whole body.
  if (goesOn) asking.write(body);
  else asking.end(body);
  const [answer] = (await once(asking, 'response')) as [IncomingMessage];
  const said = await text(answer);
  // Closes the connection of a request that was never ended, which would otherwise stay open.
  asking.destroy();
  return { status: answer.statusCode, type: answer.headers['content-type'], text: said };
}

test.each([
  ['SIGKILL', null],
  ['SIGTERM', 0],
] as const)('everything that the server has confirmed is there after %s', async (signal, code) => {
  const folder = await mkdtemp(join(tmpdir(), 'zelvora-'));
  const start = async () => {
    // Port 0 lets the system choose a free one, so the address has to be read from the first
    // output of the child.
    const env = { ...process.env, DATA_DIR: folder, PORT: '0' };
    const child = spawn(process.execPath, ['--import', 'tsx', 'server/main.ts'], { env });
    const [line] = await once(child.stdout, 'data');
    return { child, client: new Client(String(line).match(/http\S+/)![0]) };
  };
  const first = await start();
  const answered: string[] = [];
  // Listens before anything is written, because the process may end before the writers do.
  const killed = once(first.child, 'exit');
  // Writes without end until a request fails because the server is gone. An id is noted only after
  // its answer, so `answered` has exactly what the server confirmed.
  const writing = async (writer: number) => {
    for (let n = 0; ; n += 1) {
      const uuid = `${writer}-${n}`;
      await first.client.put('/diary/2026-03-05', { items: [{ uuid }] });
      answered.push(uuid);
      // Three writers share the list, but ids are added one at a time, so the length is 30 once
      // and the signal is sent once.
      if (answered.length === 30) first.child.kill(signal);
    }
  };
  // Each writer ends with a rejection, which is expected here. `Promise.all` would fail the test.
  await Promise.allSettled([1, 2, 3].map(writing));
  // Node reports the code null for a process that a signal has killed. 0 means that the server
  // handled SIGTERM and ended by itself.
  expect((await killed)[0]).toBe(code);
  // A server that is asked to end leaves everything in one file, which people may copy alone.
  if (signal === 'SIGTERM') await rm(join(folder, 'server.db-wal'), { force: true });

  const second = await start();
  const { items } = await second.client.get('/diary/2026-03-05');
  const stored = items.map(({ uuid }: { uuid: string }) => uuid);
  // After SIGKILL there may be more than was confirmed: each of the three writers can have one
  // change that was stored but not answered.
  expect(stored).toEqual(expect.arrayContaining(answered));
  // A server that is asked to end answers open requests. Otherwise clients would send their
  // changes again.
  if (signal === 'SIGTERM') expect(stored).toHaveLength(answered.length);
  second.child.kill();
  await once(second.child, 'exit');
  await rm(folder, { recursive: true });
});

test('the page and everything else are served under a base path', async () => {
  const server = await serve('/food');
  await writeFile(join(server.folder, 'index.html'), '<head></head>');
  const home = new URL(server.anybody.url).origin;
  // Asks for the address without the base path. `fetch` follows the redirect, so `page.url` is
  // where it ended up.
  const page = await fetch(home);
  expect(new URL(page.url).pathname).toBe('/food/');
  expect(await page.text()).toMatch(/^<head><script>.*"basePath":"\/food"/);
  expect(await server.anybody.get('/auth/status')).toMatchObject({ sync_version: 2 });
  // The encoded slash keeps `fetch` from resolving the two dots itself, so the server receives
  // them.
  expect((await fetch(`${home}/food/%2e%2e%2fserver.db`)).status).toBe(404);
  // If a proxy kept this, the page could never come back to its old path: its worker would end itself.
  const lastWorker = await fetch(`${home}/worker.js`);
  expect(lastWorker.headers.get('cache-control')).toBe('no-cache');
  await server.stop();
});

test('no answer can be shown in another site’s frame or be taken for another type of file', async () => {
  const { anybody, stop, folder } = await serve();
  await writeFile(join(folder, 'index.html'), '<head></head>');
  // The paths cover the page, a path that does not exist, the API with and without a match, and a
  // missing upload, because errors need these headers too.
  for (const path of ['/', '/index.html', '/nowhere', '/api/auth/status', '/api/x', '/uploads/x']) {
    const { headers } = await fetch(anybody.url + path);
    expect(Object.fromEntries(headers), path).toMatchObject({
      'content-security-policy': expect.stringContaining("frame-ancestors 'none'"),
      'x-content-type-options': 'nosniff',
      'x-frame-options': 'DENY',
    });
    // These headers would break something.
    const harmful = /strict-transport|referrer-policy|cross-origin/;
    expect([...headers.keys()].filter((name) => harmful.test(name))).toEqual([]);
  }
  await stop();
});

test('the page keeps its policy when the browser asks whether it has changed', async () => {
  const { anybody, stop, folder } = await serve();
  await writeFile(join(folder, 'index.html'), '<head><script>1 + 1</script></head>');
  const ask = (headers = {}) => fetch(`${anybody.url}/`, { headers });
  const policyOf = ({ headers }: Response) => headers.get('content-security-policy');
  const first = await ask();
  // Two digests are expected: one for the script in the file above, and one for the script with
  // the settings that the server puts into the head.
  expect(policyOf(first)).toMatch(/^script-src 'self' 'wasm-unsafe-eval'( 'sha256-[^']+='){2};/);
  // A browser that gets a 304 updates the headers of its stored page from it. A different policy
  // there would no longer fit the scripts of that page.
  const again = await ask({ 'If-None-Match': first.headers.get('etag') });
  expect([again.status, policyOf(again)]).toEqual([304, policyOf(first)]);
  await stop();
});

test('without accounts the server answers only to names that no stranger can own', async () => {
  const { anybody, signUp, stop } = await serve();
  const read = async (headers: Record<string, string>) =>
    (await raw(`${anybody.url}/api/foods`, { headers })).status;
  const own = ['localhost:80', '192.168.1.5', '[fd00::5]:4280', 'kitchen', 'kitchen.home.arpa'];
  for (const Host of [...own, 'Kitchen.local', 'kitchen.lan', 'kitchen.internal'])
    expect([Host, await read({ Host })]).toEqual([Host, 200]);
  // The middle two begin like a local name or an address but end in a public domain, so a check of
  // the beginning alone would let them in. The last one differs from a local name by its final
  // dot.
  for (const Host of ['evil.example', 'local.evil.example', '1.2.3.4.evil.example', 'evil.local.'])
    expect([Host, await read({ Host })]).toEqual([Host, 403]);
  // A proxy has a name of its own for this server.
  expect(await read({ 'X-Forwarded-Host': 'evil.example' })).toBe(403);

  const headers = { Host: 'food.example:8443' };
  const page = await raw(`${anybody.url}/`, { headers });
  expect(page).toMatchObject({ status: 403, type: expect.stringContaining('text/html') });
  expect(page.text).toContain('ALLOWED_HOSTS=food.example npm start');
  // The server is already running, so this also shows that the variable is read while it runs. The
  // name is listed without its port and still matches `food.example:8443`.
  vi.stubEnv('ALLOWED_HOSTS', 'diary.example, food.example');
  expect(await read(headers)).toBe(200);
  vi.unstubAllEnvs();

  await signUp('Anna');
  // Once there is an account, the same name gets 401 instead of 403: now the session decides, not
  // the name.
  expect(await read(headers)).toBe(401);
  await stop();
});

test('nonsensical requests are refused as JSON, and leave nothing in the log', async () => {
  const log = vi.spyOn(console, 'error');
  const { anybody, stop } = await serve();
  // Builds nested lists: `deep(3)` is `[[[]]]`.
  const deep = (levels: number) => JSON.parse('['.repeat(levels) + ']'.repeat(levels));
  // This is the last moment that a JavaScript `Date` can hold. Adding even a millisecond gives an
  // invalid date.
  const far = '+275760-09-13T00:00:00.000Z';
  const nonsense: [number, string, string, unknown?][] = [
    [404, 'GET', '/nothing'],
    [404, 'GET', '/foods/%'],
    [400, 'GET', '/foods\\1'],
    [400, 'PUT', '/settings', { key: 'theme', value: deep(2000) }],
    [400, 'PUT', '/diary/2026-03-05', { notes: 'x', client_now: far }],
    [400, 'PUT', '/diary/2026-03-05/completion', { completed: true, at: far }],
  ];
  for (const [status, method, path, sent] of nonsense) {
    // Without `sent`, `JSON.stringify` returns undefined, so `raw` uses its default and sends an
    // empty body.
    const asked = { method, body: JSON.stringify(sent) };
    const { text, ...answer } = await raw(`${anybody.url}/api${path}`, asked);
    expect([path, answer]).toEqual([path, { status, type: 'application/json' }]);
    expect(JSON.parse(text).error).toEqual(expect.any(String));
  }
  expect((await raw(`${anybody.url}/%`)).status).toBe(400);
  expect(log).not.toHaveBeenCalled();
  await stop();
});

test('a phone that loses its network while it sends leaves nothing in the log', async () => {
  const log = vi.spyOn(console, 'error').mockReturnValue();
  const { anybody, stop } = await serve();
  const { host, port, origin } = new URL(anybody.url);
  // Promises 99 bytes, of which `sendHalf` sends only 8, so the server keeps waiting for the rest.
  const head = ['POST /api/foods HTTP/1.1', `Host: ${host}`, 'Content-Length: 99'];
  const again = { Origin: origin, 'X-Request-ID': 'bread' };
  const ids = Object.entries(again).map((header) => header.join(': '));
  const sendHalf = async () => {
    // A socket without a listener for errors would end the test run when the connection breaks.
    const socket = connect(Number(port), '127.0.0.1').on('error', () => {});
    socket.write([...head, ...ids, '', '{"name":'].join('\r\n'));
    await pause(300);
    return socket;
  };
  // Resets the connection instead of closing it in order, as when a network disappears.
  (await sendHalf()).resetAndDestroy();
  await pause(300);
  // The server may hear of it only when the phone sends the same again.
  await sendHalf();
  // Has the same `X-Request-ID` as the two halves. It has to succeed although the second half is
  // still open.
  expect((await anybody.send('POST', '/foods', { name: 'Bread' }, again)).status).toBe(200);
  expect(log.mock.calls).toEqual([]);
  log.mockRestore();
  await stop();
});

test('no request may be longer than what the app sends there', async () => {
  const { anybody, signUp, stop } = await serve();
  const anna = await signUp('Anna');
  const begin = async (path: string, bytes: number, { headers } = anybody) => {
    // The test's own log of requests would wait for the end of any JSON.
    const sent = { 'Content-Type': 'text/plain', ...headers };
    // The body is left open, so each status has to come before the request is complete.
    const asked = { method: 'POST', headers: sent, body: ' '.repeat(bytes), goesOn: true };
    return (await raw(`${anybody.url}/api${path}`, asked)).status;
  };
  // Anna's account exists by now, and `anybody` has no session. The refusal comes after a single
  // byte, before the rest is read.
  expect(await begin('/sync/push', 1)).toBe(401);
  expect(await begin('/auth/login', 3 * 2 ** 20)).toBe(413);
  expect(await begin('/sync/push', 51 * 2 ** 20, anna)).toBe(413);
  const toImport = new Blob([' '.repeat(51 * 2 ** 20)]);
  const importing = { method: 'POST', headers: anna.headers, body: toImport };
  // The same 51 MiB that were too long for `/sync/push` pass the limit here. The answer is 400
  // because spaces are no data to import.
  expect((await fetch(`${anybody.url}/api/data/import`, importing)).status).toBe(400);
  await stop();
});

test('a text of nothing but brackets is refused before it fills the memory', () => {
  // The text has only about 12 MB, but parsing it would create four million objects.
  expect(() => parseJson(`[${'{},'.repeat(4_000_000)}{}]`)).toThrow('too large');
});

test('nobody can keep the server busy with a huge list or setting', async () => {
  // `list(3)` is `{"foodList":[{},{},{}]}`. The last element is written apart, because JSON allows
  // no comma after it.
  const list = (length: number) => `{"foodList":[${'{},'.repeat(length - 1)}{}]}`;
  expect(() => parseJson(list(200_001))).toThrow('too large');
  expect(parseJson(list(200_000))).toBeTruthy();
  const { anybody, stop } = await serve();
  const save = async (length: number) =>
    (await anybody.send('PUT', '/settings', { key: 'theme', value: 'x'.repeat(length) })).status;
  // The limit lies somewhere between these two lengths, which are only 1,000 characters apart.
  expect([await save(4_999_000), await save(5_000_000)]).toEqual([200, 413]);
  await stop();
});

test('the content of a picture decides its type, and it shows without a session', async () => {
  const server = await serve();
  const upload = async (content: BlobPart, name: string) => {
    const body = new FormData();
    body.set('file', new File([content], name));
    return fetch(`${server.anybody.url}/api/upload`, { method: 'POST', body });
  };
  const png = Buffer.from('89504e470d0a1a0a0000', 'hex');
  const { url } = await (await upload(png, 'photo.html')).json();
  // The ending comes from the content, although the file was sent as `photo.html`.
  expect(url).toMatch(/^\/uploads\/\d{13}-[0-9a-f]{16}\.png$/);
  const shown = await fetch(server.anybody.url + url);
  expect(shown.headers.get('content-type')).toBe('image/png');
  expect(Buffer.from(await shown.arrayBuffer())).toEqual(png);
  expect((await upload('<script>alert(1)</script>', 'photo.png')).status).toBe(400);
  // Zeros are no picture either, but the answer is 413 and not 400, so the size is judged first.
  expect((await upload(Buffer.alloc(16 * 2 ** 20), 'photo.png')).status).toBe(413);
  await server.stop();
});

test('a photo that two tabs send at the same time is stored once', async () => {
  const { anybody, stop } = await serve();
  // The sender chooses the name, so all three uploads aim at the same file.
  const address = '/uploads/1767225600000-0123456789abcdef.gif';
  // About 4 MiB, so that the uploads take long enough to overlap.
  const photo = `GIF89a${'.'.repeat(2 ** 22)}`;
  async function upload() {
    const body = new FormData();
    body.set('file', new File([photo], 'photo.gif'));
    body.set('name', address.slice('/uploads/'.length));
    return (await fetch(`${anybody.url}/api/upload`, { method: 'POST', body })).json();
  }
  const answers = await Promise.all([upload(), upload(), upload()]);
  expect(answers).toEqual(Array(3).fill({ url: address }));
  // Compares first and checks only the result, because a failure would otherwise print megabytes.
  expect((await (await fetch(anybody.url + address)).text()) === photo).toBe(true);
  await stop();
});

test('a picture in the text of a record becomes a file, and every device gets the change', async () => {
  const server = await serve();
  const { anybody } = server;
  const gif = Buffer.from('GIF89a of oats');
  const img_url = `data:image/gif;base64,${gif.toString('base64')}`;
  const svg = 'data:image/svg+xml;base64,PHN2Zz4=';
  const { id } = await anybody.post('/foods', { name: 'Oats', img_url });
  await anybody.post('/foods', { name: 'Drawn', img_url: svg });
  await anybody.put('/diary/2026-03-05', { items: [{ uuid: 'a', name: 'Oats', imgUrl: img_url }] });
  // Taken before the pictures are moved, so the next pull returns only what `takeOutPictures` has
  // changed.
  const { server_time } = await anybody.get('/sync/pull');
  // A second connection to the database that the running server has open.
  const database = openDatabase(server.folder);
  await takeOutPictures({ sql: new Sql(database), folder: server.folder });
  database.close();
  const { foods, diary } = await anybody.get(`/sync/pull?since=${encodeURIComponent(server_time)}`);
  // The lengths have to match too, so `Drawn` must be absent: its SVG is not taken out, and the
  // record does not count as changed.
  expect(foods).toMatchObject([{ id, name: 'Oats' }]);
  for (const url of [foods[0].img_url, diary[0].items[0].imgUrl]) {
    const shown = await fetch(anybody.url + url);
    expect(Buffer.from(await shown.arrayBuffer())).toEqual(gif);
  }
  await server.stop();
});

test('tests can delay, replace, lose and refuse answers, and see all requests', async () => {
  const { anybody, faults, stop } = await serve();
  const day = '/diary/2026-03-05';
  // The function that comes back ends the fault. Until then the forced answer replaces the real
  // one.
  const heal = faults.answer('GET /api/auth/me', 503, '<html>');
  const forced = await anybody.send('GET', '/auth/me');
  expect([forced.status, await forced.text()]).toEqual([503, '<html>']);
  heal();
  expect((await anybody.send('GET', '/auth/me')).status).toBe(200);

  faults.loseAnswer('PUT /api/diary/:date', 1);
  // The client sees a failure, but the change was stored. This is the case in which an app sends
  // the same thing twice.
  await expect(anybody.put(day, { notes: 'tired' })).rejects.toThrow();
  expect((await anybody.get(day)).notes).toBe('tired');

  const release = faults.hold('GET /api/diary/:date', 1);
  const held = anybody.get(day);
  // Waits until the server has answered the held request. Otherwise the next change could come
  // first, and the held answer would already say `awake`.
  await expect.poll(() => faults.requests.at(-1)?.status).toBe(200);
  await anybody.put(day, { notes: 'awake' });
  release();
  expect((await held).notes).toBe('tired');

  faults.refuseTable('foods', 'Full.');
  // The refusal is reported inside an answer with status 200, under the name of the table.
  expect((await anybody.post('/sync/push', { foods: [] })).foods).toMatchObject({ error: 'Full.' });
  expect(faults.requests.at(-1)).toEqual({
    method: 'POST',
    path: '/api/sync/push',
    body: { foods: [] },
    status: 200,
  });
  await stop();
});
