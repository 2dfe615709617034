/*
 * Kills the app at one point after another while leaveServer runs, then starts it again and lets
 * finishLeaving do the rest. Wherever the cut was, the phone must end up alone, without address or
 * token, but with its settings, secrets and foods.
 */
import { readFileSync } from 'node:fs';
import { expect, test, vi } from 'vitest';
import { killAfter, startPhone } from '../../../dev/phone/in-process';
import { openWindowOn } from '../../../dev/phone/window';

const home = { u: 7, s: 'https://home.example' };

test('if the app is killed while it leaves its server, it has left it afterwards and kept its data', async () => {
  vi.spyOn(console, 'log').mockReturnValue();
  // Tries every third step to save rounds, and stops once leaveServer finishes before the kill.
  for (let steps = 0, killed = true; killed; steps += 3) {
    const device = startPhone();
    const { phone } = device;
    const secrets = () =>
      Object.entries(JSON.parse(readFileSync(phone.file('secure-storage.json'), 'utf8')));
    async function open() {
      openWindowOn(device.phone);
      const { loadAuthToken, ...runtime } = await import('@/app/runtime');
      const { startSettings, ...settings } = await import('@/app/settings');
      await startSettings();
      await loadAuthToken();
      return { ...runtime, ...settings, ...(await import('@/db')), account: await import('.') };
    }
    const kept = { 'zv:nativeMode': 'server', 'zv:serverUrl': home.s, 'hv:userId': '7' };
    for (const [key, value] of Object.entries(kept)) phone.localStorage.set(key, value);
    phone.secureStorage.put('zv:authToken', 'token');
    // This secret lies under the prefix of the account at home.example and has to move to the
    // local one.
    phone.secureStorage.put('hv_u7@home.example_usdaApiKey', '"secret"');
    const before = await open();
    before.setSetting('energyUnit', 'kJ');
    await before.setMeta('account', JSON.stringify(home));
    await before.dbCreateFood({ name: 'Oats', nutrition: {} });
    const { leaveServer } = await import('./leave');
    killed = await Promise.race([
      killAfter(device, steps).then(() => true),
      leaveServer().then(() => false),
    ]);

    device.restart();
    const after = await open();
    // Runs in every round, so it must also do no harm where leaveServer had finished.
    await after.account.finishLeaving();
    after.account.setLocalUser();
    expect([after.getWay(), after.getServerUrl(), after.getAuthToken()]).toEqual([
      'phone alone',
      null,
      null,
    ]);
    expect(['energyUnit', 'usdaApiKey'].map((key) => after.getSetting(key))).toEqual([
      'kJ',
      'secret',
    ]);
    expect(JSON.parse((await after.getMeta('account'))!)).toEqual({ ...home, local: true });
    expect(await after.dbGetFoods()).toMatchObject([{ name: 'Oats' }]);
    // Exactly one secret may be left: the token is gone, and the key exists only under its new
    // prefix, not under both.
    expect(secrets()).toEqual([[expect.stringMatching(/hv_u1_usdaApiKey$/), expect.anything()]]);
  }
});
