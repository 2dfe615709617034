/*
 * Tests accounts, sessions and sign-ins over HTTP, each test against a server of its own.
 * `server.anybody` asks without an account, and `signUp` returns a client for a named person.
 * Cookies, CSRF tokens and origins are passed by hand where a test is about them. Tests about
 * waiting replace `Date.now`, so that time moves only when they say so.
 */
import { createHash } from 'node:crypto';
import { writeFile } from 'node:fs/promises';
import { join } from 'node:path';
import { afterEach, beforeEach, expect, test, vi } from 'vitest';
import { cookieOf, refusalOf, signInElsewhere } from '../tests/support/elsewhere';
import { Client, serve } from '../tests/support/serve';
import { isPassword } from './passwords';

let server: Awaited<ReturnType<typeof serve>>;
beforeEach(async () => void (server = await serve()));
afterEach(() => server.stop());

const anna = { username: 'Anna', password: 'Porridge 1' };

/** A page of the server that has just made the first account. */
async function browser() {
  const Cookie = cookieOf(await server.anybody.send('POST', '/auth/register', anna));
  // Asks with the new cookie, so the CSRF token is the one for this session.
  const { csrf } = await new Client(server.anybody.url, { Cookie }).get('/auth/me');
  return { Cookie, 'X-CSRF-Token': csrf };
}

test('the first account becomes the administrator and takes over what was saved before', async () => {
  const { anybody } = server;
  expect(await anybody.get('/auth/me')).toEqual({ user: null, csrf: expect.any(String) });
  // Nobody has an account yet, so this food and the note belong to no one until Anna registers.
  await anybody.post('/foods', { name: 'Oats' });
  await anybody.put('/diary/2026-03-05', { notes: 'slept well' });

  const { token } = await anybody.post('/auth/register', anna);
  const phone = new Client(anybody.url, { Authorization: `Bearer ${token}` });
  expect((await phone.get('/auth/me')).user).toMatchObject({ username: 'Anna', role: 'admin' });
  expect(await phone.get('/foods')).toHaveLength(1);
  expect((await phone.get('/diary/2026-03-05')).notes).toBe('slept well');

  // From the first account on, strangers can neither read nor register. The administrator can
  // still make accounts for others.
  expect((await anybody.send('GET', '/foods')).status).toBe(401);
  expect((await anybody.send('POST', '/auth/register', { ...anna, username: 'Eve' })).status).toBe(
    403,
  );
  expect((await phone.post('/auth/register', { ...anna, username: 'Ben' })).user.role).toBe('user');
  const cleo = await server.signUp('Cleo');
  expect(await cleo.get('/foods')).toEqual([]);
  // Somebody else's food answers 404, just like one that doesn't exist.
  expect((await cleo.send('GET', '/foods/1')).status).toBe(404);
  expect((await cleo.send('PUT', '/foods/1', { name: 'Mine' })).status).toBe(404);
});

test('a server asks to be set up until somebody has used it', async () => {
  const unused = await serve('', undefined, { isNew: true });
  const isAwaited = async ({ anybody }: typeof server) =>
    (await anybody.get('/auth/status')).setup_required;
  expect([await isAwaited(unused), await isAwaited(server)]).toEqual([true, false]);
  const { id } = await unused.anybody.post('/foods', { name: 'Oats' });
  expect(await isAwaited(unused)).toBe(false);
  // The server is empty again after this, and yet it doesn't ask to be set up a second time.
  await unused.anybody.del(`/foods/${id}`);
  expect(await isAwaited(unused)).toBe(false);
  await unused.stop();
});

test('the page that made the first account goes on writing with the token it had', async () => {
  // This token is fetched before there is any account. The page keeps it and only gets a new
  // cookie, as it would without being loaded again.
  const { csrf } = await server.anybody.get('/auth/me');
  const made = await server.anybody.send('POST', '/auth/register', anna);
  const page = { Cookie: cookieOf(made), 'X-CSRF-Token': csrf };
  const saved = await server.anybody.send('PUT', '/auth/profile', { nickname: 'An' }, page);
  expect((await saved.json()).user.nickname).toBe('An');
});

