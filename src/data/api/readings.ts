/*
 * Fetches the readings of several sources in parallel and arranges them by source, date and
 * metric. The caller supplies `get`, so this code doesn't depend on how a path is answered. Values
 * are reduced to plain numbers on the way.
 */
import {
  READING_SOURCES,
  type Readings,
  type ReadingSource,
  type WellnessByDate,
} from '@/domain/readings';
import type { DateKey } from '@/domain/records';

/** Scales send each value as an object. */
type Measured = number | null | { value?: number | null };
type Answer = Record<DateKey, Record<string, Measured>>;

const valueOf = (measured: Measured) =>
  typeof measured === 'object' ? (measured?.value ?? null) : measured;

function numbersOf(answer: Answer): WellnessByDate {
  const days: WellnessByDate = {};
  for (const [date, day] of Object.entries(answer))
    for (const [metric, measured] of Object.entries(day)) {
      const value = valueOf(measured);
      // Creates a day only when it has a value, so days without any are absent. A 0 is kept.
      if (value !== null) (days[date] ??= {})[metric] = value;
    }
  return days;
}

/** Asks the server for the readings of all sources at once, or of the given ones. */
export const readingsOf =
  (get: (path: string) => Promise<Answer>) =>
  async (
    from: DateKey,
    to: DateKey,
    sources: readonly ReadingSource[] = READING_SOURCES,
  ): Promise<Readings> => {
    const answers = await Promise.allSettled(
      sources.map(async (source): Promise<[ReadingSource, WellnessByDate]> => {
        const days = await get(`/api/wellness/${source}/data?from=${from}&to=${to}`);
        return [source, numbersOf(days)];
      }),
    );
    const known = answers.flatMap((answer) =>
      answer.status === 'fulfilled' ? [answer.value] : [],
    );
    const [first] = answers;
    // A source that fails is left out as long as another one answers. If all fail, the caller gets
    // the first one's error.
    if (!known.length && first?.status === 'rejected') throw first.reason;
    return Object.fromEntries(known);
  };
