import { expect, onTestFinished, test } from 'vitest';
import { serve } from '../tests/support/serve';

async function start() {
  const server = await serve();
  onTestFinished(server.stop);
  const ann = await server.signUp('ann');
  /** Sends a request as a page does. */
  async function ask(id: string, method: string, path: string, body?: object, person = ann) {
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
  const [first, meanwhile] = await Promise.all([repeat(), repeat()]);
  const after = await (await ann.send('GET', there)).json();
  expect(first[0]).toBe(200);
  expect([meanwhile, await repeat()]).toEqual([first, first]);
  expect(await (await ann.send('GET', there)).json()).toEqual(after);
});

test('a program may send several requests with one id', async () => {
  const { ann } = await start();
  for (const name of ['Oats', 'Bread'])
    await ann.send('POST', '/foods', { name }, { 'X-Request-ID': 'import' });
  expect(await ann.get('/foods')).toHaveLength(2);
});

test('nobody else gets the answer, not even with the id from a log', async () => {
  const { server, ann, ask } = await start();
  const { inviteUrl } = await ann.post('/auth/invite', { role: 'user' });
  const token = new URL(inviteUrl.replace('#/', '')).searchParams.get('token');
  const accept = async (id: string, password: string) => {
    const sent = { token, username: 'Cleo', password };
    const headers = { 'X-Request-ID': id, Origin: server.anybody.url };
    const answer = await server.anybody.send('POST', '/auth/accept-invite', sent, headers);
    return [answer.status, await answer.json(), answer.headers.getSetCookie()];
  };
  const sent = ['one', 'one'].map((id) => accept(id, 'Correct horse 1'));
  const [first, again] = await Promise.all(sent);
  expect(first).toMatchObject([200, { user: { username: 'Cleo' } }, expect.any(Array)]);
  expect(again).toEqual(first);
  expect((await accept('two', 'Correct horse 1'))[0]).toBe(404);
  expect((await accept('one', 'Another horse 1'))[0]).toBe(404);

  // What is too long to be read twice is done twice.
  const signIn = async (password: string) => {
    const sent = { username: 'Cleo', password, more: 'x'.repeat(60_000) };
    const headers = { 'X-Request-ID': 'four', Origin: server.anybody.url };
    return (await server.anybody.send('POST', '/auth/login', sent, headers)).status;
  };
  expect([await signIn('Correct horse 1'), await signIn('Another horse 1')]).toEqual([200, 401]);

  const other = await server.signUp('ann');
  const remove = (person = ann) =>
    ask('three', 'DELETE', `/auth/users/${first![1].user.id}`, undefined, person);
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
  expect.soft(sent.status).toBe(200);
  const { id } = await anybody.post('/foods', { name: 'Soup' });
  expect((await anybody.send('DELETE', `/foods/${id}`, undefined, headers)).status).toBe(200);
});
