/*
 * Checks which source wins when several report the same metric on one day: the order differs
 * between the cards of a single day, the body cards and the list of past days.
 */
import { expect, test } from 'vitest';
import { readingsBySource } from '../readings';
import { bodyValuesOn, cardValuesOn, pastDays } from './day-values';

const DAY = '2026-03-05';
const rows = {
  fitbit: { steps: 8000, sleep_score: 70 },
  health_connect: { steps: 8100, floors: 4, weight_kg: 81 },
  garmin: { steps: 9000, floors: 5, sleep_score: 80, max_hr: 170 },
  withings: { weight_kg: 80 },
};
const readings = readingsBySource([
  ...Object.entries(rows).flatMap(([source, day]) =>
    Object.entries(day).map(([metric_type, value]) => ({ date: DAY, source, metric_type, value })),
  ),
  { date: '2026-03-04', source: 'health_connect', metric_type: 'steps', value: 1 },
]);

test('for a single day Fitbit’s values come first, then the phone’s, then Garmin’s, except for the sleep score', () => {
  expect(cardValuesOn(readings, DAY)).toEqual({
    steps: 8000,
    floors: 4,
    weight_kg: 81,
    sleep_score: 80,
    max_hr: 170,
  });
  // This replaces all of Fitbit's days, so its only reading is the maker's own score. The 80 from
  // Garmin is set first, and then 75 overwrites it.
  const said = { ...readings, fitbit: { [DAY]: { sleep_score_actual: 75 } } };
  expect(cardValuesOn(said, DAY).sleep_score).toBe(75);
  expect(bodyValuesOn(readings, DAY).weight_kg).toBe(80);
});

test('in a list of days Garmin’s values come first', () => {
  const [before, yesterday, today] = pastDays(readings, DAY, 3);
  // The day without readings still gets an empty entry.
  expect([before, yesterday]).toEqual([{}, { steps: 1 }]);
  expect(today).toMatchObject({ steps: 9000, floors: 5, weight_kg: 80, sleep_score: 80 });
});
