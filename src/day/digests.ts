import { on } from 'svelte/events';
import { get, writable, type Readable } from 'svelte/store';
import { accountGeneration, onAccountChange } from '@/app/session';
import { ZvApi } from '@/data/api';
import { digestDay, type DayDigest } from '@/domain/day-digest';
import type { DateKey } from '@/domain/records';
import { translate } from '@/i18n';
import { onDaySaved } from './saved';

type Digests = ReadonlyMap<DateKey, DayDigest>;
const kept = writable<Digests | null>(null);

/** Every day of the diary in a few numbers, or null until somebody has asked for them. */
export const dayDigests: Readable<Digests | null> = { subscribe: kept.subscribe };

let reading: Promise<Digests> | undefined;

async function read(): Promise<Digests> {
  const account = accountGeneration();
  const days = await ZvApi.getAllDiary();
  if (accountGeneration() !== account) throw new Error(translate('errors.account_changed'));
  const digests = new Map(days.map((day) => [day.date, digestDay(day)]));
  kept.set(digests);
  return digests;
}

/** Reads the whole diary anew. Rejects when it can't be read; what was known stays. */
export function readDigests(): Promise<Digests> {
  reading ??= read().finally(() => (reading = undefined));
  return reading;
}

/** Keeps the digests current once they were read. */
export function followDigests(): void {
  const again = () => {
    if (get(kept)) readDigests().catch(() => {});
  };
  on(window, 'zv:sync-complete', again);
  on(window, 'zv:offline-synced', again);
  onDaySaved((day) =>
    kept.update((digests) => digests && new Map(digests).set(day.date, digestDay(day))),
  );
  onAccountChange(() => {
    reading = undefined;
    kept.set(null);
  });
}
