// @vitest-environment jsdom
import 'fake-indexeddb/auto';
import { get } from 'svelte/store';
import { beforeAll, beforeEach, expect, test, vi } from 'vitest';
import { LOCAL_USER, currentUser } from '../session';
import {
  _applySetting,
  aiEffectivelyEnabled,
  envLocks,
  getSetting,
  isRecentlyChanged,
  onSyncedChange,
  onUnstoredChange,
  pageBanners,
  reloadSettingStores,
  setSetting,
  settings,
  settingTable,
  startSettings,
  followTimezone,
  updateOldSettings,
} from '.';

const told = vi.fn();
const { appearance, bannerStyle, energyUnit, mealNames, navStyle, waterContainers } = settings;

// Runs once for all tests, because it registers listeners that stay.
beforeAll(startSettings);
// Clearing the storage announces nothing, so the stores have to be reloaded by force to show the
// defaults again. The mock is cleared after that, so that calls during the reload don't count.
beforeEach(() => {
  localStorage.clear();
  reloadSettingStores({ force: true });
  told.mockClear();
  onSyncedChange(told);
});

test('a changed setting is stored, shown everywhere and sent to the server', () => {
  mealNames.set(['Lunch']);
  expect(getSetting('mealNames')).toEqual(['Lunch']);
  setSetting('energyUnit', 'kJ');
  expect(get(energyUnit)).toBe('kJ');
  appearance.set('dark');
  // `appearance` belongs to the device, so it is missing here. The unit was set through the
  // storage and not through its store, and is sent just the same.
  expect(told.mock.calls).toEqual([
    ['mealNames', ['Lunch']],
    ['energyUnit', 'kJ'],
  ]);
});

test('a changed list is announced once, and storage is hardly read', () => {
  const read = vi.spyOn(Storage.prototype, 'getItem');
  const seen: string[][] = [];
  const stop = mealNames.subscribe((names) => seen.push(names));
  mealNames.set(['Lunch']);
  stop();
  // A Svelte store calls a new subscriber at once with the present value, so the first entry is
  // skipped. The limit for reads would be exceeded if one change read all settings again.
  expect(seen.slice(1)).toEqual([['Lunch']]);
  expect(read.mock.calls.length).toBeLessThanOrEqual(5);
});

test('setting the same value again changes and sends nothing', () => {
  // The copy is another array with the same content, so comparing references wouldn't be enough.
  // `setSetting` alone would store it, because there is no entry yet to compare with.
  mealNames.set([...settingTable.mealNames.fallback]);
  expect(told).not.toHaveBeenCalled();
  expect(localStorage).toHaveLength(0);
});

test('a setting that can’t be stored has its former value again, and the person hears why', () => {
  vi.useFakeTimers();
  const told = vi.fn();
  onUnstoredChange(told);
  const full = new DOMException('Full', 'QuotaExceededError');
  // The method is replaced on the prototype, because a property that is set on `localStorage`
  // itself becomes a stored entry.
  vi.spyOn(Storage.prototype, 'setItem').mockImplementation(() => {
    throw full;
  });
  energyUnit.set('kJ');
  // The person is told from a timer, so the timers have to run before the check.
  vi.runAllTimers();
  expect([energyUnit.get(), told.mock.calls]).toEqual(['kcal', [[full]]]);
  vi.restoreAllMocks();
  vi.useRealTimers();
});

test('an update starts from the stored value, not from the shown one', () => {
  // Writing directly fires no event in this window, so the store still shows the default meals.
  // Had the update started from those, "A" and "B" would be lost.
  localStorage.setItem('hv_mealNames', '["A","B"]');
  mealNames.update((names) => [...names, 'C']);
  expect(mealNames.get()).toEqual(['A', 'B', 'C']);
});

test('a value from the server shows at once and doesn’t count as a change here', () => {
  _applySetting('energyUnit', 'kJ');
  expect(energyUnit.get()).toBe('kJ');
  // If this were announced, the value would be sent back to the server that it came from.
  expect(told).not.toHaveBeenCalled();
  expect(isRecentlyChanged('energyUnit')).toBe(false);
});

test('a change counts as recent for ten seconds', () => {
  vi.useFakeTimers();
  energyUnit.set('kJ');
  // Checks both sides of the limit: after 9999 ms the change is still recent, after 10,000 ms it
  // no longer is.
  vi.advanceTimersByTime(9999);
  expect(isRecentlyChanged('energyUnit')).toBe(true);
  vi.advanceTimersByTime(1);
  expect(isRecentlyChanged('energyUnit')).toBe(false);
  vi.useRealTimers();
});

test('another person finds their own settings without a reload', () => {
  localStorage.setItem('hv_u7_navStyle', '"bottom"');
  localStorage.setItem('hv_u8_navStyle', '"sidebar"');
  const seen = [7, 8].map((id) => {
    // The id has to be stored first. Setting `currentUser` reloads the stores at once, and they
    // find their keys through the stored id.
    localStorage.setItem('hv:userId', String(id));
    currentUser.set({ ...LOCAL_USER, id });
    return get(navStyle);
  });
  expect(seen).toEqual(['bottom', 'sidebar']);
  // The user is still the same as at the last reload, so without force there is nothing to do.
  expect(reloadSettingStores()).toBe(false);
});

