/*
 * Drives a running server over HTTP as several people at once, and checks accounts, invitations,
 * password resets and settings by status codes, answers and the letters that arrive. The variable
 * `server` is shared by the helpers and the tests, and is replaced before each test, so nothing
 * carries over. Where letters matter, a test first saves the mail settings as Ada, then makes a
 * request, then waits for the expected number of letters and takes the token for the next step
 * from their text. Ada signs up first, which makes her the administrator.
 */
import { once } from 'node:events';
import { readFile, rm } from 'node:fs/promises';
import { createServer, type AddressInfo } from 'node:net';
import { join } from 'node:path';
import { afterEach, beforeEach, expect, test, vi } from 'vitest';
import { Client, serve } from '../tests/support/serve';

let server: Awaited<ReturnType<typeof serve>>;
beforeEach(async () => {
  // Nobody trusts the certificate of the mail server under test.
  vi.stubEnv('NODE_TLS_REJECT_UNAUTHORIZED', '0');
  server = await serve();
});
afterEach(async () => {
  await server.stop();
  vi.unstubAllEnvs();
});

/**
 * Passes the strong rule too, which 'Summer2026!' does not, so tests can use it under either
 * policy.
 */
const PASSWORD = 'Correct horse 1';
/**
 * Saves one key per request, in order. `who` must be an administrator, as others get 403.
 */
const choose = async (who: Client, values: Record<string, string>) => {
  for (const [key, value] of Object.entries(values)) await who.put('/app-config', { key, value });
};
/**
 * A function, because the port is known only once `serve` has finished, and it differs between
 * servers. The same values serve later as the expected settings.
 */
const mailBox = () => ({
  smtp_host: '127.0.0.1',
  smtp_port: String(server.mail.port),
  smtp_secure: 'true',
  smtp_user: 'zelvora',
  smtp_pass: 'letters',
  smtp_from: 'Kitchen <food@example.org>',
});
/**
 * For requests that may be refused: `send` hands back the answer whatever its status, while `get`
 * rejects on an error such as 404.
 */
const status = async (who: Client, ...request: Parameters<Client['send']>) =>
  (await who.send(...request)).status;
/**
 * With the `m` flag, `$` matches at the end of a line, so the link must be the last thing on its
 * line. A text without such a link throws here, which fails the test.
 */
const tokenIn = (text = '') => /\?token=([\w-]+)$/m.exec(text)![1];
/**
 * A letter may arrive after the answer to the request that caused it, hence the waiting. The count
 * covers all letters since the server started, not just new ones, and one too many fails as well.
 */
const letters = async (count: number) => {
  await vi.waitFor(() => expect(server.mail.letters).toHaveLength(count));
  return server.mail.letters;
};

test('an invitation is sent to one address, and makes one account', async () => {
  const ada = await server.signUp('Ada');
  await choose(ada, mailBox());
  const email = 'cleo@example.org';
  expect(await ada.post('/auth/invite', { email, role: 'user' })).toEqual({ sent: true });
  // The comma would turn this into two recipients. No letter goes out, but the invitation is still
  // created and shows up in the list below.
  const two = await ada.post('/auth/invite', { email: `x,${email}`, role: 'user' });
  expect(two.sent).toBe(false);
  const [letter] = await letters(1);
  expect(letter).toMatchObject({
    to: [email],
    from: '"Kitchen" <food@example.org>',
    encrypted: true,
    user: 'zelvora',
  });
  const token = tokenIn(letter!.text);
  expect(letter!.text).toContain(`${server.anybody.url}/#/accept-invite?token=`);

  const [pending, other] = await ada.get('/auth/invites');
  // The second invitation has to go, or the list at the end of the test couldn't be empty.
  await ada.del(`/auth/invites/${other.token}`);
  expect(pending).toMatchObject({ email, role: 'user' });
  const check = (token: string) =>
    status(server.anybody, 'GET', `/auth/validate-token?type=invite&token=${token}`);
  // The token from the letter opens the invitation. The one from the list is good for deleting it,
  // but not for joining: it gets 404.
  expect([await check(token!), await check(pending.token)]).toEqual([200, 404]);

  // After a refusal because of a taken name the invitation is still valid.
  const accept = (username: string) =>
    status(server.anybody, 'POST', '/auth/accept-invite', { token, username, password: PASSWORD });
  expect(await accept('ada')).toBe(409);
  // Both use the same token at the same moment, so one must lose. Either may win, which is why the
  // statuses are sorted before comparing.
  const tried = await Promise.all(['Cleo', 'Dora'].map(accept));
  expect(tried.sort()).toEqual([200, 409]);
  const people = await ada.get('/auth/users');
  expect(people).toHaveLength(2);
  expect(await ada.get('/auth/invites')).toEqual([]);
});

