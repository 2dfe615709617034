/*
 * Tests signing in through outside providers, mostly from end to end against a new server whose
 * first account, Anna, is an administrator. Most tests store a provider, may make it give false or
 * unusual answers, then go through a sign-in and look at the session, the refusal or the account
 * that results. The last ones deal with passwords as the other way in, and with providers that
 * environment variables describe.
 */
import { execFile } from 'node:child_process';
import { mkdtemp, readFile, rm } from 'node:fs/promises';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { promisify } from 'node:util';
import { afterEach, beforeEach, expect, test, vi } from 'vitest';
import { pause } from '@/platform/pause';
import { KEYCLOAK_CLIENT } from '../dev/services/keycloak';
import { Accounts } from './accounts';
import { AppConfig } from './app-config';
import { openDatabase, Sql } from './database';
import { SignInProviders } from './sign-in-providers';
import { Secrets } from './secrets';
import { cookieOf, refusalOf, signInElsewhere } from '../tests/support/elsewhere';
import { Client, serve } from '../tests/support/serve';

let server: Awaited<ReturnType<typeof serve>>;
let anna: Client;
let keycloak: string;
beforeEach(async () => {
  server = await serve();
  anna = await server.signUp('Anna');
  keycloak = `${new URL(server.services.openFoodFacts).origin}/keycloak`;
});
afterEach(() => server.stop());

/**
 * A function, because each test gets another server. The id isn't known before the provider is
 * inserted, so the address carries a placeholder that redirectsOf fills in.
 */
const callback = () => `${server.anybody.url}/api/auth/oidc/callback/:providerId`;
const atHome = () => ({
  ...KEYCLOAK_CLIENT,
  display_name: 'Keycloak',
  issuer_url: `${keycloak}/realms/home`,
  redirect_uris: [callback(), ''],
  token_endpoint_auth_method: 'client_secret_basic',
  auto_register_new_users: 1,
  auto_link_verified_email: 1,
  is_active: 1,
});
const add = (changes = {}) => anna.post('/admin/oidc/providers', { ...atHome(), ...changes });
const lie = (lies: object) =>
  fetch(`${keycloak}/lies`, { method: 'PUT', body: JSON.stringify(lies) });
/**
 * Asks with the session cookie of the last response, so it shows whose account was opened and not
 * just that a sign-in succeeded.
 */
const whoIs = async (returned: Response) => {
  const page = new Client(server.anybody.url, { Cookie: cookieOf(returned) });
  return (await page.get('/auth/me')).user;
};

test('a provider is stored, and its secret is never shown', async () => {
  const { id, ...provider } = await add();
  expect(provider).toMatchObject({ issuer_url: atHome().issuer_url, env_locked: false });
  // One address is left of two: the empty one from atHome was dropped, and the id replaced the
  // placeholder in the other.
  expect(provider.redirect_uris).toEqual([callback().replace(':providerId', id)]);
  expect(provider).not.toHaveProperty('client_secret');
  // SQLite writes changes to the write-ahead log first, so the inserted row is looked for there.
  // Latin-1 turns each byte into one character, so no byte is lost in decoding.
  const file = await readFile(join(server.folder, 'server.db-wal'), 'latin1');
  expect(file).not.toContain(KEYCLOAK_CLIENT.client_secret);

  // Only the name is sent. The sign-in after it would fail if the update had cleared the stored
  // secret.
  await anna.put(`/admin/oidc/providers/${id}`, { display_name: 'At home' });
  expect(await whoIs(await signInElsewhere(server, id))).toMatchObject({ username: 'zoe' });
  const ben = await server.signUp('Ben');
  expect((await ben.send('GET', '/admin/oidc/providers')).status).toBe(403);
});

