/*
 * Checks the way from a day's readings to the cards: how each format rule writes a value, which
 * cards a person gets, and how the choice of metrics changes. The tests use the real tables of
 * metrics and the real translations, so a changed row, order or text can break them. The last test
 * covers the wording for the time since a sync.
 */
import { expect, test } from 'vitest';
import { translate } from '@/i18n';
import { formatMetricValue, sleepMinutesText, type WellnessUnits } from './metric-value';
import { cardsOf, WELLNESS_METRICS, type MetricGroup, type Wearer } from './metrics';
import { chipOf, METRIC_CHOICES, toggleVisibleMetric } from './metrics/choices';
import { localDateStr } from '../dates';
import { formatLastSyncedAgo } from './synced-ago';

const units: WellnessUnits = {
  distUnit: 'km',
  energyUnit: 'kcal',
  tempUnit: 'F',
  weightUnit: 'kg',
};

// The value and the unit are joined with a space, so a text that ends in a space has no unit of
// its own. Minutes are rounded before they are split: 119.7 becomes 120 and thus 2h, never 1h 60m.
// A change of -0.001 °C is -0.0018 °F, which rounds to zero and gets a plus sign. An unknown unit
// such as "st" falls back to kilograms.
test.each<[string, number, Partial<WellnessUnits>, string]>([
  ['steps', 12_345.4, {}, '12,345 steps'],
  ['floors', 0, {}, '0 floors'],
  ['distance_km', 5, { distUnit: 'mi' }, '3.11 mi'],
  ['distance_km', 5, { distUnit: '' }, '5.00 km'],
  ['calories_out', 2345.6, {}, '2,346 kcal'],
  ['calories_out', 2345.6, { energyUnit: 'kJ' }, '9,814 kJ'],
  ['sleep_duration_min', 59, {}, '59 min'],
  ['sleep_duration_min', 119.7, {}, '2h '],
  ['sleep_deep_min', 125, {}, '2h 5m '],
  ['sleep_sound_sleep_min', 45, {}, '45m '],
  ['sleep_sound_sleep_min', 119.6, {}, '2h 0m '],
  ['skin_temp_variation', -0.2, {}, '-0.36 °F'],
  ['skin_temp_variation', -0.001, {}, '+0.00 °F'],
  ['skin_temp_variation', 0.15, { tempUnit: 'C' }, '+0.15 °C'],
  ['weight_kg', 80, { weightUnit: 'lb' }, '176.4 lbs'],
  ['bone_mass_kg', 3.24, { weightUnit: 'st' }, '3.2 kg'],
  ['body_water_pct', 55.25, {}, '55.3 %'],
  ['basal_metabolic_rate', 1652, { energyUnit: 'kJ' }, '1,652 kcal/day'],
  ['ecg_afib', 1, {}, 'Detected '],
  ['ecg_afib', 2, {}, 'Normal '],
])('%s of %d with %j: "%s"', (id, value, more, text) => {
  const metric = WELLNESS_METRICS.find((one) => one.id === id)!;
  const shown = formatMetricValue(metric, { [id]: value }, { ...units, ...more }, translate)!;
  expect(`${shown.value} ${shown.unit}`).toBe(text);
});

test('fitness is shown as a range only if there is also a number', () => {
  const metric = WELLNESS_METRICS.find(({ id }) => id === 'vo2_max')!;
  // The cast is needed because the type allows only numbers, while this range is a text.
  const day = { vo2_max_range: '39–43' } as unknown as Record<string, number>;
  expect(formatMetricValue(metric, day, units, translate)).toBeNull();
  expect(formatMetricValue(metric, { ...day, vo2_max: 41 }, units, translate)!.value).toBe('39–43');
  expect([null, 45, 95].map((minutes) => sleepMinutesText(minutes, translate))).toEqual([
    '—',
    '45 min',
    '1h 35m',
  ]);
});