test('a letter is in its recipient’s language, an invitation in that of the person who invites', async () => {
  const ada = await server.signUp('Ada');
  const ben = await server.signUp('Ben');
  await choose(ada, mailBox());
  await ada.put('/settings/bulk', { settings: { language: 'es' } });
  await ben.put('/auth/profile', { email: 'ben@example.org' });
  await ada.post('/auth/invite', { email: 'cleo@example.org', role: 'user' });
  await ben.put('/settings/bulk', { settings: { language: 'de' } });
  await server.anybody.post('/auth/forgot-password', { email: 'ben@example.org' });
  // Cleo has no account and therefore no language, so her invitation is in Ada's Spanish. The
  // reset is asked for without signing in, yet it is in Ben's German.
  const [invitation, reset] = await letters(2);
  expect(invitation!.subject).toBe('Ada te invita a Zelvora');
  expect(reset!.subject).toBe('Neues Passwort für Zelvora');
  expect(reset!.text).toMatch(/„Ben“[^]*\/#\/reset-password\?token=[\w-]+\n/);
});

test('a link for a new password leads to this server, and ends all other sessions', async () => {
  const ada = await server.signUp('Ada');
  const ben = await server.signUp('Ben');
  await choose(ada, mailBox());
  // Two accounts share one address, saved with a capital letter and asked for below without it.
  // One request must therefore send two letters, one for each account.
  for (const who of [ada, ben]) await who.put('/auth/profile', { email: 'Home@example.org' });
  // This request isn't signed in, so the host it claims must not end up in the link.
  const ask = async (email: string) => {
    const headers = { 'X-Forwarded-Host': 'evil.example' };
    const answer = await server.anybody.send('POST', '/auth/forgot-password', { email }, headers);
    return [answer.status, await answer.json()];
  };
  // There are two proxies, and each adds the name by which it was called.
  const proxies = {
    'X-Forwarded-Host': 'food.example.org, inside',
    'X-Forwarded-Proto': 'https, http',
  };
  await ada.send('GET', '/foods', undefined, proxies);
  // An unknown address gets the same answer as a known one, so the answer doesn't tell who has an
  // account. That exactly two letters arrive shows the difference.
  const same = [200, { ok: true }];
  expect(await ask('nobody@example.org')).toEqual(same);
  expect(await ask('home@example.org')).toEqual(same);
  const [first, second] = await letters(2);
  expect([first!.text, second!.text].join()).toMatch(/"Ada"[^]*"Ben"/);
  expect(first!.text).toContain('https://food.example.org/#/reset-password');

  const token = tokenIn(second!.text);
  const reset = (password: string) =>
    server.anybody.send('POST', '/auth/reset-password', { token, password });
  // A refused password must not use up the token, as the next call needs it. After that success
  // the token is gone, and a third call gets 404.
  expect((await reset('porridge')).status).toBe(400);
  const { user, token: opened } = await (await reset(PASSWORD)).json();
  expect(user.username).toBe('Ben');
  expect((await reset(PASSWORD)).status).toBe(404);
  const phone = new Client(server.anybody.url, { Authorization: `Bearer ${opened}` });
  // Ben's earlier session has ended, while the one opened by the reset works.
  expect([await status(ben, 'GET', '/foods'), await status(phone, 'GET', '/foods')]).toEqual([
    401, 200,
  ]);
});

test('behind a proxy that hides the host, links lead to the address in the administrator’s browser', async () => {
  const ada = await server.signUp('Ada');
  // `slice(7)` cuts off 'Bearer ', leaving the bare token for the cookie. `Host` is the inner name
  // that such a proxy passes on, which would make a useless link.
  const page = { Cookie: `zv_token=${ada.headers.Authorization!.slice(7)}`, Host: 'inside:4280' };
  const browser = new Client(server.anybody.url, { ...page, 'Sec-Fetch-Site': 'same-origin' });
  // A session held in a cookie sends this value along with its writes.
  const { csrf } = await browser.get('/auth/me');
  const Origin = 'https://food.example.org';
  const write = { 'X-CSRF-Token': csrf, Origin };
  const invite = async (who: Client, headers: Record<string, string>) => {
    const answer = await who.send('POST', '/auth/invite', { role: 'user' }, headers);
    return (await answer.json()).inviteUrl;
  };
  const link = /^https:\/\/food\.example\.org\/#\/accept-invite/;
  expect(await invite(browser, write)).toMatch(link);
  // Requests that read have no `Origin`, and a phone's is its own page.
  await browser.get('/foods');
  expect(await invite(ada, { Origin: 'https://localhost' })).toMatch(link);
});

test('without a mail server, a reset says so and an invitation returns its link', async () => {
  const ada = await server.signUp('Ada');
  const email = 'cleo@example.org';
  const forgot = await server.anybody.send('POST', '/auth/forgot-password', { email });
  expect([forgot.status, (await forgot.json()).error]).toEqual([
    409,
    expect.stringContaining("can't send email"),
  ]);
  // Accepts connections but never greets, unlike a port that refuses at once. Sending can thus end
  // only by a time limit, which must keep the answer under 7.5 seconds.
  const silent = createServer().listen(0, '127.0.0.1');
  await once(silent, 'listening');
  const smtp_port = String((silent.address() as AddressInfo).port);
  await choose(ada, { ...mailBox(), smtp_port });
  const begun = Date.now();
  const invited = await ada.post('/auth/invite', { email, role: 'admin' });
  expect(invited).toMatchObject({ sent: false, inviteUrl: expect.stringContaining('?token=') });
  expect(Date.now() - begun).toBeLessThan(7500);
  silent.close();
});

test('the last administrator can’t be removed', async () => {
  const ada = await server.signUp('Ada');
  const ben = await server.signUp('Ben');
  const ids = {
    ada: (await ada.get('/auth/me')).user.id,
    ben: (await ben.get('/auth/me')).user.id,
  };
  await ada.put(`/auth/users/${ids.ben}/role`, { role: 'admin' });
  const demote = (who: Client, id: number) =>
    status(who, 'PUT', `/auth/users/${id}/role`, { role: 'user' });
  // Each administrator demotes the other at the same moment. If both succeeded, nobody would be
  // left to manage the server.
  const tried = await Promise.all([demote(ada, ids.ben), demote(ben, ids.ada)]);
  expect(tried.filter((each) => each === 200)).toHaveLength(1);
  // `other` is the id of `last`, not of the second person: if Ada's request won, this gives Ada
  // and her own id. The next two requests are thus the remaining administrator trying to demote
  // and delete their own account.
  const [last, other] = tried[0] === 200 ? [ada, ids.ada] : [ben, ids.ben];
  expect(await demote(last, other)).toBe(409);
  expect(await status(last, 'DELETE', `/auth/users/${other}`)).toBe(409);
  expect(await last.get('/auth/users')).toHaveLength(2);
});

test('deleting an account deletes all of its data', async () => {
  const ada = await server.signUp('Ada');
  const ben = await server.signUp('Ben');
  await ben.post('/foods', { name: 'Oats' });
  await ben.post('/meals', { name: 'Soup', is_recipe: true });
  await ben.put('/diary/2027-01-01', { notes: 'Tired' });
  const { id } = (await ben.get('/auth/me')).user;
  // A meal with `is_recipe` counts as a recipe and not as a meal, hence 0 and 1.
  expect(await ada.get(`/auth/users/${id}/data-counts`)).toMatchObject({
    foods: 1,
    meals: 0,
    recipes: 1,
    diary_days: 1,
  });
  expect(await status(ben, 'GET', '/auth/users')).toBe(403);
  await ada.del(`/auth/users/${id}`);
  expect(await status(ben, 'GET', '/foods')).toBe(401);
  // `get` rejects for a missing account, and `String` turns the error into a text that contains
  // its status.
  expect(await ada.get(`/auth/users/${id}/data-counts`).catch(String)).toContain('404');
});

test('an administrator who ends all accounts keeps their own diary, also if accounts come back', async () => {
  const ada = await server.signUp('Ada');
  const ben = await server.signUp('Ben');
  await ada.post('/foods', { name: 'Oats' });
  await ben.post('/foods', { name: 'Beans' });
  const { id, created_at } = (await ben.get('/auth/me')).user;
  await ada.put(`/auth/users/${id}/role`, { role: 'admin' });
  // Left open on purpose: ending all accounts must also remove it, which is checked after Ben
  // signs up again.
  await ada.post('/auth/invite', { role: 'admin' });
  await ben.del('/auth/management');

  const names = async (who: Client) =>
    (await who.get('/foods')).map(({ name }: { name: string }) => name);
  expect(await names(server.anybody)).toEqual(['Beans']);
  expect(await server.anybody.get('/auth/me')).toMatchObject({ user: null, created_at });
  // The first new account takes over the diary that was kept without accounts, including its
  // `created_at`. A later one starts empty, even under Ada's old name.
  const again = await server.signUp('Ben');
  expect(await names(again)).toEqual(['Beans']);
  expect((await again.get('/auth/me')).user.created_at).toBe(created_at);
  expect(await again.get('/auth/invites')).toEqual([]);
  expect(await names(await server.signUp('Ada'))).toEqual([]);
});

test('the rule for strong passwords holds wherever somebody chooses one', async () => {
  const ada = await server.signUp('Ada');
  const add = (username: string, password: string) =>
    status(ada, 'POST', '/auth/register', { username, password });
  expect(await add('Ben', 'Summer2026!')).toBe(200);
  await choose(ada, { password_policy: 'strong' });
  // The same password was accepted for Ben a moment ago, so it is the changed policy that refuses
  // it.
  expect([await add('Cleo', 'Summer2026!'), await add('Cleo', PASSWORD)]).toEqual([400, 200]);
  const [, ben] = await ada.get('/auth/users');
  const asked = ['PUT', `/auth/users/${ben.id}/password`] as const;
  expect(await status(ada, ...asked, { new_password: 'Summer2026!' })).toBe(400);
});

test('a test letter is sent with the settings as they would be saved', async () => {
  const ada = await server.signUp('Ada');
  // The spaces around host and user must be trimmed before use, as they would be on saving.
  // Nothing was saved before, so the letter depends on these values alone.
  const typed = { ...mailBox(), smtp_host: '127.0.0.1 ', smtp_user: ' zelvora' };
  const to = 'ada@example.org';
  expect(await ada.post('/app-config/test-email', { ...typed, to })).toEqual({ to });
});

test('only administrators see and change the server’s settings, and nobody sees its secrets', async () => {
  const ada = await server.signUp('Ada');
  const ben = await server.signUp('Ben');
  await choose(ada, mailBox());
  expect(await ada.get('/app-config')).toMatchObject({
    ...mailBox(),
    smtp_pass: '••••••••',
    password_policy: 'standard',
  });
  expect(Object.keys(await ben.get('/app-config')).join()).not.toMatch(/smtp|policy/);
  const put = (who: Client, key: string, value: string) =>
    status(who, 'PUT', '/app-config', { key, value });
  // The statuses tell the reasons apart: 403 for a person who isn't an administrator, 400 for a
  // value that isn't accepted, and 404 for a key that can't be set here.
  expect(await put(ben, 'session_hours', '8')).toBe(403);
  expect(await put(ada, 'session_hours', '9')).toBe(400);
  expect(await put(ada, 'password_login', 'false')).toBe(404);
  expect(await put(ada, 'csrf', 'x')).toBe(404);

  // SQLite keeps recent writes in the `-wal` file, so reading just the database could miss them.
  // 'latin1' maps each byte to one character, which makes binary files searchable.
  const files = await Promise.all(
    ['server.db', 'server.db-wal'].map((name) => readFile(join(server.folder, name), 'latin1')),
  );
  // Finding the sender proves that the settings are in these files as readable text. Without that,
  // not finding the password would prove nothing.
  expect(files.join()).toContain('food@example.org');
  expect(files.join()).not.toContain('letters');
  await rm(join(server.folder, 'secrets.key'));
  expect((await ada.get('/app-config')).smtp_pass).toBe('');
});

test('settings from the environment replace the whole group, and can’t be changed', async () => {
  // The environment must be set before the server starts, so the one from `beforeEach` is stopped
  // and replaced. Assigning to `server` lets `afterEach` stop the new one.
  await server.stop();
  vi.stubEnv('SMTP_HOST', 'mail.home');
  vi.stubEnv('SMTP_PASS', 'porridge');
  server = await serve();
  const { anybody } = server;
  expect((await anybody.get('/app-config/env-locks')).smtp).toBe(true);
  expect(await anybody.get('/app-config')).toMatchObject({
    smtp_host: 'mail.home',
    smtp_port: '587',
    smtp_pass: '••••••••',
  });
  // The sender isn't among the two variables set above, but it belongs to the same group and is
  // locked with it.
  const change = { key: 'smtp_from', value: 'a@example.org' };
  expect(await status(anybody, 'PUT', '/app-config', change)).toBe(409);
});
