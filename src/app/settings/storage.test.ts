// @vitest-environment jsdom
import 'fake-indexeddb/auto';
import { beforeEach, expect, test, vi } from 'vitest';
import { keepSecretValue, readSecretValue, secretKeys } from '@/platform/secrets';
import {
  adoptPlainSecrets,
  bringSettingsToPhone,
  migrateSettingScope,
  migrateSettingsPrefix,
  moveSettingScope,
} from './scopes';
import { clearSettings, getAllSettings, getSetting, setSetting, settingPrefix } from './storage';

// Only a phone's settings name their server.
vi.mock('@/platform/native', () => ({ isNative: true }));

/**
 * The listener stays for the whole file and holds on to this array, so the array is emptied
 * between tests and never replaced.
 */
const changes: string[] = [];
window.addEventListener('hv:setting', (event) =>
  changes.push((event as CustomEvent<{ key: string }>).detail.key),
);

// Secrets are removed through their own module, and this is awaited, so that none can be read in
// the next test.
beforeEach(async () => {
  localStorage.clear();
  await Promise.all(secretKeys().map((key) => keepSecretValue(key, null)));
  changes.length = 0;
});

/**
 * Writes raw text past `setSetting`, so no change is announced, and a string needs its JSON quotes
 * inside the value.
 */
const fill = (items: Record<string, string>) => {
  for (const [key, value] of Object.entries(items)) localStorage.setItem(key, value);
};
/** Returns the local storage without the entries of the phone's simulated secure store. */
const kept = () =>
  Object.fromEntries(
    Object.entries(localStorage).filter(([key]) => !key.startsWith('capacitor-storage_')),
  );

// An empty user id counts as no user. The last address shows why the order of steps matters: it is
// trimmed, loses both slashes at its end and becomes lower case before the scheme is cut off,
// because that pattern knows only lower case. The slash before the path then turns into a hyphen.
test.each([
  [null, null, 'hv_'],
  ['', null, 'hv_'],
  ['7', null, 'hv_u7_'],
  ['7', 'http://192.168.1.20:81/', 'hv_u7@192.168.1.20-81_'],
  ['7', ' HTTPS://10.0.0.5/App// ', 'hv_u7@10.0.0.5-app_'],
])('user %j on server %j has the prefix %s', (user, server, prefix) => {
  if (user !== null) localStorage.setItem('hv:userId', user);
  if (server) localStorage.setItem('zv:serverUrl', server);
  expect(settingPrefix()).toBe(prefix);
});

test('settings are read as they were stored, even if somebody typed them', () => {
  expect([getSetting('energyUnit', 'kcal'), getSetting('energyUnit')]).toEqual(['kcal', null]);
  // A bare kJ is no valid JSON and is returned as it is. The text "null" is valid, so it gives
  // null and not the fallback, which is only for a missing entry.
  fill({ hv_energyUnit: 'kJ', hv_goals: 'null' });
  expect([getSetting('energyUnit'), getSetting('goals', {})]).toEqual(['kJ', null]);
});

test('other parts of the app hear only of real changes, unless forced', () => {
  setSetting('mealNames', ['One']);
  setSetting('mealNames', ['One']);
  expect(changes).toEqual(['mealNames']);
  setSetting('mealNames', ['One'], true);
  expect(changes).toHaveLength(2);
});

test('a secret is used like any setting, but is never in plain storage or in a list of all', () => {
  setSetting('aiApiKey', 'sk-123');
  setSetting('energyUnit', 'kJ');
  // The secret can be read at once, while the secure store is still being written in the
  // background.
  expect(getSetting('aiApiKey')).toBe('sk-123');
  expect(changes).toEqual(['aiApiKey', 'energyUnit']);
  expect(JSON.stringify(kept())).not.toContain('sk-123');
  expect(getAllSettings()).toEqual({ energyUnit: 'kJ' });
});