test('a write needs the session’s CSRF token, and other sites are always refused', async () => {
  const page = await browser();
  const write = async (headers: Record<string, string>) =>
    (await server.anybody.send('POST', '/foods', { name: 'Oats' }, headers)).status;
  expect(await write({ Cookie: page.Cookie })).toBe(403);
  // An `Authorization` header of another kind doesn't stand in for the CSRF token.
  expect(await write({ Cookie: page.Cookie, Authorization: 'Basic YTpi' })).toBe(403);
  // Cookie and token are right in these two, so the refusal comes from the headers about the
  // origin. Even `same-site`, such as a neighbouring subdomain, counts as elsewhere.
  expect(await write({ ...page, Origin: 'https://elsewhere.example' })).toBe(403);
  expect(await write({ ...page, 'Sec-Fetch-Site': 'same-site' })).toBe(403);
  expect(await write({ ...page, Origin: server.anybody.url })).toBe(200);
});

test('without accounts only the server’s own pages and apps on the same device are let in', async () => {
  const read = async (Origin: string) => {
    // The same useless token goes along both times, so the origin alone decides.
    const headers = { Origin, Authorization: 'Bearer zv.x.y' };
    return (await server.anybody.send('GET', '/diary', undefined, headers)).status;
  };
  expect(await read('https://elsewhere.example')).toBe(403);
  expect(await read('https://localhost')).toBe(200);
});

test('browsers send cookies along only from the phone’s app, never from other sites', async () => {
  const credentials = async (Origin: string) => {
    const asked = { Origin, 'Access-Control-Request-Method': 'GET' };
    const { headers } = await server.anybody.send('OPTIONS', '/diary', undefined, asked);
    // Both origins are allowed to ask. Only the second header differs, and without it a browser
    // keeps answers to requests with cookies from the page.
    expect(headers.get('access-control-allow-origin')).toBe(Origin);
    return headers.get('access-control-allow-credentials');
  };
  expect(await credentials('https://localhost')).toBe('true');
  expect(await credentials('https://elsewhere.example')).toBeNull();
});

test('signing out ends the session, and a wrong token never falls back to a cookie', async () => {
  const page = await browser();
  const me = async (headers: Record<string, string>) =>
    (await server.anybody.send('GET', '/auth/me', undefined, headers)).status;
  // The cookie is still good here, as the sign-out after it shows, but the wrong token decides.
  expect(await me({ ...page, Authorization: 'Bearer zv.x.y' })).toBe(401);
  expect((await server.anybody.send('POST', '/auth/logout', undefined, page)).status).toBe(200);
  expect(await me(page)).toBe(401);
});

test('no other site can sign people out', async () => {
  await server.signUp('Anna');
  const deleted = async (Origin: string) => {
    const answer = await server.anybody.send('POST', '/auth/logout', undefined, { Origin });
    // The status is 200 either way. What matters is whether the answer has a `Set-Cookie` header,
    // without which the browser keeps its session.
    return [answer.status, answer.headers.getSetCookie().length];
  };
  expect(await deleted('https://elsewhere.example')).toEqual([200, 0]);
  expect(await deleted(server.anybody.url)).toEqual([200, 1]);
});

test('after some failed sign-ins people have to wait', async () => {
  await server.anybody.post('/auth/register', anna);
  const attempt = async (password: string) =>
    (await server.anybody.send('POST', '/auth/login', { ...anna, password })).status;
  const now = Date.now();
  // The clock stands still, so no waiting time passes between the attempts.
  vi.spyOn(Date, 'now').mockReturnValue(now);
  const guesses = await Promise.all(Array.from({ length: 9 }, () => attempt('guess')));
  // Five of the nine guesses are told that they are wrong. After them even the right password has
  // to wait, and two seconds later it is accepted.
  expect(guesses.filter((status) => status === 401)).toHaveLength(5);
  expect(await attempt(anna.password)).toBe(429);
  vi.spyOn(Date, 'now').mockReturnValue(now + 2000);
  expect(await attempt(anna.password)).toBe(200);
});

test('many sign-ins at once slow nobody else down, and a refused one may be tried again at once', async () => {
  await server.anybody.post('/auth/register', anna);
  // Gives the server a page to send while the crowd is signing in.
  await writeFile(join(server.folder, 'index.html'), '');
  vi.spyOn(Date, 'now').mockReturnValue(Date.now());
  let checked = 0;
  const signIn = async (username: string) => {
    const { status } = await server.anybody.send('POST', '/auth/login', { ...anna, username });
    // Only the strangers get a 401, so this counts how many of them have been answered so far.
    checked += Number(status === 401);
    return status;
  };
  const names = Array.from({ length: 15 }, (_, n) => `stranger ${n}`);
  const crowd = [...names, ...Array<string>(8).fill(anna.username)].map(signIn);
  await fetch(server.anybody.url);
  // The page arrived while most of the crowd was still waiting, so it didn't have to stand in line
  // behind them.
  expect(checked).toBeLessThan(5);
  expect(await Promise.all(crowd)).toContain(429);
  // The clock hasn't moved since the 429s, so being turned away by the crowd costs no waiting
  // time.
  expect(await signIn(anna.username)).toBe(200);
});

