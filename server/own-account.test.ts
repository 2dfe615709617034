/*
 * Checks over HTTP what people may do with their own account: change a password, edit the profile,
 * delete the account and link it with a provider. Each test gets a server of its own, started
 * before it and stopped after it, so accounts and sessions don't carry over. Checks of a refusal
 * use `send`, which gives the status, while `get` gives the parsed answer. One test also opens the
 * server's database directly, and the last one goes through a provider's redirects with `link`.
 */
import { scryptSync } from 'node:crypto';
import { afterEach, beforeEach, expect, onTestFinished, test } from 'vitest';
import { Client, serve } from '../tests/support/serve';
import { openDatabase } from './database';

let server: Awaited<ReturnType<typeof serve>>;
// `void` drops the assigned server, because Vitest would take a function returned by this hook for
// a cleanup.
beforeEach(async () => void (server = await serve()));
afterEach(() => server.stop());

const OLD = 'Porridge 1';
const NEW = 'Porridge 2';

test('a new password needs the old one, and ends all other sessions', async () => {
  await server.anybody.post('/auth/register', { username: 'Anna', password: OLD });
  const [laptop, phone] = [await server.signUp('Anna'), await server.signUp('Anna')];
  const change = async (current_password: string, new_password: string) =>
    (await laptop.send('PUT', '/auth/password', { current_password, new_password })).status;
  // The refused changes come first: the third succeeds with the old password, which shows that
  // they left it alone.
  expect(await change('a guess', NEW)).toBe(400);
  expect(await change(OLD, 'porridge')).toBe(400);
  expect(await change(OLD, NEW)).toBe(200);
  expect((await laptop.get('/auth/me')).user.has_password).toBe(true);
  expect((await phone.send('GET', '/auth/me')).status).toBe(401);
  const signIn = async (password: string) =>
    (await server.anybody.send('POST', '/auth/login', { username: 'Anna', password })).status;
  expect([await signIn(OLD), await signIn(NEW)]).toEqual([401, 200]);
});

test('a password hash of an earlier version still works, and is then replaced by a stronger one', async () => {
  const anna = await server.signUp('Anna');
  const salt = Buffer.alloc(16, 7);
  // These costs take 128 × 32768 × 8 bytes, or 32 MiB. That is already Node's default limit, and
  // scrypt needs slightly more, so `maxmem` is raised to 64 MiB.
  const cost = { N: 2 ** 15, r: 8, p: 1, maxmem: 2 ** 26 };
  const hash = `${salt.toString('hex')}:${scryptSync(OLD, salt, 32, cost).toString('hex')}`;
  const { id } = (await anna.get('/auth/me')).user;
  const database = openDatabase(server.folder);
  onTestFinished(() => database.close());
  database.prepare('UPDATE accounts SET password = ? WHERE id = ?').run(hash, id);
  const storedPasswords = () => database.prepare('SELECT password FROM accounts').all();
  const signIn = async (password: string) =>
    (await server.anybody.send('POST', '/auth/login', { username: 'Anna', password })).status;
  // A wrong password must leave the stored hash untouched. Only then does the right one start the
  // replacement.
  expect(await signIn(NEW)).toBe(401);
  expect(storedPasswords()).toEqual([{ password: hash }]);
  expect(await signIn(OLD)).toBe(200);
  // Polls, because the new hash may be stored only after the sign-in has been answered.
  await expect
    .poll(storedPasswords, { timeout: 10_000 })
    .toEqual([{ password: expect.stringMatching(/^32768-8-3:/) }]);
  expect([await signIn(NEW), await signIn(OLD)]).toEqual([401, 200]);
});

