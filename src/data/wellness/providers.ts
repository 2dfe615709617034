import { settings } from '@/app/settings';
import type { ProviderPath, ProviderStatus } from '@/data/api/wellness';
import type { ReadingSource } from '@/domain/readings';

type Store = (typeof settings)['fitbitSyncMode'];

export interface Provider {
  name: string;
  path: ProviderPath;
  /** An older way to the same data, which some still use. */
  olderPath?: ProviderPath;
  enabled: (typeof settings)['fitbitEnabled'];
  mode: Store;
  /** Days that a person asks for at once. */
  range: (typeof settings)['wellnessSyncRange'];
  /** More than that it doesn't answer. */
  mostDays: number;
  /** Its name for the person. */
  account: (status: ProviderStatus) => string | number | null | undefined;
}

/** Whom the server asks for what a watch or a scale has measured. */
export const PROVIDERS: Readonly<Record<ReadingSource, Provider>> = {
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
