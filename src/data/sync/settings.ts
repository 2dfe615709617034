/*
 * Carries settings through both directions of a sync. On the way out, database rows become wire
 * rows, and secrets get their values from the app's settings. On the way in, rows are applied to
 * the app first and stored in the database afterwards. Rows that lose to a change made here are
 * returned as `unsent`.
 */
import {
  _applySetting,
  _resetSetting,
  DEVICE_PREFS,
  getSetting,
  isRecentlyChanged,
  SECRETS,
  settingTable,
  type SettingKey,
} from '@/app/settings';
import { dbGetPendingSettings, dbUpsertSettingFromServer, type Applied } from '@/db';
import { jsonValue, settingToPush, type SettingRow, type WireSetting } from '@/domain/wire';
import type { Task } from './task';

/** Adds the values of secrets, because the database has only their keys. */
export const settingsToPush = (rows: SettingRow[]) =>
  rows.map((row) => ({
    ...settingToPush(row),
    ...(SECRETS.has(row.key) && { value: getSetting(row.key) }),
  }));

/**
 * Compares JSON texts, so the order of keys counts: {a: 1, b: 2} and {b: 2, a: 1} are different.
 */
export const isSameValue = (one: unknown, other: unknown) =>
  JSON.stringify(one) === JSON.stringify(other);

/**
 * `hasOwn` keeps inherited names such as "toString" from being looked up as settings. An unknown
 * key gives null.
 */
export const defaultOf = (key: string): unknown =>
  Object.hasOwn(settingTable, key) ? settingTable[key as SettingKey].fallback : null;

/** Stores settings from the server, except those that were changed here a moment ago. */
export async function takeSettings(
  settings: WireSetting[],
  { current }: Task,
): Promise<Applied<WireSetting>> {
  const pending = new Set((await dbGetPendingSettings()).map(({ key }) => key));
  // The account may have changed during the read above. Nothing may be applied for the old one.
  if (!current()) return { unsent: [], unfit: [] };
  // A key that waits to be sent is no conflict if both sides have the same value; the server's row
  // is then taken.
  const isOurs = ({ key, value }: WireSetting) =>
    (pending.has(key) || isRecentlyChanged(key)) && !isSameValue(getSetting(key), jsonValue(value));
  // Device settings drop out here, so they appear neither in `taken` nor in `unsent`.
  const shared = settings.filter(({ key }) => !DEVICE_PREFS.has(key));
  const unsent = shared.filter(isOurs);
  const taken = shared.filter((setting) => !unsent.includes(setting));
  for (const { key, value, deleted_at } of taken)
    if (deleted_at) _resetSetting(key);
    else _applySetting(key, jsonValue(value));
  await dbUpsertSettingFromServer(
    taken.map((row) => (SECRETS.has(row.key) ? { ...row, value: null } : row)),
    current,
  );
  return { unsent, unfit: [] };
}
