/*
 * Feeds made-up diary days and scale readings into the estimate, with a fixed date and clock so
 * that results can be compared exactly. The cases cover the trend, the unfinished current day,
 * gaps in the log, too little data and the choice between weights.
 */
import { expect, test } from 'vitest';
import { adaptiveTdee } from './adaptive-tdee';
import { addDays } from './dates';
import type { DiaryDay, DiaryItem } from './records';

const today = '2026-03-05';
const now = new Date('2026-03-05T07:41:09.123Z');
/**
 * Two portions of 1000 kcal, so 2000 kcal a day.
 */
const items = [{ nutrition: { calories: 1000 }, quantity: 2 }] as unknown as DiaryItem[];
/** Makes the last days up to today, the oldest first, each with a weight. */
const days = (count: number, weight: (day: number) => number | null, unit = 'kg') =>
  Array.from({ length: count }, (_, day) => ({
    date: addDays(today, day + 1 - count),
    items,
    body_stats: { weight: weight(day), weight_unit: unit },
  }));

test('losing half a kilogram a week means using 550 kcal a day more than was eaten', () => {
  const losing = adaptiveTdee(
    days(35, (day) => 80 - day / 14),
    [],
    today,
    now,
  );
  // The weight falls by 1/14 kg a day, and 7700 / 14 = 550, which is added to 2000. Today's intake
  // is left out, hence 34 days. The confidence would be 34 / 35 / 2 + 0.5 = 0.99, but is capped at
  // 0.95.
  expect(losing).toEqual({
    ready: true,
    daysAvailable: 34,
    daysRequired: 21,
    windowDays: 35,
    tdee: 2550,
    trendKgPerWeek: -0.5,
    confidence: 0.95,
    weightSource: 'manual',
    computedAt: '2026-03-05T07:41:09.123Z',
  });
  const steady = adaptiveTdee(
    days(22, () => 80),
    [],
    today,
    now,
  );
  // A constant weight has no variance, so the fit is 0 and 21 / 35 / 2 = 0.3 is raised to the
  // minimum of 0.5.
  expect(steady).toMatchObject({ tdee: 2000, trendKgPerWeek: 0, confidence: 0.5 });
});

test('the first bite of a day changes nothing, but its weight counts', () => {
  const until = (day: Partial<DiaryDay>) => {
    const known = days(35, (day) => (day < 30 ? 80 - day / 14 : null));
    return adaptiveTdee([...known.slice(0, -1), { ...known.at(-1)!, ...day }], [], today, now);
  };
  const weighed = { body_stats: { weight: 77.5, weight_unit: 'kg' } };
  expect(until({ ...weighed, items: [] })).toEqual(until(weighed));
  expect(until(weighed).daysAvailable).toBe(34);
  // Nothing is filled in after the last weighing, so days 0 to 29 remain. Today's weight closes
  // the gap up to yesterday.
  expect(until({}).daysAvailable).toBe(30);
});

test('days without entries don’t make the weight trend steeper', () => {
  const logged = days(35, (day) => 80 - day / 14).map((day, place) => ({
    ...day,
    items: place % 7 < 5 ? [{ calories: 2200 }] : [],
  }));
  // The slope is measured over places in the window. Counting the 25 logged days in a row would
  // squeeze seven days into five.
  expect(
    adaptiveTdee(logged as unknown as Parameters<typeof adaptiveTdee>[0], [], today, now),
  ).toEqual(expect.objectContaining({ daysAvailable: 25, tdee: 2750, trendKgPerWeek: -0.5 }));
});

test('with too few days there is no estimate, but their number', () => {
  // Weighings on days 3 and 10 give weights for the days between them too: 8 in all.
  const weighed = (day: number) => (day === 3 || day === 10 ? 80 : null);
  expect(adaptiveTdee(days(35, weighed), [], today, now)).toMatchObject({
    ready: false,
    daysAvailable: 8,
    tdee: null,
  });
});

test('the best scale’s weight of a day counts, then the typed one, in its unit', () => {
  const typed = days(35, () => 176, 'lb');
  const reading = (source: string, value: number, day: number) => ({
    date: typed[day]!.date,
    source,
    value,
  });
  // Day 0 has no reading, so its typed weight counts and the source is mixed. Garmin's 90 comes
  // first in the list but must give way to Withings, or the trend wouldn't be flat.
  const scales = typed.flatMap((_, day) =>
    day ? [reading('garmin', 90, day), reading('withings', 176 / 2.20462, day)] : [],
  );
  expect(adaptiveTdee(typed, scales, today, now)).toMatchObject({
    tdee: 2000,
    weightSource: 'mixed',
  });
});
