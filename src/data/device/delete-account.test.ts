/*
 * Tests that deleting an account also removes what its device holds. On the phone, the server
 * refuses at first, and everything must still be there. The second attempt then starts from that
 * same state, so what it removes is known to have existed. The browser test looks at the queue of
 * unsent changes and at saved answers.
 */
import { mkdirSync, readdirSync, readFileSync, writeFileSync } from 'node:fs';
import { expect, test } from 'vitest';
import { startSignedIn } from '../../../dev/phone/signed-in';
import { startBrowser } from '../../../tests/support/signed-in';

test('a deleted account is deleted on its phone, too, and nothing more is sent', async () => {
  const { db, phone, laptop, faults, asked } = await startSignedIn();
  const { loadAuthState } = await import('@/data/account');
  const { getSetting, settings } = await import('@/app/settings');
  const { accountGate } = await import('@/app/session');
  const { saveTokenForBiometric } = await import('@/app/runtime');
  const { deleteAccount } = await import('./delete-account');
  await loadAuthState();
  await db.dbCreateFood({ name: 'Oats', nutrition: {} });
  settings.usdaApiKey.set('secret');
  await saveTokenForBiometric('token');
  const copies = phone.file('files/image_cache');
  mkdirSync(copies, { recursive: true });
  writeFileSync(`${copies}/me.jpg`, 'photo');
  // Reads the file anew at each call, so that it can be polled.
  const secrets = () =>
    Object.keys(JSON.parse(readFileSync(phone.file('secure-storage.json'), 'utf8')));

  let gate;
  accountGate.subscribe((next) => (gate = next.state));
  // This refusal lasts until `heal` is called. Its body has no message, so the error is recognised
  // by its status.
  const heal = faults.answer('DELETE /api/auth/me', 503, {});
  await expect(deleteAccount()).rejects.toThrow('503');
  expect(gate).toBe('ready');
  expect(await db.dbGetFoods()).toHaveLength(1);
  expect(getSetting('usdaApiKey')).toBe('secret');
  heal();

  // The oats were created only on the phone and could still be sent. Counting the pushes before
  // the deletion shows whether it causes another.
  const sent = asked('/api/sync/push').length;
  await deleteAccount();
  expect(await db.dbGetFoods()).toEqual([]);
  // The secrets may disappear shortly after the deletion has resolved, so this waits for it.
  await expect.poll(secrets).toEqual([]);
  expect(readdirSync(copies)).toEqual([]);
  expect([...phone.localStorage.keys()].filter((key) => key.startsWith('hv_u1'))).toEqual([]);
  expect(asked('/api/sync/push')).toHaveLength(sent);
  expect((await laptop.get('/auth/status')).active).toBe(false);
});

test('of a deleted account nothing stays in its browser', async () => {
  const { connect, ZvApi, pendingCount } = await startBrowser();
  await ZvApi.createFood({ name: 'Oats', nutrition: {} });
  // Leaves a saved answer in the browser, which the last check needs to find gone.
  await ZvApi.getFoods();
  const id = localStorage.getItem('hv:userId')!;
  // Without a connection the soup has to wait in the queue. The count of 1 below proves that there
  // is something to delete.
  connect(false);
  const imgUrl = await ZvApi.uploadImage(new File(['GIF89a of soup'], 'soup.gif'));
  await ZvApi.createFood({ name: 'Soup', imgUrl, nutrition: {} });
  expect(await pendingCount()).toBe(1);
  connect(true);
  await (await import('./delete-account')).deleteAccount();

  // A new account may get the same number.
  localStorage.setItem('hv:userId', id);
  // With the old id in place again, anything kept under it would turn up here. Without the id, the
  // check could pass although the change was still stored.
  expect(await pendingCount()).toBe(0);
  // Offline, the foods could come only from a saved answer, so the rejection shows that none is
  // left.
  connect(false);
  await expect(ZvApi.getFoods()).rejects.toThrow();
});
