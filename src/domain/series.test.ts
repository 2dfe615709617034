/*
 * Tests the series behind the statistics: the value of a metric on a day, the dates of a range,
 * trends, goals and the CSV text. Most cases use short made-up series in which null is a day
 * without data.
 */
import { expect, test } from 'vitest';
import { wholeDay } from './day';
import { digestDay } from './day-digest';
import type { DiaryDay, Goals } from './records';
import {
  datesOfRange,
  quickRanges,
  seriesCsv,
  seriesOf,
  sinceFirstValue,
  statsGoalOf,
  summaryOf,
  trendLine,
  weeklyTrend,
  withoutToday,
} from './series';
import { STATS_METRICS, type StatsUnits } from './statistics-metrics';

const metric = (key: string) => STATS_METRICS.find((one) => one.key === key)!;
const units: StatsUnits = {
  energyUnit: 'kcal',
  weightUnit: 'kg',
  lengthUnit: 'cm',
  waterUnit: 'oz',
};
const DAY = '2026-03-05';
/**
 * The first value belongs to 1 March 2026, the second to 2 March and so on.
 */
const points = (...values: (number | null)[]) =>
  values.map((val, day) => ({ date: `2026-03-${String(day + 1).padStart(2, '0')}`, val }));

test.each([
  ['calories', {}, 1800.5],
  ['calories', { energyUnit: 'kJ' }, 7533.3],
  ['fiber', {}, 0],
  ['water', {}, 67.6],
  ['waist', {}, 76.2],
  ['weight', {}, 80],
  ['weight', { weightUnit: 'st' }, 12.6],
  ['body_fat', {}, 20],
  ['hv_sleep', {}, 7.3],
  ['hv_steps', {}, 9000],
  ['hv_spo2', {}, null],
])('%s in %j: %s', (key, more, value) => {
  const day = wholeDay(DAY, {
    items: [{ uuid: 'a', nutrition: { calories: 1800.5 } }] as unknown as DiaryDay['items'],
    water: [{ uuid: 'w', amount: 2000, time: '' }],
    body_stats: { weight: 81, waist: 30, lengths_unit: 'in', body_fat: 20 },
  });
  // The sources disagree on purpose: 9000 steps win over 8000, and the measured 80 kg over both
  // the other device's 79 and the typed 81. Body fat has no reading, so the typed 20 is used.
  const readings = {
    garmin: { [DAY]: { steps: 9000, sleep_duration_min: 437 } },
    fitbit: { [DAY]: { steps: 8000, weight_kg: 79 } },
    withings: { [DAY]: { weight_kg: 80 } },
  };
  const days = new Map([[DAY, digestDay(day)]]);
  const [point] = seriesOf(metric(key), [DAY], days, readings, { ...units, ...more });
  expect(point!.val).toBe(value);
});

test('a range has each date once, also when the clocks change, and "all" ends today', () => {
  const dates = datesOfRange('30', metric('hv_steps'), '2026-04-05', [], true);
  expect([dates.length, new Set(dates).size, dates[0]]).toEqual([30, 30, '2026-03-07']);
  // Out of order and with a date after today, which "all" must sort and drop.
  const written = ['2026-04-12', '2026-04-01', '2025-01-01'];
  expect(datesOfRange('all', metric('calories'), '2026-04-05', written, true)).toEqual([
    '2025-01-01',
    '2026-04-01',
  ]);
  // 365 days of possible readings begin on 2025-04-06. The diary adds 2025-01-01, while 2026-04-01
  // is already among them, which makes 366.
  const weighings = datesOfRange('all', metric('weight'), '2026-04-05', written, true);
  expect([weighings[0], weighings.at(-1), weighings.length]).toEqual([
    '2025-01-01',
    '2026-04-05',
    366,
  ]);
  expect(datesOfRange('all', metric('weight'), '2026-04-05', written, false)).toEqual([
    '2025-01-01',
    '2026-04-01',
  ]);
  expect(datesOfRange('all', metric('hv_steps'), '2026-04-05', written, true)).toHaveLength(365);
  // March 31 has no counterpart in February, so the month before is found from the day before
  // March 1.
  expect(quickRanges('2026-03-31').last_month).toEqual(['2026-02-01', '2026-02-28']);
  expect(quickRanges('2026-01-15').last_month).toEqual(['2025-12-01', '2025-12-31']);
});

test('the trend line uses only values above 0', () => {
  expect(trendLine(points(1200, null, 1800, 0, 2400))).toEqual([1200, null, 1800, null, 2400]);
  // The gap keeps its place on the x axis: the line runs through days 0, 1 and 3 with a slope of
  // about 385.7 a day.
  expect(trendLine(points(1200, 1800, 0, 2400))).toEqual([1285.7, 1671.4, null, 2442.9]);
  expect(trendLine(points(5, null))).toBeNull();
});

test('a week is compared with the one before, without days that have no data', () => {
  const weeks = [...Array(7).fill(100), null, ...Array(7).fill(90)];
  expect(weeklyTrend(points(...weeks))).toBe(-10);
  // Without the first day only 13 values are left, one too few for two weeks.
  expect(weeklyTrend(points(...weeks.slice(1)))).toBeNull();
  expect(summaryOf(points(null))).toBeNull();
  expect(seriesCsv(points(1800, null, 2100.5))).toBe(
    'Date,Value\n2026-03-01,1800\n2026-03-03,2100.5',
  );
});

// The protein goal is a share of the average calorie goal: (2 × 2500 + 5 × 2000) / 7 is about 2143
// kcal, 30 % of it about 643, and at 4 kcal per gram that is 161 g. Steps and sleep find their
// goals under the name of the reading, not the metric's key.
test.each<[key: string, goals: Goals, value: number | undefined]>([
  [
    'proteins',
    {
      proteins: { max: 30, isPercent: true },
      calories: { sharedGoal: false, days: [2500, 2000, 2000, 2000, 2000, 2000, 2500] },
    },
    161,
  ],
  ['calories', { calories: { max: 2000 } }, 2000],
  ['calories', { calories: { max: 2000, showInStats: false } }, undefined],
  ['hv_steps', { steps: { min: 9000 } }, 9000],
  ['hv_sleep', { sleep_duration_min: { min: 450 } }, 7.5],
  ['fat', {}, undefined],
])('the goal of %s with %j is %s', (key, goals, value) => {
  expect(statsGoalOf(metric(key), goals, units)?.value).toBe(value);
});

test('today counts only where no other day has a value, and "all" begins with the first value', () => {
  const [none, one, today] = [
    { date: '2026-04-03', val: null },
    { date: '2026-04-04', val: 1900 },
    { date: '2026-04-05', val: 300 },
  ];
  expect(withoutToday([none, one, today], today.date)).toEqual([none, one]);
  expect(withoutToday([none, today], today.date)).toEqual([none, today]);
  // Only the empty days at the start go; a later gap stays.
  expect(sinceFirstValue([none, one, none])).toEqual([one, none]);
  expect(sinceFirstValue([today])).toEqual([today]);
});
