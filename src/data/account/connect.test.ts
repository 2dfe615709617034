/*
 * Runs connecting a phone to a server from the typed address to the stored session, on a simulated
 * phone and a server that start() creates for each test. A test opens a window on its phone first
 * and only then imports the modules it checks. The last test cuts useServer off at one point after
 * another and looks at how the app starts afterwards.
 */
import { get } from 'svelte/store';
import { expect, onTestFinished, test, vi } from 'vitest';
import { killAfter, startPhone } from '../../../dev/phone/in-process';
import { openWindowOn } from '../../../dev/phone/window';
import { serve } from '../../../tests/support/serve';

const PASSWORD = 'Correct horse 1';

async function start({ account = true } = {}) {
  const server = await serve();
  onTestFinished(server.stop);
  const { url } = server.anybody;
  if (account) await server.anybody.post('/auth/register', { username: 'Ada', password: PASSWORD });
  return { url, faults: server.faults };
}

test('an error about a server’s address names the real problem', async () => {
  const { url, faults } = await start({ account: false });
  const { phone } = startPhone();
  openWindowOn(phone);
  const { findServer } = await import('./connect');
  // An unanswered status request would count as a server with accounts, so hasAccounts: false
  // shows that the server was asked and said active: false.
  const found = { url, hasAccounts: false, providers: [], password: false };
  expect(await findServer(` ${url}/ `)).toEqual(found);
  expect(await findServer(url.replace('http://', ''))).toEqual(found);
  // The status 200 alone would pass, but text that starts with "<" is taken for a web page and
  // refused.
  faults.answer('GET /api/health', 200, '<!doctype html><title>My homepage</title>');
  await expect(findServer(url)).rejects.toThrow('Server not reachable');
  await expect(findServer('127.0.0.1:9')).rejects.toThrow('Can’t reach 127.0.0.1:9. Check your');

  // The phone itself refuses here. explainConnectError has its own words for that, so ask passes
  // them on instead of the "Can’t reach" text.
  phone.http.methods.request = async () => {
    throw new Error('Cleartext HTTP traffic to food.home not permitted');
  };
  await expect(findServer('http://food.home')).rejects.toThrow('only allows HTTPS connections');
});

test('a server’s refusals are in the phone’s language', async () => {
  const { url } = await start();
  openWindowOn(startPhone().phone);
  await (await import('@/i18n')).setLocale('es');
  const { signInAt } = await import('./connect');
  await expect(signInAt(url, 'Ada', 'wrong')).rejects.toThrow('Usuario o contraseña incorrectos.');
});

test('if the app is killed while it connects, it is signed in afterwards or asks again', async () => {
  vi.spyOn(console, 'log').mockImplementation(() => {});
  const { url } = await start();
  const ends = new Set<string>();
  // Each round takes a new phone and kills it one step later. The loop ends with the round in
  // which useServer finishes first.
  for (let steps = 0, killed = true; killed; steps++) {
    const device = startPhone();
    openWindowOn(device.phone);
    const { signInAt, useServer } = await import('./connect');
    // Signing in comes before the race, so the kill can only hit useServer.
    const session = await signInAt(url, 'Ada', PASSWORD);
    // From here on everything is loaded that the plugins load at their first call.
    await (await import('@/platform/secrets')).loadSecrets();
    killed = await Promise.race([
      killAfter(device, steps).then(() => true),
      useServer(url, session).then(() => false),
    ]);

    device.restart();
    openWindowOn(device.phone);
    const { loadAuthToken, needsNativeSetup } = await import('@/app/runtime');
    const { currentUser } = await import('@/app/session');
    const { checkSession, loadAuthState } = await import('./session');
    await loadAuthToken();
    await loadAuthState();
    if (!needsNativeSetup()) await checkSession();
    ends.add(needsNativeSetup() ? 'asks again' : String(get(currentUser)?.username));
  }
  // A phone that had a server but no user would add 'undefined' here. Early kills ask again
  // because useServer stores the way of use last.
  expect([...ends]).toEqual(['asks again', 'Ada']);
});
