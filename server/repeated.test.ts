/*
 * Checks that a repeated browser request is done once and answered twice, and that nobody else can
 * fetch the kept answer. The first tests run against a whole server from `start` and compare what
 * is stored before and after a repetition. The later ones use `startCounting`, whose answers are
 * running numbers: an old number means a remembered answer, a new one means that the work was done
 * again. Each call of either helper starts its own server, so tests share no remembered answers.
 */
import { once } from 'node:events';
import { connect } from 'node:net';
import { Hono } from 'hono';
import { expect, onTestFinished, test, vi } from 'vitest';
import { MINUTE } from '@/domain/lengths-of-time';
import { pause } from '@/platform/pause';
import { serve } from '../tests/support/serve';
import { listen } from './listen';
import { answerRepeated } from './repeated';

async function start() {
  const server = await serve();
  onTestFinished(server.stop);
  const ann = await server.signUp('ann');
  /** Sends a request as a page does. */
  async function ask(id: string, method: string, path: string, body?: object, person = ann) {
    // Only requests with an `Origin` count as a browser's, and without it the id would be ignored.
    const headers = { 'X-Request-ID': id, Origin: server.anybody.url };
    const answer = await person.send(method, path, body, headers);
    return [answer.status, await answer.json()];
  }
  return { server, ann, ask };
}

test.each([
  ['POST', '/foods', { name: 'Oats' }, '/foods'],
  ['POST', '/foods/ID/used', { date: '2026-03-05' }, '/foods'],
  ['POST', '/foods/ID/copy', {}, '/foods'],
  ['POST', '/meals', { name: 'Soup' }, '/meals'],
  ['POST', '/activity', { name: 'Run', date: '2026-03-05' }, '/activity/2026-03-05'],
  ['POST', '/fasts/start', {}, '/fasts'],
  ['POST', '/ai/history', { role: 'user', content: 'Hello' }, '/ai/history'],
  ['POST', '/data/import', { foodList: [{ name: 'Oats' }] }, '/foods'],
  ['POST', '/settings/claim-celebration', { key: 'water' }, '/settings'],
  ['DELETE', '/auth/me', undefined, '/auth/status'],
])('a browser that repeats %s %s reads the first answer', async (method, path, body, there) => {
  const { ann, ask } = await start();
  const { id } = await ann.post('/foods', { name: 'Bread' });
  const repeat = () => ask('one', method, path.replace('ID', id), body);
  // Both are under way together, so the second may have to wait for the answer to the first. The
  // call of `repeat` further down comes when that answer is long complete.
  const [first, meanwhile] = await Promise.all([repeat(), repeat()]);
  const after = await (await ann.send('GET', there)).json();
  expect(first[0]).toBe(200);
  expect([meanwhile, await repeat()]).toEqual([first, first]);
  expect(await (await ann.send('GET', there)).json()).toEqual(after);
});

test('a program may send several requests with one id', async () => {
  const { ann } = await start();
  // These requests carry no `Origin`, so the shared id doesn't make the second one a repetition.
  for (const name of ['Oats', 'Bread'])
    await ann.send('POST', '/foods', { name }, { 'X-Request-ID': 'import' });
  expect(await ann.get('/foods')).toHaveLength(2);
});

test('nobody else gets the answer, not even with the id from a log', async () => {
  const { server, ann, ask } = await start();
  const { inviteUrl } = await ann.post('/auth/invite', { role: 'user' });
  // The link has its query behind `#/`, where `URL` would take it for part of the fragment.
  const token = new URL(inviteUrl.replace('#/', '')).searchParams.get('token');
  const accept = async (id: string, password: string) => {
    const sent = { token, username: 'Cleo', password };
    const headers = { 'X-Request-ID': id, Origin: server.anybody.url };
    const answer = await server.anybody.send('POST', '/auth/accept-invite', sent, headers);
    return [answer.status, await answer.json(), answer.headers.getSetCookie()];
  };
  // Neither request has a session yet, so only the digest of the form shows that they belong
  // together. The cookies are compared too: the repetition must sign the person in as well.
  const sent = ['one', 'one'].map((id) => accept(id, 'Correct horse 1'));
  const [first, again] = await Promise.all(sent);
  expect(first).toMatchObject([200, { user: { username: 'Cleo' } }, expect.any(Array)]);
  expect(again).toEqual(first);
  // A new id means a new request, and the invitation is used up. With the old id but another
  // password the form differs, so that isn't a repetition either.
  expect((await accept('two', 'Correct horse 1'))[0]).toBe(404);
  expect((await accept('one', 'Another horse 1'))[0]).toBe(404);

  // What is too long to be read twice is done twice. The cookie of an earlier session opens nothing.
  for (const more of ['', 'x'.repeat(60_000)]) {
    const signIn = async (password: string) => {
      const Cookie = 'zv_token=of.last.year';
      const headers = { 'X-Request-ID': `in ${more.length}`, Origin: server.anybody.url, Cookie };
      const sent = { username: 'Cleo', password, more };
      return (await server.anybody.send('POST', '/auth/login', sent, headers)).status;
    };
    // Both sign-ins share an id, yet the wrong password must not get the first answer. In the
    // short round the digests differ. In the long one the body exceeds the limit of 50,000 bytes,
    // so nothing is remembered.
    expect([await signIn('Correct horse 1'), await signIn('Another horse 1')]).toEqual([200, 401]);
  }

  const other = await server.signUp('ann');
  const remove = (person = ann) =>
    ask('three', 'DELETE', `/auth/users/${first![1].user.id}`, undefined, person);
  // The answer is tied to the token of the first request. The other session has its own token, so
  // its request is really carried out and finds nobody to remove.
  const answers = [await remove(), await remove(), await remove(other)];
  expect(answers.map(([status]) => status)).toEqual([200, 200, 404]);
});

