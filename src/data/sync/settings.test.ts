/*
 * Runs real syncs between a phone and `laptop`, a second client that reads and writes the server's
 * settings directly. Each test changes settings on one or both sides, syncs, and then compares
 * what `getSetting`, the server or the database table holds.
 */
import { expect, test } from 'vitest';
import { startSignedIn } from '../../../dev/phone/signed-in';

test('a secret is synced, but is never in the phone’s database', async () => {
  const { db, laptop, fullSync } = await startSignedIn();
  const { getSetting, setSetting } = await import('@/app/settings');
  setSetting('gotifyToken', 'mine');
  // The row carries null instead of the secret, so the push can get "mine" only from `getSetting`,
  // as `settingsToPush` does for secrets.
  await db.dbUpsertSetting('gotifyToken', null);
  await fullSync();
  expect(await laptop.get('/settings')).toEqual({ gotifyToken: 'mine' });
  await laptop.put('/settings', { key: 'gotifyToken', value: 'newer' });
  await fullSync();
  expect(getSetting('gotifyToken')).toBe('newer');
  const { read } = await import('@/db/connection');
  const rows = await read((sql) => sql.query('SELECT value FROM user_settings'));
  // The app has just read "newer", yet the row holds only the JSON text of null, because
  // `takeSettings` blanks secrets before it stores them.
  expect(rows).toEqual([{ value: 'null' }]);
});

test('a pull changes no device settings, even if an early version has sent them', async () => {
  const { laptop, fullSync } = await startSignedIn();
  const { getSetting, setSetting } = await import('@/app/settings');
  setSetting('appearance', 'light');
  await laptop.put('/settings', { key: 'appearance', value: 'dark' });
  await laptop.put('/settings', { key: 'energyUnit', value: 'kJ' });
  await fullSync();
  // The energy unit comes with the same pull and is applied, so only the device setting has been
  // filtered out.
  expect([getSetting('appearance'), getSetting('energyUnit')]).toEqual(['light', 'kJ']);
});

test('settings that another device has cleared go back to their defaults', async () => {
  const { laptop, fullSync } = await startSignedIn();
  const { getSetting } = await import('@/app/settings');
  await laptop.put('/settings', { key: 'energyUnit', value: 'kJ' });
  await fullSync();
  expect(getSetting('energyUnit')).toBe('kJ');
  await laptop.del('/settings');
  await fullSync();
  expect([getSetting('energyUnit'), await laptop.get('/settings')]).toEqual([
    null,
    { energyUnit: null },
  ]);
});