test('strangers who try passwords keep nobody from signing in where they have signed in before', async () => {
  // Returns the cookie by which the server knows a browser where somebody has signed in, as name
  // and value without its attributes.
  const markIn = (answer: Response) =>
    answer.headers
      .getSetCookie()
      .find((cookie) => cookie.startsWith('zv_known_'))!
      .split(';')[0]!;
  const made = await server.anybody.send('POST', '/auth/register', anna);
  const mark = markIn(made);
  const admin = new Client(server.anybody.url, {
    Authorization: `Bearer ${(await made.json()).token}`,
  });
  await admin.post('/auth/register', { ...anna, username: 'Ben' });
  const signIn = async (Cookie = '', changes = {}) =>
    (await server.anybody.send('POST', '/auth/login', { ...anna, ...changes }, { Cookie })).status;
  /** Signs in several times at once, while as many strangers wait as the server lets in. */
  const inCrowd = async (...all: Parameters<typeof signIn>[]) => {
    // These checks go straight to `isPassword`, without a request, and keep it busy while the
    // sign-ins arrive.
    const crowd = Array.from({ length: 10 }, () => isPassword('a guess'));
    const answers = await Promise.all(all.map((one) => signIn(...one)));
    await Promise.all(crowd);
    // Which sign-in is answered how may vary between equal ones, so the answers are compared in
    // sorted order.
    return answers.sort();
  };
  vi.spyOn(Date, 'now').mockReturnValue(Date.now());
  const forged = mark.replace(/.{9}$/, 'AAAAAAAAA');
  // No mark, Anna's mark used for Ben, and a mark with a changed ending: none of them gets past
  // the crowd. Of the two sign-ins with the true mark, one succeeds.
  const foreign = [[], [mark, { username: 'Ben' }], [forged]] satisfies Parameters<typeof signIn>[];
  // However often somebody tries at once, they have one place in line.
  expect(await inCrowd(...foreign, [mark], [mark])).toEqual([200, 429, 429, 429, 429]);

  const guess = { password: 'a guess' };
  // Five wrong guesses without a mark make unmarked sign-ins wait, but not the marked one. Five
  // more with the mark use up its own attempts.
  for (let n = 0; n < 5; n++) await signIn('', guess);
  expect([await signIn(), await signIn(mark)]).toEqual([429, 200]);
  for (let n = 0; n < 5; n++) await signIn(mark, guess);
  expect(await signIn(mark)).toBe(429);

  // A minute later the waiting is over. `Date.now()` in the argument still returns the time that
  // was fixed before.
  vi.mocked(Date.now).mockReturnValue(Date.now() + 60_000);
  const changed = { current_password: anna.password, new_password: 'Porridge 2' };
  // A new password brings a new mark. Of the old and the new one, only one gets past the crowd.
  const renewed = markIn(await admin.send('PUT', '/auth/password', changed));
  const now = { password: 'Porridge 2' };
  expect(await inCrowd([mark, now], [renewed, now])).toEqual([200, 429]);
});

test('the recovery token ends all accounts and keeps the administrator’s data', async () => {
  const phone = await server.signUp('Anna');
  await phone.post('/foods', { name: 'Oats' });
  vi.stubEnv('RECOVERY_TOKEN', 'found in the cellar');
  expect((await server.anybody.send('POST', '/auth/recover', { token: '' })).status).toBe(403);
  await server.anybody.post('/auth/recover', { token: 'found in the cellar' });
  vi.unstubAllEnvs();
  expect((await server.anybody.get('/auth/status')).active).toBe(false);
  // Without accounts anybody can read again, and so finds the food that was Anna's.
  expect(await server.anybody.get('/foods')).toHaveLength(1);
});

/**
 * Offers a sign-in provider with the given options and returns its id. Anna is signed up first, so
 * she is the administrator and people from the provider become ordinary users.
 */
async function offerProvider(options = {}): Promise<number> {
  await server.signUp('Anna');
  const offered = await fetch(`${server.anybody.url}/test/provider`, {
    method: 'POST',
    body: JSON.stringify(options),
  });
  return (await offered.json()).id;
}