test('plain secrets of earlier versions move to the secure store, whoever they belong to', async () => {
  fill({ 'hv_u7@home_aiApiKey': '"seven"', hv_offPassword: '"nobody"', hv_language: '"de"' });
  // Only the part after the last underscore decides whether a key is a secret, so the user and
  // server before it don't matter.
  adoptPlainSecrets();
  expect(getSetting('offPassword')).toBe('nobody');
  await expect.poll(kept).toEqual({ hv_language: '"de"' });
  expect(readSecretValue('hv_u7@home_aiApiKey')).toBe('"seven"');
});

test('without a user, other people’s settings and those of the device stay out of reach', () => {
  const others = { hv_u3_energyUnit: '"kJ"', 'hv_u3@home_energyUnit': '"kJ"' };
  const device = { hv_updates_channel: 'dev', hv_scanEngine: '"b"' };
  fill({ ...others, ...device, hv_energyUnit: '"kcal"' });
  expect(getAllSettings()).toEqual({ energyUnit: 'kcal' });
  // This needs no await, because plain entries are deleted before the function first waits.
  clearSettings();
  expect(kept()).toEqual({ ...others, ...device });
});

test('settings move to their new owner, who keeps the ones that they have', () => {
  fill({ hv_energyUnit: '"kJ"', hv_goals: '{}', hv_u5_goals: '{"x":1}', hv_u3_goals: '{}' });
  fill({ hv_updates_channel: 'dev' });
  setSetting('usdaApiKey', 'mine');
  // Counts the unit and the secret. The goals aren't counted, since user 5 has some already, but
  // the old entry is removed all the same.
  expect(migrateSettingsPrefix(null, 5)).toBe(2);
  expect(kept()).toEqual({
    hv_u5_energyUnit: '"kJ"',
    hv_u5_goals: '{"x":1}',
    hv_u3_goals: '{}',
    hv_updates_channel: 'dev',
  });
  localStorage.setItem('hv:userId', '5');
  expect(getSetting('usdaApiKey')).toBe('mine');
});

test('stored settings get the server’s address in their names, only once', () => {
  fill({
    'zv:serverUrl': 'https://new',
    hv_u7_goals: '1',
    'hv_u7@new_goals': '2',
    hv_u8_goals: '3',
  });
  // User 7 already has goals under the new name, so the old entry is dropped. Those of user 8
  // move.
  migrateSettingScope();
  const { hv_u7_goals, ...moved } = kept();
  expect(hv_u7_goals).toBeUndefined();
  expect(moved).toMatchObject({ 'hv_u7@new_goals': '2', 'hv_u8@new_goals': '3' });
  // The first run has left a mark in storage, so the second one returns early and this key keeps
  // its old name.
  fill({ hv_u7_language: '"de"' });
  migrateSettingScope();
  expect(kept()).toHaveProperty('hv_u7_language');
});

test('people keep their settings when their server gets another address', () => {
  fill({ 'zv:serverUrl': 'https://new', 'hv_u7@old-81_goals': '1', 'hv_u8@old-81_goals': '2' });
  moveSettingScope(7, 'HTTP://old:81/');
  expect(kept()).toMatchObject({ 'hv_u7@new_goals': '1', 'hv_u8@old-81_goals': '2' });
  expect(kept()).not.toHaveProperty('hv_u7@old-81_goals');
});

test('somebody who leaves their server keeps their settings, secrets included', async () => {
  fill({ 'hv:userId': '7', 'zv:serverUrl': 'http://home', hv_u1_goals: '1800' });
  setSetting('goals', 2200);
  setSetting('gotifyToken', 'A1b2');
  // Copying overwrites the 1800 that the phone had from before, and only then are the settings of
  // the account deleted.
  await bringSettingsToPhone(settingPrefix());
  // User 1 without a server is the one who uses the phone alone, so the prefix now leads to the
  // copies.
  fill({ 'hv:userId': '1' });
  localStorage.removeItem('zv:serverUrl');
  expect([getSetting('goals'), getSetting('gotifyToken')]).toEqual([2200, 'A1b2']);
  expect(secretKeys()).toEqual([`${settingPrefix()}gotifyToken`]);
});
