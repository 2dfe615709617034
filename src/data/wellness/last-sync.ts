import { readonly, writable } from 'svelte/store';
import { MINUTE } from '@/domain/lengths-of-time';
import type { DateKey } from '@/domain/records';
import { deviceStorage } from '@/platform/browser-storage';
import { now } from '@/platform/clock';

/*
 * When measurements were last fetched on this device. This is only kept in the local storage, and
 * everything works without it.
 */

export interface LastSync {
  /** In milliseconds; 0 if they never were. */
  at: number;
  /** The name of the source. */
  name: string;
}

const LAST = 'zv:wellnessLastSync';
/** With a date behind it, the key for the time at which that day was fetched. */
const MARK = 'hv_wellness_lastSync_';
const FRESH = 15 * MINUTE;

function read(): LastSync {
  const [at, name = ''] = (deviceStorage.read(LAST) ?? '').split(/\|(.*)/s);
  return { at: Number(at) || 0, name };
}

const shown = writable<LastSync>({ at: 0, name: '' }, (set) => set(read()));
/** Changes with each sync, so that screens know when to read the measurements again. */
export const lastSync = readonly(shown);

export function noteSync(name: string): void {
  const at = now().getTime();
  deviceStorage.write(LAST, `${at}|${name}`);
  shown.set({ at, name });
}

const isFresh = (key: string) => now().getTime() - Number(deviceStorage.read(key)) < FRESH;
export const isDayFresh = (date: DateKey) => isFresh(MARK + date);

const marks = () => deviceStorage.keys().filter((key) => key.startsWith(MARK));

export function noteDayFetched(date: DateKey): void {
  for (const key of marks()) if (!isFresh(key)) deviceStorage.write(key, null);
  deviceStorage.write(MARK + date, String(now().getTime()));
}

/** Call this when somebody else signs in, because the times belong to the person before. */
export function forgetSyncs(): void {
  for (const key of [LAST, ...marks()]) deviceStorage.write(key, null);
  shown.set({ at: 0, name: '' });
}
