import { registerPlugin } from '@capacitor/core';
import type { PhoneRecord } from '@/domain/wellness/phone-values';

/** Names of record types. */
export interface Permissions {
  read: string[];
  write: string[];
}
interface Asked {
  type: string;
  /** Both in UTC. */
  start: string;
  end: string;
}

/** Android's own store of health data, into which any app may write. */
interface Service {
  /** "Available", "NotInstalled", or what else keeps it from being used. */
  checkAvailability(): Promise<{ availability: string }>;
  getGrantedPermissions(): Promise<Permissions>;
  /** Refuses all when it doesn't know one of the names. */
  requestPermissions(wanted: Permissions): Promise<unknown>;
  /** The oldest first. */
  readRecords(asked: Asked): Promise<{ records?: PhoneRecord[] | null }>;
  /** In metres, kilocalories, litres, beats per minute, or counted. */
  aggregateRecords(
    asked: Asked & { groupBy: 'day' },
  ): Promise<{ aggregates?: { startTime: string; value?: number | null }[] | null }>;
}

export const HealthConnect = registerPlugin<Service>('HealthConnect');
