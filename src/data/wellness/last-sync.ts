import { readonly, writable } from 'svelte/store';
import type { DateKey } from '@/domain/records';
import { now } from '@/platform/clock';

/*
 * When readings were last fetched on this device. They lie in the plain local storage: what reads it
 * must work without.
 */

export interface LastSync {
  /** Milliseconds; 0 for never. */
  at: number;
  /** Of the provider. */
  name: string;
}

const LAST = 'zv:wellnessLastSync';
/** Followed by a day: when that day was fetched. */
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
/** Changes with each sync, so whoever shows readings knows when to read them again. */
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

/** They were of whoever was here. */
export function forgetSyncs(): void {
  for (const key of [LAST, ...marks()]) quietly(() => localStorage.removeItem(key));
  shown.set({ at: 0, name: '' });
}
