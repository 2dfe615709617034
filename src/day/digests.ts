import { get, writable, type Readable } from 'svelte/store';
import { onNews } from '@/app/news';
import { accountGeneration, onAccountChange } from '@/app/session';
import { ZvApi } from '@/data/api';
import { digestDay, type DayDigest } from '@/domain/day-digest';
import { oneByOne } from '@/domain/one-by-one';
import type { DateKey } from '@/domain/records';
import { translate } from '@/i18n';
import { onDaySaved } from './saved';

type Digests = ReadonlyMap<DateKey, DayDigest>;
const kept = writable<Digests | null>(null);

/** Every day of the diary in a few numbers, or null until somebody has asked for them. */
export const dayDigests: Readable<Digests | null> = { subscribe: kept.subscribe };

/** Nobody waits for what the person before still reads. */
let inTurn = oneByOne();
/** Saved while others were read, these are newer than what that read finds. */
const saved = new Map<DateKey, DayDigest>();

const read = (dates?: readonly DateKey[]): Promise<Digests> =>
  inTurn(async () => {
    const account = accountGeneration();
    saved.clear();
    const known = dates && get(kept);
    const days = known
      ? await Promise.all(dates.map((date) => ZvApi.getDiaryDate(date)))
      : await ZvApi.getAllDiary();
    if (accountGeneration() !== account) throw new Error(translate('errors.account_changed'));
    const digests = new Map(known);
    for (const day of days) digests.set(day.date, digestDay(day));
    for (const [date, digest] of saved) digests.set(date, digest);
    kept.set(digests);
    return digests;
  });

let reading: Promise<Digests> | undefined;

/** Reads the whole diary anew. Rejects when it can't be read; what was known stays. */
export function readDigests(): Promise<Digests> {
  reading ??= read().finally(() => (reading = undefined));
  return reading;
}

/** So many days are read one by one; for more, the whole diary comes quicker. */
const FEW = 50;

/** Keeps the digests current once they were read. */
export function followDigests(): void {
  onNews(({ days }) => {
    const isWanted = get(kept) || reading;
    if (!isWanted || days?.length === 0) return;
    // A read that is under way may have passed by what has just come.
    read(days && days.length <= FEW ? days : undefined).catch(() => {});
  });
  onDaySaved((day) => {
    const digest = digestDay(day);
    saved.set(day.date, digest);
    kept.update((digests) => digests && new Map(digests).set(day.date, digest));
  });
  onAccountChange(() => {
    inTurn = oneByOne();
    reading = undefined;
    saved.clear();
    kept.set(null);
  });
}
