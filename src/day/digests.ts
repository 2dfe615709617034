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
const latest = writable<Digests | null>(null);

/**
 * The digests of all days, which are a few numbers for each. Null until they are needed for the
 * first time.
 */
export const dayDigests: Readable<Digests | null> = { subscribe: latest.subscribe };

/** Replaced when somebody else signs in, so that they don't wait for reads of the person before. */
let inTurn = oneByOne();
/** Digests of days that were saved during a read. They are newer than those that the read returns. */
const saved = new Map<DateKey, DayDigest>();

const read = (dates?: readonly DateKey[]): Promise<Digests> =>
  inTurn(async () => {
    const account = accountGeneration();
    saved.clear();
    const known = dates && get(latest);
    const days = known
      ? await Promise.all(dates.map((date) => ZvApi.getDiaryDate(date)))
      : await ZvApi.getAllDiary();
    if (accountGeneration() !== account) throw new Error(translate('errors.account_changed'));
    const digests = new Map(known);
    for (const day of days) digests.set(day.date, digestDay(day));
    for (const [date, digest] of saved) digests.set(date, digest);
    latest.set(digests);
    return digests;
  });

let reading: Promise<Digests> | undefined;

/** Reads the whole diary again. Rejects if that fails, and the known digests stay. */
export function readDigests(): Promise<Digests> {
  reading ??= read().finally(() => (reading = undefined));
  return reading;
}

/** Up to this number, changed days are read one by one. For more, the whole diary comes faster. */
const FEW = 50;

/** Keeps the digests current once they were read. */
export function followDigests(): void {
  onNews(({ days }) => {
    const isWanted = get(latest) || reading;
    if (!isWanted || days?.length === 0) return;
    // This reads again even if a read is running, because that one may miss what has just arrived.
    read(days && days.length <= FEW ? days : undefined).catch(() => {});
  });
  onDaySaved((day) => {
    const digest = digestDay(day);
    saved.set(day.date, digest);
    latest.update((digests) => digests && new Map(digests).set(day.date, digest));
  });
  onAccountChange(() => {
    inTurn = oneByOne();
    reading = undefined;
    saved.clear();
    latest.set(null);
  });
}