const nobody: Wearer = {
  wellnessMetrics: null,
  fitbit: false,
  garmin: false,
  withings: false,
  phone: false,
  measured: {},
};
const fitbit = { ...nobody, fitbit: true };
const phone = { ...nobody, phone: true };

// The cards come in the order of the table, not of the setting. A source that is on is not enough
// for the average heart rate, which also needs a value that day. Fat mass appears without its
// source because an older value exists, and the sleep quality cards ignore even an empty setting.
test.each<[MetricGroup, Wearer, Record<string, number>, string[]]>([
  ['activity', nobody, {}, []],
  [
    'activity',
    { ...fitbit, wellnessMetrics: ['floors', 'max_hr', 'steps'] },
    {},
    ['steps', 'floors'],
  ],
  [
    'heart',
    { ...nobody, garmin: true, wellnessMetrics: ['max_hr', 'avg_heart_rate'] },
    {},
    ['max_hr'],
  ],
  [
    'heart',
    { ...fitbit, wellnessMetrics: ['max_hr', 'avg_heart_rate'] },
    { avg_heart_rate: 70 },
    ['avg_heart_rate'],
  ],
  ['body_scan', nobody, { vascular_age: 40 }, ['vascular_age']],
  // With the phone alone a card needs something that the phone can measure, or older values.
  ['heart', phone, {}, ['resting_hr', 'spo2_avg', 'respiratory_rate', 'vo2_max']],
  [
    'body',
    { ...phone, measured: { fat_mass_kg: 14 } },
    { muscle_mass_kg: 30 },
    ['weight_kg', 'body_fat_pct', 'muscle_mass_kg', 'bone_mass_kg', 'lean_mass_kg', 'fat_mass_kg'],
  ],
  [
    'sleep_quality',
    { ...fitbit, wellnessMetrics: [] },
    {},
    [
      'sleep_time_to_fall_asleep_min',
      'sleep_sound_sleep_min',
      'sleep_restlessness_min',
      'sleep_interruptions_min',
    ],
  ],
])('the cards of %s for %j on a day with %j', (group, wearer, day, ids) => {
  expect(cardsOf(group, wearer, day).map(({ id }) => id)).toEqual(ids);
});

test('six wellness metrics link to their trend in the statistics', () => {
  const trends = WELLNESS_METRICS.flatMap(({ id, trend }) => (trend ? [`${id} ${trend}`] : []));
  expect(trends).toEqual([
    'steps hv_steps',
    'active_minutes hv_active',
    'sleep_duration_min hv_sleep',
    'resting_hr hv_rhr',
    'spo2_avg hv_spo2',
    'hrv_daily_rmssd hv_hrv',
  ]);
});

test('switching one metric off leaves all others on', () => {
  // There are 51 different choices, so 50 are left.
  const left = toggleVisibleMetric(null, 'steps');
  expect([left.length, left.includes('steps'), left[0]]).toEqual([50, false, 'active_minutes']);
  expect(toggleVisibleMetric(left, 'steps').at(-1)).toBe('steps');
  // The table of names for choices without a card may be incomplete for the compiler, so only this
  // check finds a choice without a name.
  const nameless = Object.values(METRIC_CHOICES)
    .flat()
    .filter((id) => !chipOf(id));
  expect(nameless).toEqual([]);
  expect(translate(chipOf('resting_hr'))).toBe('Resting HR');
});

// The rows lie on the edges between units. From seven days on, the given function writes the date.
test.each([
  [29, 'just now'],
  [30, '30s ago'],
  [3599, '59m ago'],
  [86_399, '23h ago'],
  [172_799, 'yesterday'],
  [6 * 86_400, '6d ago'],
  [7 * 86_400, `on ${localDateStr(new Date(1e12))}`],
])('%d seconds ago: %s', (seconds, text) => {
  expect(formatLastSyncedAgo(1e12, 1e12 + seconds * 1000, translate, (date) => `on ${date}`)).toBe(
    text,
  );
});
