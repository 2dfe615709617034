/*
 * Makes the first account on a server that has none, from a phone whose user already has settings.
 * One test follows these settings into the account and its profile, the other repeats the attempt
 * when the account exists already.
 */
import { expect, onTestFinished, test, vi } from 'vitest';
import { startPhone } from '../../../dev/phone/in-process';
import { openWindowOn } from '../../../dev/phone/window';
import { serve } from '../../../tests/support/serve';

/**
 * The spaces are trimmed before the name is sent, so this is the same person as the "ada"
 * registered below.
 */
const ada = { username: ' Ada ', password: 'Correct horse 1' };

/** Starts a phone on a server without accounts, whose one user has changed some settings. */
async function start() {
  const server = await serve();
  onTestFinished(() => server.stop());
  openWindowOn(startPhone().phone);
  localStorage.setItem('zv:nativeMode', 'server');
  localStorage.setItem('zv:serverUrl', server.anybody.url);
  const { getSetting, setSetting } = await import('@/app/settings');
  const own = { energyUnit: 'kJ', usdaApiKey: 'secret', localUserName: 'Ada L', dob: '1997-03-05' };
  for (const [key, value] of Object.entries(own)) setSetting(key, value);
  const { accountGate, currentUser, gateKey } = await import('@/app/session');
  const open = (id: number) => accountGate.set({ state: 'ready', key: gateKey(id), error: null });
  // Does the work of the account gate: as soon as somebody is signed in, the gate is ready for
  // their id.
  onTestFinished(currentUser.subscribe((user) => user && open(user.id)));
  const { makeFirstAccount } = await import('./first-account');
  return { server, own, getSetting, makeFirstAccount };
}

test('the first account takes over what was set on this device', async () => {
  const { server, own, getSetting, makeFirstAccount } = await start();
  expect(await makeFirstAccount(ada)).toBe(true);
  expect(getSetting('energyUnit')).toBe('kJ');
  const person = await server.signUp('ada');
  const { user } = await person.get('/auth/me');
  expect(user).toMatchObject({ full_name: 'Ada L', birthday: '1997-03-05', role: 'admin' });
  // makeFirstAccount doesn't wait for bulkSet, so the settings may reach the server after it has
  // returned.
  await vi.waitFor(async () => expect(await person.get('/settings')).toEqual(own));
});

test('a first account whose answer was lost is signed in, but nobody else’s of the same name', async () => {
  const { server, makeFirstAccount } = await start();
  await server.anybody.post('/auth/register', { ...ada, username: 'ada' });
  // The account exists, so making it is refused and open tries to sign in instead. With the wrong
  // password that fails too, and the first error is the one thrown.
  await expect(makeFirstAccount({ ...ada, password: 'Another horse 1' })).rejects.toThrow(
    'Only an administrator can add accounts.',
  );
  expect(await makeFirstAccount(ada)).toBe(true);
});
