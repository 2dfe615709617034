/*
 * Checks what signing out does to a session, depending on whether the person wants to sign in by
 * fingerprint. The laptop uses the same session as the phone, so its requests show whether the
 * server still accepts it. Each start imports the modules again, which leaves the phone's storage
 * as the link between two starts.
 */
import { get } from 'svelte/store';
import { expect, test } from 'vitest';
import { startSignedIn } from '../../../dev/phone/signed-in';

const SAVED = 'zv:biometric:token';

/** Starts Ann's phone. `open` returns the modules of the app as they are after the latest start. */
async function start({ byFinger }: { byFinger: boolean }) {
  const { restart, ...rest } = await startSignedIn();
  async function open() {
    const [runtime, session, account, finger, { settings, reloadSettingStores }] =
      await Promise.all([
        import('@/app/runtime'),
        import('@/app/session'),
        import('.'),
        import('./fingerprint'),
        import('@/app/settings'),
      ]);
    reloadSettingStores();
    const who = () => get(session.currentUser)?.username;
    return { ...runtime, ...account, ...finger, settings, who };
  }
  const phone = await open();
  await phone.loadAuthState();
  phone.settings.biometricLoginEnabled.set(byFinger);
  // The functions returned here belong to the first start. After reopen a test has to use those
  // that reopen returns.
  return { ...rest, ...phone, reopen: async () => (await restart(), open()) };
}

test('with a fingerprint people can open their session again after signing out', async () => {
  const { logout, laptop, reopen, who } = await start({ byFinger: true });
  await logout();
  expect(who()).toBeUndefined();
  const phone = await reopen();
  await phone.loadAuthState();
  // The kept token alone signs nobody in: it waits until reopenSession is called with it.
  expect([phone.who(), phone.getAuthToken()]).toEqual([undefined, null]);
  await phone.enterSession((await phone.reopenSession(phone.readSavedToken()!))!);
  expect(phone.who()).toBe('ann');
  expect((await laptop.get('/auth/me')).user.username).toBe('ann');
});

test('without a fingerprint the session ends, and so does one that was kept for somebody else', async () => {
  const { logout, laptop, readSavedToken, saveTokenForBiometric, getAuthToken, faults } =
    await start({ byFinger: false });
  // This token differs from Ann's own, so keepForFinger asks the server to close it.
  await saveTokenForBiometric('of somebody else');
  await logout();
  expect([readSavedToken(), getAuthToken()]).toEqual([null, null]);
  expect((await laptop.send('GET', '/auth/me')).status).toBe(401);
  const ended = faults.requests.filter(({ path }) => path === '/api/auth/logout');
  // One request is for the token of somebody else, the other for Ann's own session.
  expect(ended).toHaveLength(2);
});

test('a kept session ends only if its server ends it, or if the phone changes its server', async () => {
  const { logout, laptop, readSavedToken, reopenSession, setServerUrl, faults, phone } =
    await start({ byFinger: true });
  await logout();
  const token = readSavedToken()!;
  // Only a 401 counts as the end of a session. A 503 is thrown on and the token stays, so the same
  // call succeeds after heal().
  const heal = faults.answer('GET /api/auth/me', 503, {});
  await expect(reopenSession(token)).rejects.toThrow('503');
  heal();
  expect(await reopenSession(token)).toMatchObject({ token });

  setServerUrl('https://elsewhere.example');
  expect(readSavedToken()).toBeNull();
  phone.secureStorage.put(SAVED, token);
  await laptop.post('/auth/logout');
  setServerUrl(laptop.url);
  // The laptop has signed out, so the server refuses the token and the answer is null instead of
  // an error.
  expect(await reopenSession(token)).toBeNull();
});
