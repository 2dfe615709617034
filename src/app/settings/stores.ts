import { writable, type Writable } from 'svelte/store';
import { formatsOf } from '@/domain/language-formats';
import { METRIC, usualUnits, type UnitSetting } from '@/domain/usual-units';
import { chooseInitialLocale } from '@/i18n';
import { deviceStorage } from '@/platform/browser-storage';
import { noteChoice, same } from './guesses';
import { getSetting, removeSetting, setSetting, settingPrefix } from './storage';
import { settingTable, USER_PREFS, type StoredSettings } from './table';

export interface SettingStore<Value> extends Writable<Value> {
  get(): Value;
}
type Stores = { [Key in keyof StoredSettings]: SettingStore<StoredSettings[Key]> };

/** In milliseconds of `performance.now()`, which doesn't change when somebody sets the clock. */
const FRESH = 10_000;

/** For each store a function that reads the stored setting again. */
const refreshers = new Map<string, () => void>();
/** The key that a store is writing right now. This store has the new value already. */
let written: string | undefined;
const changedAt = new Map<string, number>();
let tellServer: (key: string, value: unknown) => void = () => {};
let tellPerson: (error: unknown) => void = (error) => {
  throw error;
};
let applying = false;
let shownScope = '';

function createSettingStore<Value>(key: string, fallback: Value): SettingStore<Value> {
  let value = fallback;
  const shown = writable(fallback);
  const storedValue = () => getSetting(key, defaultOf(key, fallback));
  function show(next: Value) {
    value = next;
    shown.set(next);
  }
  refreshers.set(key, () => {
    const next = storedValue();
    if (!same(next, value)) show(next);
  });
  function set(next: Value) {
    show(next);
    if (same(storedValue(), next)) return;
    written = key;
    try {
      setSetting(key, next, true);
    } catch (error) {
      // A field that hasn't shown the new value yet would ignore that the old one is back.
      setTimeout(() => {
        show(storedValue());
        tellPerson(error);
      });
    } finally {
      written = undefined;
    }
  }
  return {
    subscribe: shown.subscribe,
    get: () => value,
    set,
    update: (change) => set(change(storedValue())),
  };
}

const LAST_LANGUAGE = 'zv:language';
/**
 * The sign-in page speaks the language that was last used on this device, or the browser's on a new
 * one.
 */
const languageOfDevice = () =>
  deviceStorage.read(LAST_LANGUAGE) || chooseInitialLocale(navigator.languages);
export const rememberLanguage = (code: string) => deviceStorage.write(LAST_LANGUAGE, code);

let formats: ReturnType<typeof formatsOf> | undefined;
/** Working them out takes a slow phone a moment, so it does that only once. */
const formatsOfDevice = () => (formats ??= formatsOf(navigator.language));

const FIRST = ['language', ...(Object.keys(METRIC) as UnitSetting[])] as const;
/** What the app chooses for new people. It is stored together with their time zone. */
export const firstSettings = (): Record<(typeof FIRST)[number], string> => ({
  language: languageOfDevice(),
  ...usualUnits(navigator.language),
});
/** People without a time zone are new, or not signed in. */
const forNewPeople = (key: (typeof FIRST)[number]) =>
  getSetting('timezone') ? undefined : firstSettings()[key];

/** Defaults that depend on other settings or on the device. */
const DEFAULTS: Record<string, () => unknown> = {
  // Banners could once only be on or off, under another key.
  bannerStyle: () => (getSetting('pageBanners') === false ? 'off' : undefined),
  dateFormat: () => formatsOfDevice().date,
  timeFormat: () => formatsOfDevice().time,
  ...Object.fromEntries(FIRST.map((key) => [key, () => forNewPeople(key)])),
  // People search for foods in the app's language until they choose another one.
  offSearchLanguage: () => getSetting('language') ?? forNewPeople('language'),
};
const defaultOf = <Value>(key: string, fallback: Value) =>
  (DEFAULTS[key]?.() as Value | undefined) ?? fallback;

/** One store per setting: `const { energyUnit } = settings;`, then `$energyUnit`. */
export const settings = Object.fromEntries(
  Object.entries(settingTable)
    .filter(([, { store }]) => store)
    .map(([key, { fallback }]) => [key, createSettingStore<unknown>(key, fallback)]),
) as unknown as Stores;

/** Listens to all changes of settings, whether they are made by a store or by key. */
export function followChanges(): void {
  window.addEventListener('hv:setting', (event) => {
    const { key } = (event as CustomEvent<{ key?: string }>).detail;
    if (!key) return;
    if (key !== written) refreshers.get(key)?.();
    if (key === 'language') refreshers.get('offSearchLanguage')!();
    if (applying) return;
    changedAt.set(key, performance.now());
    if (!USER_PREFS.has(key)) return;
    const value = getSetting(key);
    // No list is guessed.
    if (!Array.isArray(value)) noteChoice(key);
    tellServer(key, value);
  });
}

/**
 * Calls back for each synced setting that is changed on this device, so that it can be sent to the
 * server.
 */
export function onSyncedChange(tell: typeof tellServer): void {
  tellServer = tell;
}

/** Calls back if a changed setting can't be stored. It has its former value again then. */
export function onUnstoredChange(tell: typeof tellPerson): void {
  tellPerson = tell;
}

export function isRecentlyChanged(key: string): boolean {
  const at = changedAt.get(key);
  return at !== undefined && performance.now() - at < FRESH;
}

/** Writes a value that came from elsewhere. It isn't sent to the server again. */
export function _applySetting(key: string, value: unknown, force = false): void {
  applying = true;
  try {
    setSetting(key, value, force);
  } finally {
    applying = false;
  }
}

/** Gives up a value that was deleted elsewhere. The default applies again. */
export function _resetSetting(key: string): void {
  removeSetting(key);
  refreshers.get(key)?.();
}

/** Reads the stores again if somebody else is signed in now. Returns whether it did. */
export function reloadSettingStores({ force = false } = {}): boolean {
  const scope = settingPrefix();
  if (scope === shownScope && !force) return false;
  shownScope = scope;
  changedAt.clear();
  for (const refresh of refreshers.values()) refresh();
  return true;
}