test('after a sign-in with a provider the browser is on the page that it wanted', async () => {
  const id = await offerProvider();
  expect((await server.anybody.get('/auth/status')).oidc.providers).toEqual([
    { id, display_name: 'Kitchen Key', logo_url: null },
  ]);
  const returned = await signInElsewhere(
    server,
    id,
    `return=${encodeURIComponent('#/goals?tab=2')}`,
  );
  // The wanted page already has a query, so `oidc=ok` is added to it with `&`.
  expect(returned.headers.get('location')).toBe('/#/goals?tab=2&oidc=ok');
  const page = new Client(server.anybody.url, { Cookie: cookieOf(returned) });
  const { user, csrf } = await page.get('/auth/me');
  expect(user).toMatchObject({ username: 'zoe', role: 'user', has_password: false });
  const end = await page.send('POST', '/auth/oidc/logout', undefined, { 'X-CSRF-Token': csrf });
  expect((await end.json()).logoutUrl).toMatch(
    /realms.home.protocol.openid-connect.logout.id_token_hint=/,
  );
});

test('a provider’s mail address opens no account whose address its person has entered, and makes no second one', async () => {
  const id = await offerProvider();
  const admin = await server.signUp('Anna');
  // Signs in at the provider under this name, and returns the username of the account that opened,
  // or null if there is no session.
  const signedIn = async (name: string) => {
    const Cookie = cookieOf(await signInElsewhere(server, id, '', name));
    const me = await server.anybody.send('GET', '/auth/me', undefined, { Cookie });
    return me.ok ? (await me.json()).user.username : null;
  };
  const add = (username: string, email: string | null) =>
    admin.post('/auth/register', { username, email, password: 'Porridge 1' });
  await add('Ben', null);
  const ben = await server.signUp('Ben');
  // Ben enters Cleo's address himself. That must not let Cleo into his account, and she gets no
  // account of her own either.
  await ben.put('/auth/profile', { email: 'cleo@example.org' });
  expect(await signedIn('Cleo')).toBe(null);

  await add('Cleo S', 'Cleo@example.org');
  await add('Dora S', 'dora@example.org');
  const dora = await server.signUp('Dora S');
  await dora.put('/auth/profile', { email: 'emil@example.org' });
  // Cleo gets in by the address that the administrator entered, though its capitals differ. Dora
  // replaced hers with Emil's, so neither her old address nor his opens her account.
  expect(await Promise.all(['Cleo', 'Dora', 'Emil'].map(signedIn))).toEqual(['Cleo S', null, null]);
});

test('somebody without an account is told so after signing in at a provider, and gets no session', async () => {
  // With this option the provider's people get no account by signing in.
  const id = await offerProvider({ auto_register_new_users: 0 });
  const returned = await signInElsewhere(server, id, '');
  expect(cookieOf(returned)).toBe('');
  expect(refusalOf(returned)).toMatch(/^Nobody here uses this/);
});

test('a phone exchanges its code for a token only once, and only with its verifier', async () => {
  const id = await offerProvider();
  const verifier = 'v'.repeat(43);
  // The sign-in carries only this hash, and the verifier itself is shown when the code is
  // redeemed, as in PKCE. 43 characters are the shortest verifier that its standard allows.
  const challenge = createHash('sha256').update(verifier).digest('base64url');
  const redeem = async (code: string | null, verifier: string) =>
    server.anybody.send('POST', '/auth/oidc/handoff', { code, verifier });
  // Each call signs in anew, so every attempt below can have a fresh code.
  const codeOf = async () => {
    const returned = await signInElsewhere(
      server,
      id,
      `mobile=1&return=%23%2F&app_challenge=${challenge}`,
    );
    return new URL(returned.headers.get('location')!).searchParams.get('code');
  };
  expect((await redeem(await codeOf(), 'another')).status).toBe(400);
  const code = await codeOf();
  const { token } = await (await redeem(code, verifier)).json();
  const phone = new Client(server.anybody.url, { Authorization: `Bearer ${token}` });
  const { user } = await phone.get('/auth/me');
  // The middle part of the token is readable JSON with the account's id.
  expect(JSON.parse(Buffer.from(token.split('.')[1], 'base64url').toString()).id).toBe(user.id);
  // The verifier is right this time, so the 400 is because the code was used before.
  expect((await redeem(code, verifier)).status).toBe(400);
});