test('on a server without accounts pages can send photos and delete foods, too', async () => {
  const { anybody, stop } = await serve();
  onTestFinished(stop);
  const headers = { 'X-Request-ID': 'one', Origin: anybody.url };
  const form = new FormData();
  const photo = Buffer.from('89504e470d0a1a0a0000000d49484452fffefdfc', 'hex');
  form.append('file', new File([photo], 'soup.png', { type: 'image/png' }));
  const sent = await fetch(`${anybody.url}/api/upload`, { method: 'POST', headers, body: form });
  // A soft check lets the test go on to the deletion even if the upload fails.
  expect.soft(sent.status).toBe(200);
  const { id } = await anybody.post('/foods', { name: 'Soup' });
  // The id is the same as for the photo, but method and address differ, so this is a request of
  // its own.
  expect((await anybody.send('DELETE', `/foods/${id}`, undefined, headers)).status).toBe(200);
});

/** Starts a server that only counts what it does. Its answers are as long as their path says. */
async function startCounting() {
  let done = 0;
  const app = new Hono();
  app.use(answerRepeated()).post('/*', async (c) => {
    // The body is awaited before counting, so a request that breaks off halfway isn't counted.
    await c.req.text();
    done += 1;
    // Spaces fill the answer up to the wanted length, and `ask` trims them off again. Without
    // `bytes` nothing is added.
    return c.text(`${done}`.padEnd(Number(c.req.query('bytes'))));
  });
  const { url, port, close } = await listen(app, 0, '127.0.0.1');
  onTestFinished(close);
  const headers = { Origin: url, 'X-Request-ID': 'one', 'Content-Type': 'application/json' };
  const ask = async (path: string) =>
    (await (await fetch(url + path, { method: 'POST', headers, body: '{"a":1}' })).text()).trim();
  return { headers, port, ask };
}

test('answers are forgotten after a while, and when there are too many or too long ones', async () => {
  const { ask } = await startCounting();
  const long = ['/a', '/b', '/c'].map((path) => `${path}?bytes=9000000`);
  for (const path of [...long, '/d']) await ask(path);
  // From the newest back, `/d`, `/c` and `/b` take about 18 MB. With `/a` it would be 27 MB, above
  // the limit of 20 MB, so `/a` alone is done again and becomes number 5.
  expect([await ask('/d'), await ask(long[2]!), await ask(long[0]!)]).toEqual(['4', '3', '5']);
  // These are numbers 6 to 305. They fill all 300 places, which pushes `/d` out.
  for (let place = 0; place < 300; place++) await ask(`/${place}`);
  expect([await ask('/299'), await ask('/d')]).toEqual(['305', '306']);
  const now = performance.now();
  // The server runs in this process, so it sees the changed clock too. Answers are kept for 10
  // minutes, and after 11 even the newest is gone.
  vi.spyOn(performance, 'now').mockImplementation(() => now + 11 * MINUTE);
  expect(await ask('/299')).toBe('307');
  vi.mocked(performance.now).mockRestore();
});

test.each([
  ['a photo', '/upload', ''],
  ['a sign-in', '/auth/login', '1'],
])('%s that hangs half sent is done once, by its repetition', async (_, path, answer) => {
  const { headers, port, ask } = await startCounting();
  const socket = connect(port, '127.0.0.1');
  let said = '';
  // The server may cut this connection, and an `error` event without a listener would end the
  // test.
  socket.on('data', (piece) => (said += piece)).on('error', () => {});
  // The body `{"a":1}` has 7 bytes, of which only 4 are sent at first.
  const sent = { ...headers, Host: `localhost:${port}`, 'Content-Length': 7 };
  const head = Object.entries(sent).map((header) => header.join(': '));
  socket.write([`POST ${path} HTTP/1.1`, ...head, 'Connection: close', '', '{"a"'].join('\r\n'));
  // Gives the half request time to reach the server before its repetition does.
  await pause(100);
  expect(await ask(path)).toBe('1');
  // The line is there again.
  socket.write(':1}');
  // A socket that has closed already won't emit `close` again, so waiting for it would hang.
  if (!socket.closed) await once(socket, 'close');
  // The photo's request was known before its body was complete, so the repetition cut its
  // connection and no answer comes. A sign-in is only known once its form is read. Its late end
  // therefore makes it the repetition, and it gets the remembered 1.
  expect(said.split('\r\n\r\n')[1] ?? '').toBe(answer);
  expect(await ask(path)).toBe('1');
});
