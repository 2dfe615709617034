/*
 * Runs the account code against a test server and an in-process phone, and checks whom the app
 * shows after sign-in links, refusals, outages and the end of all accounts. The start function
 * fills the phone's storage first and imports the app's modules afterwards, so whatever they read
 * is already there. With a stored user, loadAuthState shows that person at once and asks the
 * server in the background, so several tests have to wait for the outcome. Tests steer the server
 * through its faults and compare the shown name and the token.
 */
import { get } from 'svelte/store';
import { expect, onTestFinished, test, vi } from 'vitest';
import { pause } from '@/platform/pause';
import { startPhone } from '../../../dev/phone/in-process';
import { openWindowOn } from '../../../dev/phone/window';
import { serve } from '../../../tests/support/serve';

/** Starts a phone that knows Ada, while an answer about Ben's session is on its way to it. */
async function start() {
  const server = await serve();
  const sessionOf = async (name: string) => {
    const person = await server.signUp(name);
    const token = person.headers.Authorization!.slice('Bearer '.length);
    return { token, user: (await person.get('/auth/me')).user };
  };
  const [ada, ben] = [await sessionOf('Ada'), await sessionOf('Ben')];
  const { phone } = startPhone();
  openWindowOn(phone);
  phone.secureStorage.put('zv:authToken', ada.token);
  const kept = {
    'zv:nativeMode': 'server',
    'zv:serverUrl': server.anybody.url,
    'zv:cachedUser': JSON.stringify(ada.user),
    'zv:cachedUserMgmt': '1',
  };
  for (const [key, value] of Object.entries(kept)) localStorage.setItem(key, value);
  const { getAuthToken, loadAuthToken } = await import('@/app/runtime');
  const { currentUser } = await import('@/app/session');
  const account = await import('.');
  await loadAuthToken();
  onTestFinished(async () => {
    server.faults.clear();
    await server.stop();
  });
  const who = () => [get(currentUser)?.username, getAuthToken()];
  const asked = (path: string) => server.faults.requests.filter((one) => one.path === path).length;
  const client = await server.signUp('Ada');
  return { ...account, ada, ben, client, faults: server.faults, who, asked };
}
const link = (session: { token: string }) => new URLSearchParams(session);
/**
 * Leaves the mark without which a sign-in link is ignored: the present time in milliseconds, as
 * text.
 */
const begin = () => localStorage.setItem('zv:signInBegun', String(Date.now()));

test('a sign-in link works only where somebody asked for it, and once', async () => {
  const { loadAuthState, followSignInLink, ada, ben, who } = await start();
  await loadAuthState();
  await followSignInLink(link({ token: ben.token }));
  expect(who()).toEqual(['Ada', ada.token]);
  begin();
  await followSignInLink(link({ token: ben.token }));
  expect(who()).toEqual(['Ben', ben.token]);
  // The link before has used up the mark, so this one changes nothing.
  await followSignInLink(link({ token: ada.token }));
  expect(who()).toEqual(['Ben', ben.token]);
});

test('a late answer about the last person doesn’t sign the next one out', async () => {
  vi.spyOn(console, 'warn').mockImplementation(() => {});
  const { loadAuthState, followSignInLink, ben, faults, who, asked } = await start();
  // The refusal counts for one request, so the check after Ben's sign-in gets a real answer.
  // checkSession waits for status and person together, so holding the status keeps the check about
  // Ada open until the release.
  faults.answer('GET /api/auth/me', 401, {}, 1);
  const release = faults.hold('GET /api/auth/status', 1);
  await loadAuthState();
  expect(who()[0]).toBe('Ada');
  // Two of the three requests come from start, which asked once for Ada and once for Ben. The
  // third belongs to the open check, so Ada's refusal is under way before Ben signs in.
  await vi.waitFor(() => expect(asked('/api/auth/me')).toBe(3));
  begin();
  await followSignInLink(link({ token: ben.token }));
  release();
  // Ben is shown before the release already, so there is no change to wait for. The pause gives
  // the late answer time to arrive, and sameSession has to make checkSession drop it.
  await new Promise((resolve) => setTimeout(resolve, 200));
  expect(who()).toEqual(['Ben', ben.token]);
});