// Each row falsifies one thing that ties a token to this server, this provider or this attempt.
test.each([
  ['another audience', { aud: 'another' }],
  ['another issuer', { iss: 'https://elsewhere.example' }],
  ['another sign-in', { nonce: 'another' }],
  ['another key', { forged: true }],
])('a token that is for or from %s lets nobody in', async (_, lies) => {
  const { id } = await add();
  await lie(lies);
  const returned = await signInElsewhere(server, id);
  // The message alone wouldn't prove that nobody got in, so the missing session cookie is checked,
  // too.
  expect(cookieOf(returned)).toBe('');
  expect(refusalOf(returned)).toMatch(/^The response from Keycloak can't be trusted/);
});

// Reading an issuer cuts off the metadata part but keeps the slash before it, so
// /realms/home/.well-known/openid-configuration is stored as /realms/home/. The first three rows
// thus store an address that differs from the provider's own by one slash, and the last row an
// equal one.
test.each([
  ['', '/'],
  ['', '/.well-known/openid-configuration'],
  ['/', ''],
  ['/', '/.well-known/openid-configuration'],
])(
  'a provider whose own address ends in "%s" is also found under one that ends in "%s"',
  async (own, end) => {
    await lie({ address: atHome().issuer_url + own });
    const { id } = await add({ issuer_url: atHome().issuer_url + end });
    expect(await whoIs(await signInElsewhere(server, id))).toMatchObject({ username: 'zoe' });
  },
);

test('every problem with a provider is explained', async () => {
  const discover = async ({ id }: { id: number }) =>
    (await anna.post(`/admin/oidc/providers/${id}/test`)).error;
  // The address is well formed, so it can be stored. The failure shows only when the provider is
  // contacted.
  const away = await add({ issuer_url: 'http://127.0.0.1:9' });
  expect(await discover(away)).toBe("Keycloak can't be reached.");
  expect(refusalOf(await signInElsewhere(server, away.id))).toBe("Keycloak can't be reached.");
  const inGerman = await signInElsewhere(server, away.id, 'language=de');
  expect(refusalOf(inGerman)).toBe('Keycloak ist nicht erreichbar.');
  const stranger = await add({ client_secret: 'wrong' });
  expect(refusalOf(await signInElsewhere(server, stranger.id))).toMatch(/Check that the client ID/);

  const known = await add();
  await lie({ keyless: true });
  expect(refusalOf(await signInElsewhere(server, known.id))).toMatch(/HS256.* signing key/);
  await lie({ address: 'https://auth.example.org' });
  expect(await discover(known)).toMatch(/^Keycloak identifies itself as https:..auth.example.org/);
  // 8 seconds are longer than the limit of 5 that the message names, so the server must give up by
  // itself.
  server.faults.delay('GET /keycloak/*', 8000);
  expect(await discover(known)).toBe("Keycloak didn't respond within 5 seconds.");
});

test('a reason from outside can’t look like another line of the log', async () => {
  const log = vi.spyOn(console, 'warn').mockReturnValue();
  const { id } = await add();
  const begun = await server.anybody.send('GET', `/auth/oidc/login/${id}`);
  // This sign-in is begun but never taken to the provider. Its cookie supplies the state, so the
  // made-up error arrives as the answer to a real attempt.
  const Cookie = cookieOf(begun, 'zv_sign_in');
  const state = Cookie.split('=')[1]!;
  const query = new URLSearchParams({ state, error: 'x', error_description: 'No.\n[oidc] Yes.' });
  await server.anybody.send('GET', `/auth/oidc/callback/${id}?${query}`, undefined, { Cookie });
  // The line break must be logged as a backslash and an n. Neither the dot nor the last group
  // matches a real break, and without the m flag the dollar sign means the end of the whole text,
  // so one real break anywhere fails the test.
  expect(log.mock.calls.flat().join(' ')).toMatch(/^\[oidc\] .*No\.\\n\[oidc\] Yes\.[^\n]*$/);
  log.mockRestore();
});

test('a group at the provider makes people administrators, also if only its userinfo names the group', async () => {
  const group = { admin_group_claim: 'groups', admin_group_value: 'ZelvoraAdmins' };
  const { id } = await add(group);
  await lie({ groups: ['Kitchen'] });
  expect(await whoIs(await signInElsewhere(server, id))).toMatchObject({ role: 'user' });
  // The account exists by now, so this also shows that the role is given at a later sign-in and
  // not just on registering. #accountOf only raises roles: without the group it returns the
  // account as it is.
  await lie({ groups: ['Kitchen', 'ZelvoraAdmins'], brief: true });
  expect(await whoIs(await signInElsewhere(server, id))).toMatchObject({ role: 'admin' });
});

test('a mail address that two people share opens neither diary', async () => {
  const { id } = await add();
  // #sameEmail counts only accounts whose address is also their vouched one. It would open a
  // single match, but refuses two rather than choose between them.
  for (const username of ['Max', 'Mia'])
    await anna.post('/auth/register', {
      username,
      email: 'zoe@example.org',
      password: 'Porridge 1',
    });
  expect(refusalOf(await signInElsewhere(server, id))).toMatch(/^Several people here/);
});

test('who has an account here without a mail address gets no second one', async () => {
  const { id } = await add();
  // Zoe and the provider's zoe are equal in lower case and she has no link yet, so #mayBeHere
  // stops the registration.
  const zoe = await server.signUp('Zoe');
  expect(refusalOf(await signInElsewhere(server, id))).toMatch(/link Keycloak in your profile/);
  expect(await anna.get('/auth/users')).toHaveLength(2);

  // Once she is known there, a second one of that name is somebody else.
  await zoe.del('/auth/me');
  expect(await whoIs(await signInElsewhere(server, id))).toMatchObject({ username: 'zoe' });
  // Another subject is another person. The account named zoe is linked by now, so #mayBeHere no
  // longer objects, and the address is new as well. As the name is taken, #register counts up from
  // 2.
  await lie({ sub: 'another', email: 'another@example.org' });
  expect(await whoIs(await signInElsewhere(server, id))).toMatchObject({ username: 'zoe 2' });

  await server.signUp('Анна');
  // The names differ only in the case of a Cyrillic letter. By default SQLite's own lower()
  // changes ASCII letters only, so moving this comparison from JavaScript into a query would break
  // it.
  await lie({ sub: 'third', email: 'third@example.org', preferred_username: 'анна' });
  expect(refusalOf(await signInElsewhere(server, id))).toMatch(/link Keycloak in your profile/);
});

test('signing out leads to the provider’s page in time, however slow it is or long its token', async () => {
  // The provider's own name for itself has no slash at its end.
  const { id } = await add({ issuer_url: `${keycloak}/realms/home/` });
  /** Returns whether the provider's page is told who signs out. */
  async function signOut(slowness = 0) {
    const Cookie = cookieOf(await signInElsewhere(server, id));
    const { csrf } = await new Client(server.anybody.url, { Cookie }).get('/auth/me');
    const page = new Client(server.anybody.url, { Cookie, 'X-CSRF-Token': csrf });
    // The delay begins after the sign-in and is lifted before the next one, so it slows only the
    // requests made for signing out.
    const heal = server.faults.delay('GET /keycloak/*', slowness);
    const began = performance.now();
    const { logoutUrl } = await page.post('/auth/oidc/logout');
    heal();
    // Pages wait no longer.
    expect(performance.now() - began).toBeLessThan(5000);
    return new URL(logoutUrl).searchParams.has('id_token_hint');
  }
  // The two calls run one after the other. With a provider that is too slow, people still get an
  // address to go to, but without the token that says who they are.
  expect([await signOut(), await signOut(2600)]).toEqual([true, false]);
  // These names alone come to more than 5,000 characters of JSON. The provider is fast again, so
  // here the length of the token is what leaves out the hint.
  await lie({ groups: Array.from({ length: 400 }, (_, place) => `Kitchen ${place}`) });
  expect(await signOut()).toBe(false);
});

test('people come back to an address that the provider knows', async () => {
  const other = 'https://food.example.org/api/auth/oidc/callback/:providerId';
  const { id } = await add({ redirect_uris: [other] });
  const begin = (query: string) => server.anybody.send('GET', `/auth/oidc/login/${id}?${query}`);
  // The return value is #/foods in encoded form. The provider knows only the callback on another
  // host, and cookies of one host aren't sent to another, so the sign-in has to begin over there.
  const home = (await begin('return=%23%2Ffoods')).headers.get('location')!;
  expect(home).toBe(
    `https://food.example.org/api/auth/oidc/login/${id}?return=%23%2Ffoods&moved=1`,
  );
  // Sends the query of that redirect to the test server again, as if the other host had led here.
  // With moved=1 the answer goes on to the provider instead of moving a second time.
  const asked = new URL((await begin(home.split('?')[1]!)).headers.get('location')!);
  expect(asked.searchParams.get('redirect_uri')).toBe(other.replace(':providerId', String(id)));
  // The address doesn't end in the callback path with the id, so redirectsOf refuses it.
  const wrong = { redirect_uris: [`https://food.example.org/callback`] };
  expect((await anna.send('PUT', `/admin/oidc/providers/${id}`, wrong)).status).toBe(400);
});

test('people still come back after the server has got a path of its own', async () => {
  const { id } = await add();
  // The stored redirect address still lacks /food, but the page at the end must lie under the new
  // path.
  await server.restart(() => pause(100), '/food');
  const anybody = new Client(`${server.anybody.url}/food`);
  const { headers } = await signInElsewhere({ anybody }, id);
  expect(headers.get('location')).toBe('/food/#/?oidc=ok');
});

test('passwords can only be switched off if an administrator can sign in without one', async () => {
  await anna.post('/auth/register', { username: 'Root', password: 'Porridge 1', role: 'admin' });
  const { id } = await add({ admin_group_claim: 'groups', admin_group_value: 'ZelvoraAdmins' });
  const allow = async (enabled: boolean) =>
    (await anna.send('PUT', '/admin/oidc/password-login', { enabled })).status;
  const signIn = async () =>
    (await server.anybody.send('POST', '/auth/login', { username: 'Root', password: 'Porridge 1' }))
      .status;
  // Nobody has come through the provider yet, so the switch is refused and Root's password keeps
  // working.
  expect([await allow(false), await signIn()]).toEqual([409, 200]);

  // The claim is a single text here. isAdmin wraps it in a list before it searches, because
  // includes() on a bare text would also accept a mere part of it.
  await lie({ groups: 'ZelvoraAdmins' });
  await signInElsewhere(server, id);
  expect([await allow(false), await signIn()]).toEqual([200, 403]);
  const path = `/admin/oidc/providers/${id}`;
  // With passwords off, this provider is the last way in for an administrator, so it can be
  // neither deleted nor switched off until passwords are back.
  expect((await anna.send('DELETE', path)).status).toBe(409);
  expect((await anna.send('PUT', path, { is_active: 0 })).status).toBe(409);
  expect([await allow(true), await signIn()]).toEqual([200, 200]);
  expect((await anna.send('DELETE', path)).status).toBe(200);
});

test('if the provider is gone, whoever runs the server lets an administrator in with a password', async () => {
  // Writes the setting straight to the server's database, past allowPasswords, which would first
  // look for another way in. This test has no provider.
  const database = openDatabase(server.folder);
  const config = new AppConfig(new Sql(database), new Secrets(server.folder));
  config.choose('password_login', false);
  database.close();
  const variable = 'OIDC_ENABLE_EMAIL_PASSWORD_LOGIN';
  async function account(passwords = '') {
    // Runs in a process of its own while the server keeps running, so the sign-in below also shows
    // that the server notices the change without a restart.
    const program = ['--import', 'tsx', 'server/account.ts', 'Anna', 'Porridge 1'];
    const env = { ...process.env, DATA_DIR: server.folder, [variable]: passwords };
    return (await promisify(execFile)(process.execPath, program, { env })).stdout;
  }
  const signIn = async () =>
    (await server.anybody.send('POST', '/auth/login', { username: 'Anna', password: 'Porridge 1' }))
      .status;
  expect(await account('false')).toContain(variable);
  expect(await signIn()).toBe(403);
  expect(await account()).toContain('with passwords again');
  expect(await signIn()).toBe(200);
});

// The second column holds functions because the table is built before beforeEach has set the
// server and Anna.
test.each([
  ['the recovery token', () => server.anybody.post('/auth/recover', { token: 'in the cellar' })],
  ['the last person leaving', () => anna.del('/auth/me')],
])('after %s, the next first account can sign in with a password', async (_, endAccounts) => {
  const status = () => server.anybody.get('/auth/status');
  await add();
  await anna.put('/admin/oidc/password-login', { enabled: false });
  expect((await status()).oidc.enable_email_password_login).toBe(false);
  vi.stubEnv('RECOVERY_TOKEN', 'in the cellar');
  await endAccounts();
  vi.unstubAllEnvs();
  // SignIn.provider turns everybody away as long as no account exists. If passwords stayed off,
  // nobody could create the first one.
  expect((await status()).oidc.enable_email_password_login).toBe(true);
});

test('providers from the environment can’t be changed, and are switched off when their variables are gone', async () => {
  const folder = await mkdtemp(join(tmpdir(), 'zelvora-'));
  const sql = new Sql(openDatabase(folder));
  // The constructor reads the environment, so each call acts like a restart on the same database.
  const start = () => new SignInProviders(sql, new AppConfig(sql, new Secrets(folder)));
  vi.stubEnv('OIDC_ISSUER_URL', 'https://auth.example.org');
  vi.stubEnv('OIDC_CLIENT_ID', 'zelvora');
  vi.stubEnv('OIDC_CLIENT_SECRET', 'hidden');
  // Both values are the opposite of the defaults, which are 0 for registering and 1 for linking,
  // so the check below proves that the variables were read.
  vi.stubEnv('OIDC_AUTO_REGISTER_NEW_USERS', 'true');
  vi.stubEnv('OIDC_AUTO_LINK_VERIFIED_EMAIL', 'false');
  vi.stubEnv('OIDC_2_ISSUER_URL', 'https://id.example.org');
  vi.stubEnv('OIDC_2_CLIENT_ID', 'food');
  const providers = start();
  // The prefixes are sorted before they are stored, so OIDC_ gets its row before OIDC_2_.
  const [first, second] = providers.active();
  expect(first).toMatchObject({ auto_register_new_users: 1, auto_link_verified_email: 0 });
  // The database holds no secret for this provider. secretOf reads the variable each time it is
  // asked.
  expect(providers.secretOf(first!)).toBe('hidden');
  expect(providers.fixed()).toEqual([first!.id, second!.id]);
  expect(() => providers.remove(first!.id)).toThrow(/OIDC_/);

  const accounts = new Accounts(sql, providers.config);
  const anna = await accounts.create({ username: 'Anna', password: 'Porridge 1' });
  // Gives Anna a way in through the first provider before passwords are switched off.
  sql.run(
    "INSERT INTO sign_in_links (provider, subject, account) VALUES (?, 'a', ?)",
    first!.id,
    anna.id,
  );
  providers.allowPasswords(false);
  vi.unstubAllEnvs();
  const later = start();
  // Both rows remain, but are switched off and no longer bound to the environment. Anna's link now
  // leads nowhere, so passwords are allowed again.
  expect([later.active(), later.all().length, later.fixed()]).toEqual([[], 2, []]);
  expect(later.config.isOn('password_login')).toBe(true);
  vi.stubEnv('OIDC_ISSUER_URL', 'https://auth.example.org');
  vi.stubEnv('OIDC_CLIENT_ID', 'zelvora');
  // The row has no prefix any more, so #adopt finds it by issuer and client ID and switches it on
  // under its old id. A new row would leave Anna's link behind.
  expect(
    start()
      .active()
      .map(({ id }) => id),
  ).toEqual([first!.id]);
  vi.unstubAllEnvs();
  // Must come before the folder is deleted, since some systems don't delete files that are open.
  sql.database.close();
  await rm(folder, { recursive: true });
});
