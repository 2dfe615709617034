import { expect, onTestFinished, test, vi } from 'vitest';
import { startPhone } from '../../../dev/phone/in-process';
import { openWindowOn } from '../../../dev/phone/window';
import { serve } from '../../../tests/support/serve';

const ada = { username: ' Ada ', password: 'Correct horse 1' };

/** A phone on a server without accounts, whose one user has made it their own. */
async function start() {
  const server = await serve();
  onTestFinished(() => server.stop());
  openWindowOn(startPhone().phone);
  localStorage.setItem('zv:nativeMode', 'server');
  localStorage.setItem('zv:serverUrl', server.anybody.url);
  const { getSetting, setSetting, settingPrefix } = await import('@/app/settings');
  // Somebody who had this number on an earlier server at the same address.
  localStorage.setItem(`${settingPrefix(1)}energyUnit`, '"kcal"');
  localStorage.setItem(`${settingPrefix(1)}weightUnit`, '"st"');
  const own = { energyUnit: 'kJ', usdaApiKey: 'secret', localUserName: 'Ada L', dob: '1997-03-05' };
  for (const [key, value] of Object.entries(own)) setSetting(key, value);
  const { accountGate, gateKey } = await import('@/app/session');
  accountGate.set({ state: 'ready', key: gateKey(1), error: null });
  const { makeFirstAccount } = await import('./first-account');
  return { server, own, getSetting, makeFirstAccount };
}

test('the first account takes over what was set on this device, and nothing else', async () => {
  const { server, own, getSetting, makeFirstAccount } = await start();
  expect(await makeFirstAccount(ada)).toBe(true);
  expect(getSetting('energyUnit')).toBe('kJ');
  expect(getSetting('weightUnit')).toBe(null);
  const person = await server.signUp('ada');
  const { user } = await person.get('/auth/me');
  expect(user).toMatchObject({ full_name: 'Ada L', birthday: '1997-03-05', role: 'admin' });
  await vi.waitFor(async () => expect(await person.get('/settings')).toEqual(own), 5000);
});

test('a name that somebody else has is no way into their account', async () => {
  const { server, makeFirstAccount } = await start();
  await server.anybody.post('/auth/register', { ...ada, username: 'ada' });
  await expect(makeFirstAccount(ada)).rejects.toThrow('Only an administrator can add accounts.');
});
