/*
 * Tests clearing the settings of a signed-in phone and the data of a phone alone. Each test
 * prepares its phone and `zv:nativeMode` before it imports the code under test, so that the
 * modules load with both in place.
 */
import { readdirSync } from 'node:fs';
import { expect, onTestFinished, test, vi } from 'vitest';
import { startPhone } from '../../../dev/phone/in-process';
import { startSignedIn } from '../../../dev/phone/signed-in';
import { openWindowOn } from '../../../dev/phone/window';

test('clearing begins on the server: if it refuses, nothing changes, and no waiting change undoes it', async () => {
  vi.spyOn(console, 'warn').mockReturnValue();
  const signedIn = await startSignedIn();
  const { db, laptop, fullSync, faults } = signedIn;
  onTestFinished(() => faults.clear());
  localStorage.setItem('zv:nativeMode', 'server');
  const { getSetting, setSetting } = await import('@/app/settings');
  const { clearAllSettings } = await import('./clearing');
  setSetting('energyUnit', 'kJ');
  setSetting('aiApiKey', 'secret');
  // Clearing has to forget this copy in the phone's database, too, not only the settings that the
  // app reads.
  await db.dbUpsertSettings({ energyUnit: 'kJ', aiApiKey: null });

  // The refusal holds for one request, so the second attempt below gets through without any
  // repair.
  faults.answer('DELETE /api/settings', 503, { error: 'Not now' }, 1);
  await expect(clearAllSettings()).rejects.toThrow('Not now');
  // The server is asked before anything is cleared here, so its refusal leaves both values as they
  // were.
  expect([getSetting('energyUnit'), getSetting('aiApiKey')]).toEqual(['kJ', 'secret']);

  await clearAllSettings();
  // A change still waiting on the phone would reach the server in this sync, and the laptop would
  // see it.
  await fullSync();
  expect(await laptop.get('/settings')).toEqual({});
  expect([getSetting('energyUnit'), getSetting('aiApiKey')]).toEqual([null, null]);
  // Clearing sets this again itself after all settings are gone.
  expect(getSetting('setupComplete')).toBe(true);
});

test('clearing a phone’s data deletes its photos, but not the person’s own', async () => {
  const { phone } = startPhone();
  openWindowOn(phone);
  localStorage.setItem('zv:nativeMode', 'local');
  const { ZvApi } = await import('@/data/api');
  const { setSetting } = await import('@/app/settings');
  const upload = (name: string) => ZvApi.uploadImage(new File(['photo'], name));
  await ZvApi.createFood({ name: 'Soup', nutrition: {}, imgUrl: await upload('soup.jpg') });
  // This photo lies in the same folder as that of the soup. Only the setting tells them apart.
  setSetting('localUserAvatar', await upload('me.jpg'));
  const { clearAllData } = await import('./clearing');
  await clearAllData();
  expect(await ZvApi.getFoods()).toEqual([]);
  // Uploading puts something before the name, so only the end is compared.
  expect(readdirSync(phone.file('/files/uploads'))).toEqual([expect.stringMatching(/_me\.jpg$/)]);
});