test('names and photos in profiles have a limit, because everybody’s lists contain them', async () => {
  const anna = await server.signUp('Anna');
  const ben = await server.signUp('Ben');
  const long = 'x'.repeat(201);
  for (const field of ['username', 'full_name', 'nickname', 'email'])
    expect((await ben.send('PUT', '/auth/profile', { [field]: long })).status).toBe(400);
  await ben.put('/auth/profile', { nickname: 'Benny', avatar_url: `data:image/png,${long}` });
  await ben.put('/auth/profile', { avatar_url: `data:image/png,${'x'.repeat(1_000_000)}` });
  // The small photo fits into 2000 characters, the one of a million doesn't.
  expect(JSON.stringify(await anna.get('/auth/users')).length).toBeLessThan(2000);
});

test('an account without a password can set one without an old one', async () => {
  const anna = await server.signUp('Anna');
  await anna.put('/auth/password', { new_password: NEW });
  expect((await anna.get('/auth/me')).user.has_password).toBe(true);
});

test('deleting an account deletes its data, but the last administrator can’t be deleted', async () => {
  const [anna, ben] = [await server.signUp('Anna'), await server.signUp('Ben')];
  for (const one of [anna, ben]) await one.post('/foods', { name: 'Oats' });
  // Anna is refused while Ben is there. Once she is alone, the same request succeeds.
  expect((await anna.send('DELETE', '/auth/me')).status).toBe(409);
  await ben.del('/auth/me');
  expect((await ben.send('GET', '/foods')).status).toBe(401);
  expect(await anna.get('/foods')).toHaveLength(1);
  await anna.del('/auth/me');
  // Without accounts nobody has to sign in, so the empty list shows that Anna's food went with
  // her.
  expect((await server.anybody.get('/auth/status')).active).toBe(false);
  expect(await server.anybody.get('/foods')).toEqual([]);
});

/**
 * Links somebody's account with one at the provider, as a browser does from one of this server's
 * pages.
 */
async function link(id: number, person: Client, name: string, from = 'same-origin') {
  const begun = await person.send(
    'GET',
    `/auth/oidc/login/${id}?link=1&return=%23%2Fprofile`,
    undefined,
    {
      'Sec-Fetch-Site': from,
    },
  );
  // A refusal returns the status as a number, a completed round the address to which the browser
  // is sent.
  if (begun.status !== 302) return begun.status;
  const body = new URLSearchParams({ name });
  const known = await fetch(begun.headers.get('location')!, {
    method: 'POST',
    body,
    redirect: 'manual',
  });
  // Fetch keeps no cookies here, so the first one is passed on by hand, without its attributes:
  // "a=b; Path=/" becomes "a=b".
  const Cookie = begun.headers.getSetCookie()[0]!.split(';')[0]!;
  const returned = await fetch(known.headers.get('location')!, {
    headers: { Cookie },
    redirect: 'manual',
  });
  return returned.headers.get('location');
}

test('a provider’s account is linked to one person, who always keeps a way to sign in', async () => {
  const [anna, ben] = [await server.signUp('Anna'), await server.signUp('Ben')];
  const offered = await fetch(`${server.anybody.url}/test/provider`, { method: 'POST' });
  const { id } = await offered.json();
  expect(await link(id, server.anybody, 'Ann')).toBe(401);
  expect(await link(id, anna, 'Ann', 'cross-site')).toBe(401);
  expect(await link(id, anna, 'Ann')).toBe('/#/profile?oidc=linked');
  // Ann at the provider already belongs to Anna, so Ben can't have her too.
  expect(await link(id, ben, 'Ann')).toContain('oidc_error=');

  const { links } = await anna.get('/auth/oidc/links');
  expect(links).toEqual([
    {
      id: expect.any(Number),
      oidc_provider_id: id,
      display_name: 'Kitchen Key',
      logo_url: null,
      last_login_at: null,
    },
  ]);
  const unlink = (person: Client) => person.send('POST', `/auth/oidc/unlink/${links[0].id}`);
  expect((await unlink(ben)).status).toBe(404);
  // The link is Anna's only way to sign in until she sets a password. After that the same request
  // succeeds.
  expect((await unlink(anna)).status).toBe(409);
  await anna.put('/auth/password', { new_password: NEW });
  expect(await (await unlink(anna)).json()).toEqual({ links: [] });
});
