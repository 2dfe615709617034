/*
 * Checks which metrics the statistics offer a person, given their settings and connected devices.
 * Each case changes a few fields of a person without devices and compares the keys in order.
 */
import { expect, test } from 'vitest';
import { type MeasuringPerson, metricsFor } from './statistics-metrics';

/**
 * `wellnessMetrics: null` means no selection, so a watch adds all its readings; a list narrows
 * them down.
 */
const nobody: MeasuringPerson = {
  hiddenBodyStats: [],
  waterShowInStats: true,
  wellnessMetrics: null,
  fitbitFamily: false,
  garmin: false,
  withings: false,
};
const keys = (person: Partial<MeasuringPerson>) =>
  metricsFor({ ...nobody, ...person }).map(({ key }) => key);

test('without a watch the statistics offer nutrients, the body and water', () => {
  expect(keys({}).join(' ')).toBe(
    'calories fat saturated-fat sodium carbohydrates fiber sugars added-sugars proteins vitamin-d ' +
      'calcium iron potassium weight neck waist hips chest thighs biceps calves body_fat body_water water',
  );
  // Hiding must remove just these two keys and leave the order of the others alone.
  expect(keys({ hiddenBodyStats: ['neck'], waterShowInStats: false })).toEqual(
    keys({}).filter((key) => key !== 'neck' && key !== 'water'),
  );
});

const TRACKED = ['hv_steps', 'hv_active', 'hv_sleep', 'hv_rhr', 'hv_hrv', 'hv_spo2'];
test.each<[source: string, person: Partial<MeasuringPerson>, more: string[]]>([
  ['a scale', { withings: true }, ['hv_muscle']],
  ['a watch', { garmin: true }, TRACKED],
  ['one that does both', { fitbitFamily: true }, [...TRACKED, 'hv_muscle']],
  ['a watch of which little is shown', { garmin: true, wellnessMetrics: ['steps'] }, ['hv_steps']],
])('%s adds its readings', (_, person, more) => {
  // Cutting off the basic list works only while devices add their metrics after it.
  expect(keys(person).slice(keys({}).length)).toEqual(more);
});
