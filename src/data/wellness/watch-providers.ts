import { settings } from '@/app/settings';
import type { WatchProviderPath, ProviderStatus } from '@/data/api/wellness';
import type { ReadingSource } from '@/domain/readings';

type Store = (typeof settings)['fitbitSyncMode'];

export interface WatchProvider {
  name: string;
  path: WatchProviderPath;
  /** An older interface with the same data, which some people still use. */
  olderPath?: WatchProviderPath;
  enabled: (typeof settings)['fitbitEnabled'];
  mode: Store;
  /** The setting for the number of days that are fetched at once. */
  range: (typeof settings)['wellnessSyncRange'];
  /** The provider refuses to return more days than this. */
  mostDays: number;
  /** Returns the name of the person's account at the provider. */
  account: (status: ProviderStatus) => string | number | null | undefined;
}

/** The providers from which the server gets the measurements of watches and scales. */
export const WATCH_PROVIDERS: Readonly<Record<ReadingSource, WatchProvider>> = {
  fitbit: {
    name: 'Fitbit',
    path: 'google-health',
    olderPath: 'fitbit',
    enabled: settings.fitbitEnabled,
    mode: settings.fitbitSyncMode,
    range: settings.wellnessSyncRange,
    mostDays: 365,
    account: ({ fitbitUserId }) => fitbitUserId,
  },
  garmin: {
    name: 'Garmin',
    path: 'garmin',
    enabled: settings.garminEnabled,
    mode: settings.garminSyncMode,
    range: settings.garminSyncRange,
    mostDays: 180,
    account: ({ garminUserId }) => garminUserId,
  },
  withings: {
    name: 'Withings',
    path: 'withings',
    enabled: settings.withingsEnabled,
    mode: settings.withingsSyncMode,
    range: settings.withingsSyncRange,
    mostDays: 365,
    account: ({ withingsUserId }) => withingsUserId,
  },
};