test('page banners that an earlier version had off stay off', () => {
  localStorage.setItem('hv_pageBanners', 'false');
  reloadSettingStores({ force: true });
  expect([get(bannerStyle), get(pageBanners)]).toEqual(['off', false]);
});

test('a server with a language model switches the assistant on for everybody', () => {
  const locks = get(envLocks);
  const seen = [false, true].map((ai_enabled) => {
    envLocks.set({ ...locks, ai: true, ai_enabled });
    return get(aiEffectivelyEnabled);
  });
  expect(seen).toEqual([false, true]);
});

// The name alone doesn't mark an old default. With the id "1" the glass gives way to the four
// present ones, while the same glass with an id of its own is kept.
test.each([
  ['1', 4],
  ['mine', 1],
])('old water containers are replaced: a "Small Glass" with the id %j leaves %i', (id, left) => {
  waterContainers.set([{ id, name: 'Small Glass', volumeMl: 200 }]);
  updateOldSettings();
  expect(waterContainers.get()).toHaveLength(left);
});

test('the time zone follows a device that travels, but not one that stays', () => {
  const { timezone, deviceTimezone } = settings;
  const beIn = (timeZone: string) => {
    // Only the time zone is replaced. The other options stay real for any code that reads them.
    const options = { ...new Intl.DateTimeFormat().resolvedOptions(), timeZone };
    vi.spyOn(Intl.DateTimeFormat.prototype, 'resolvedOptions').mockReturnValue(options);
    followTimezone();
    return timezone.get();
  };
  expect(beIn('Europe/Berlin')).toBe('Europe/Berlin');
  _applySetting('timezone', 'Pacific/Auckland');
  // The device still reports the zone it was last seen in, so the one from the server stays. In
  // the next step the device's zone differs from the remembered one, and both settings follow it.
  expect(beIn('Europe/Berlin')).toBe('Pacific/Auckland');
  expect(beIn('America/Los_Angeles')).toBe('America/Los_Angeles');
  expect(deviceTimezone.get()).toBe('America/Los_Angeles');
  vi.restoreAllMocks();
});

/**
 * Replaces both properties, so it doesn't matter which one the code reads. This lasts until the
 * mocks are restored.
 */
function browserIn(...languages: string[]) {
  vi.spyOn(navigator, 'languages', 'get').mockReturnValue(languages);
  vi.spyOn(navigator, 'language', 'get').mockReturnValue(languages[0]!);
}
const greeting = () =>
  ['language', 'offSearchLanguage', 'weightUnit', 'lengthUnit', 'distUnit', 'tempUnit'].map((key) =>
    settings[key as 'language'].get(),
  );

test.each([
  ['de-AT', ['de', 'de', 'kg', 'cm', 'km', 'C']],
  ['en', ['en', 'en', 'kg', 'cm', 'km', 'C']],
  ['en-US', ['en', 'en', 'lb', 'in', 'mi', 'F']],
  ['en-GB', ['en', 'en', 'kg', 'in', 'mi', 'C']],
])('new people start with the language and units of a browser in %s, and keep them', (own, all) => {
  browserIn(own);
  reloadSettingStores({ force: true });
  expect(greeting()).toEqual(all);
  // By the second reload a time zone is stored and the browser is French, and the first values
  // must survive both.
  followTimezone();
  browserIn('fr-FR');
  reloadSettingStores({ force: true });
  expect(greeting()).toEqual(all);
  vi.restoreAllMocks();
});

test('people who never chose a language or units keep theirs, also in a German browser', () => {
  browserIn('de-DE');
  // A stored time zone without a stored language or units marks somebody who used the app before.
  // They get the defaults of the table and no guess from the browser.
  _applySetting('timezone', 'Europe/Berlin');
  reloadSettingStores({ force: true });
  expect(greeting()).toEqual(['en', 'en', 'lb', 'in', 'mi', 'F']);
  vi.restoreAllMocks();
});

test('foods are searched in the app’s language until another one is chosen', () => {
  const { language, offSearchLanguage } = settings;
  language.set('es');
  expect(offSearchLanguage.get()).toBe('es');
  // Until here the search language had no value of its own and followed the app's. From now on it
  // has one, so the switch to German leaves it alone.
  offSearchLanguage.set('it');
  language.set('de');
  expect(offSearchLanguage.get()).toBe('it');
});

test('a goal that an earlier version stored in kilojoules counts from the start', () => {
  // At 4.184 kJ per kilocalorie, 8368 kJ are 2000 kcal. The old key must be gone afterwards, and
  // the goal for fat must stay as it is.
  settings.goals.set({ kilojoules: { max: 8368 }, fat: { max: 70 } });
  updateOldSettings();
  expect(getSetting('goals')).toEqual({ calories: { max: 2000 }, fat: { max: 70 } });
});

// Only somebody who finished the setup before the update gets the value true. New people get no
// entry, and a stored false is not overwritten.
test.each([
  [{}, null],
  [{ setupComplete: true }, true],
  [{ setupComplete: true, showUnitMetadata: false }, false],
])('after an update from %j, unit metadata is %j', (before, after) => {
  for (const [key, value] of Object.entries(before)) _applySetting(key, value);
  updateOldSettings();
  expect(getSetting('showUnitMetadata')).toBe(after);
});
