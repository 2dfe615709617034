import { writable, type Writable } from 'svelte/store';
import { catalogue, type SettingKey, type SettingValue } from './catalogue';
import { getSetting, setSetting } from './storage';

export interface SettingStore<Value> extends Writable<Value> {
  get(): Value;
}
type Stores = { [Key in SettingKey]: SettingStore<SettingValue<Key>> };

const same = (a: unknown, b: unknown) => JSON.stringify(a) === JSON.stringify(b);

function createSettingStore<Value>(key: string, fallback: Value): SettingStore<Value> {
  let value = fallback;
  const shown = writable(fallback);
  const show = (next: Value) => {
    value = next;
    shown.set(next);
  };
  function set(next: Value) {
    if (!same(getSetting(key, fallback), next)) setSetting(key, next);
    show(next);
  }
  return {
    subscribe: shown.subscribe,
    get: () => value,
    set,
    update: (change) => set(change(getSetting(key, fallback))),
  };
}

/** One store per setting: `const { energyUnit } = settings;`, then `$energyUnit`. */
export const settings = Object.fromEntries(
  Object.entries(catalogue)
    .filter(([, { store }]) => store)
    .map(([key, { fallback }]) => [key, createSettingStore(key, fallback)]),
) as unknown as Stores;