test('after the server has ended a session, nobody is signed in', async () => {
  const { loadAuthState, faults, who } = await start();
  // The status still says that there are accounts, so an answer without a user makes believe end
  // the session.
  faults.answer('GET /api/auth/me', 401, { error: 'Sign in first.' });
  await loadAuthState();
  await vi.waitFor(() => expect(who()[0]).toBeUndefined());
  expect(['hv:userId', 'zv:cachedUser'].map((key) => localStorage.getItem(key))).toEqual([
    null,
    null,
  ]);
});

test('a refusal ends the session, but not while somebody makes the server’s first account', async () => {
  const { checkSession, followSessionEnd, faults, who } = await start();
  const { makesFirstAccount } = await import('@/app/session');
  const { request } = await import('@/app/server/request');
  await checkSession();
  followSessionEnd();
  // Set after checkSession, which needs a real answer to show Ada.
  for (const path of ['/foods', '/auth/me'])
    faults.answer(`GET /api${path}`, 401, { error: 'Sign in first.' });
  const askFoods = () => expect(request('GET', '/api/foods')).rejects.toThrow();
  makesFirstAccount.set(true);
  await askFoods();
  await pause(100);
  expect(who()[0]).toBe('Ada');
  makesFirstAccount.set(false);
  await askFoods();
  await vi.waitFor(() => expect(who()[0]).toBeUndefined());
});

test('without accounts the one user stays signed in while the server is away', async () => {
  vi.spyOn(console, 'warn').mockImplementation(() => {});
  const { loadAuthState, faults, who } = await start();
  localStorage.removeItem('zv:cachedUser');
  localStorage.setItem('zv:cachedUserMgmt', '0');
  // A 503 is no clear answer: signedOut throws it on, and showLast falls back to the local user
  // because the stored 0 says that there are no accounts.
  faults.answer('GET /api/auth/:what', 503, {});
  await loadAuthState();
  expect([who()[0], localStorage.getItem('hv:userId')]).toEqual(['local', null]);
});

test('if the server is away at the start, the app asks it again later', async () => {
  vi.spyOn(console, 'warn').mockImplementation(() => {});
  const { loadAuthState, faults, who } = await start();
  localStorage.removeItem('zv:cachedUser');
  faults.answer('GET /api/auth/me', 502, 'Bad gateway', 1);
  // Taken before the spy is set, or the replacement would call itself. It cuts the 5000 ms of
  // askAgain to 50, which fits into the time that waitFor allows, and leaves other delays as they
  // are.
  const { setTimeout } = globalThis;
  vi.spyOn(globalThis, 'setTimeout').mockImplementation(((run: () => void, ms = 0) =>
    setTimeout(run, ms === 5000 ? 50 : ms)) as typeof setTimeout);
  await loadAuthState();
  expect(who()[0]).toBeUndefined();
  await vi.waitFor(() => expect(who()[0]).toBe('Ada'));
});

test.each([
  ['goes on with its settings if they belong to the one who is left', 'ada', ['oz', null]],
  ['gets the settings of the one who is left from the server', 'ben', [null, 'kJ']],
] as const)('after all accounts have ended, a device %s', async (_, who, left) => {
  const { loadAuthState, client, ...people } = await start();
  await client.put('/settings', { key: 'energyUnit', value: 'kJ' });
  // Decides whose device this is. Ada is the one who is left: on her device the local oz stays and
  // her kJ isn't fetched, while on Ben's device oz goes and kJ comes from the server.
  localStorage.setItem('zv:cachedUser', JSON.stringify(people[who].user));
  localStorage.setItem('hv:userId', String(people[who].user.id));
  const { getSetting, setSetting } = await import('@/app/settings');
  setSetting('waterUnit', 'oz');
  await client.del('/auth/management');
  await loadAuthState();
  await vi.waitFor(() => expect(people.who()[0]).toBe('local'));
  expect(['waterUnit', 'energyUnit'].map((key) => getSetting(key))).toEqual(left);
});
