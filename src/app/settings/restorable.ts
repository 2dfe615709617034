import { getSetting } from './storage';
import { settingTable, type SettingKey } from './table';

/** Where the keys that are kept here would be sent to. */
const ADDRESSES: Partial<Record<SettingKey, SettingKey>> = {
  aiBaseUrl: 'aiApiKey',
  gotifyUrl: 'gotifyToken',
  mealieBaseUrl: 'mealieApiToken',
  ntfyUrl: 'ntfyToken',
  panveloBaseUrl: 'panveloApiToken',
};

const kindOf = (value: unknown) => (Array.isArray(value) ? 'list' : typeof value);

/** A list that always holds something holds it here, too: without meals there is no diary. */
function isLike(usual: unknown, value: unknown): boolean {
  if (kindOf(value) !== kindOf(usual)) return false;
  if (!Array.isArray(usual) || !usual.length) return true;
  const all = value as unknown[];
  return all.length > 0 && all.every((one) => kindOf(one) === kindOf(usual[0]));
}

function fits(key: SettingKey, value: unknown): boolean {
  const { fallback, kept, secret }: { fallback: unknown; kept: string; secret?: boolean } =
    settingTable[key];
  if (kept !== 'synced' || secret) return false;
  if (fallback !== null && !isLike(fallback, value)) return false;
  const lock = ADDRESSES[key];
  // Whoever made the file could read a key that goes to their address.
  return !lock || !getSetting(lock) || value === getSetting(key);
}

/**
 * Of the settings in a file those that may come back: the person's own, each of its kind. Those of the
 * device stay, and no file says where a key goes that is kept here.
 */
export const restorableSettings = (values: Record<string, unknown>): Record<string, unknown> =>
  Object.fromEntries(
    Object.entries(values).filter(
      ([key, value]) => Object.hasOwn(settingTable, key) && fits(key as SettingKey, value),
    ),
  );
