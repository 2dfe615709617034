import { Capacitor, registerPlugin } from '@capacitor/core';
import type { PhoneRecord } from '@/domain/wellness/phone-values';
import { isNative } from './native';

/** The names of record types. */
export interface Permissions {
  read: string[];
  write: string[];
}
interface RecordQuery {
  type: string;
  /** Both times are in UTC. */
  start: string;
  end: string;
}

/** Health Connect, Android's own store of health data, to which any app can write. */
interface Service {
  /** Returns "Available", "NotInstalled", or another reason why it can't be used. */
  checkAvailability(): Promise<{ availability: string }>;
  getGrantedPermissions(): Promise<Permissions>;
  /** Refuses everything if it doesn't know one of the names. */
  requestPermissions(wanted: Permissions): Promise<unknown>;
  /** Returns the oldest first. */
  readRecords(asked: RecordQuery): Promise<{ records?: PhoneRecord[] | null }>;
  /** Returns values in metres, kilocalories, litres, beats per minute, or as a count. */
  aggregateRecords(
    asked: RecordQuery & { groupBy: 'day' },
  ): Promise<{ aggregates?: { startTime: string; value?: number | null }[] | null }>;
}

/** Whether this app can read health data at all. A browser can't, and not every Android app has this plugin. */
export const readsHealthData = (): boolean =>
  isNative && Capacitor.isPluginAvailable('HealthConnect');

export const HealthConnect = registerPlugin<Service>('HealthConnect');
