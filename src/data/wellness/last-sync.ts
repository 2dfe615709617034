import { readonly, writable } from 'svelte/store';
import type { DateKey } from '@/domain/records';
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
const FRESH = 15 * 60_000;

function quietly<Result>(run: () => Result): Result | undefined {
  try {
    return run();
  } catch {
    return undefined;
  }
}

function read(): LastSync {
  const [at, name = ''] = (quietly(() => localStorage.getItem(LAST)) ?? '').split(/\|(.*)/s);
  return { at: Number(at) || 0, name };
}

const shown = writable<LastSync>({ at: 0, name: '' }, (set) => set(read()));
/** Changes with each sync, so that screens know when to read the measurements again. */
export const lastSync = readonly(shown);

export function noteSync(name: string): void {
  const at = now().getTime();
  quietly(() => localStorage.setItem(LAST, `${at}|${name}`));
  shown.set({ at, name });
}

const isFresh = (key: string) =>
  now().getTime() - Number(quietly(() => localStorage.getItem(key)) ?? 0) < FRESH;
export const isDayFresh = (date: DateKey) => isFresh(MARK + date);

const marks = () =>
  quietly(() => Object.keys(localStorage).filter((key) => key.startsWith(MARK))) ?? [];

export function noteDay(date: DateKey): void {
  for (const key of marks()) if (!isFresh(key)) quietly(() => localStorage.removeItem(key));
  quietly(() => localStorage.setItem(MARK + date, String(now().getTime())));
}

/** Call this when somebody else signs in, because the times belong to the person before. */
export function forgetSyncs(): void {
  for (const key of [LAST, ...marks()]) quietly(() => localStorage.removeItem(key));
  shown.set({ at: 0, name: '' });
}
