import { settingTable, type StoredSettings } from './table';

/** The settings of somebody who has never changed any. */
export const usualSettings = Object.fromEntries(
  Object.entries<{ fallback: unknown; store: boolean }>(settingTable)
    .filter(([, { store }]) => store)
    .map(([key, { fallback }]) => [key, fallback]),
) as StoredSettings;
