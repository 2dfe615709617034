/*
 * Runs each reader on records as text and as objects, because both are searched with the same
 * patterns. The cases cover conversion between units, numbers without a unit, and values that must
 * give nothing.
 */
import { expect, test } from 'vitest';
import * as read from './phone-values';

type Reader = Exclude<keyof typeof read, 'PhoneRecord'>;

// A mass without a unit counts only below 500, so 612 gives nothing. Stones aren't a known unit,
// and the 11 isn't taken for a bare number because a unit follows it. 80 watts are 80 × 86,400 /
// 4184 kilocalories a day.
test.each<[Reader, read.PhoneRecord, number | undefined]>([
  ['parseMassKg', 'WeightRecord(weight=154 pounds)', 69.85],
  ['parseMassKg', 'weight=Mass(value=154.0, unit=POUNDS)', 69.85],
  ['parseMassKg', { weight: { value: 154, unit: 'pound' } }, 69.85],
  ['parseMassKg', 'mass=2500 grams', 2.5],
  ['parseMassKg', 'weight=80.5kg', 80.5],
  ['parseMassKg', 'WeightRecord(value=80.5)', 80.5],
  ['parseMassKg', { weight: { inGrams: 80_500, inKilograms: 80.5 }, time: '2026-03-05' }, 80.5],
  ['parseMassKg', { value: 80.5 }, 80.5],
  ['parseMassKg', 'mass=612', undefined],
  ['parseMassKg', 'weight=Mass(value=11, unit=STONES)', undefined],
  ['parseMassKg', { weight: { inKilograms: 0 }, metadata: { id: '7' } }, undefined],
  ['parseTemperatureC', { temperature: { inFahrenheit: 98.6 } }, 37],
  ['parseTemperatureC', 'temperature=36.6 Celsius', 36.6],
  ['parseTemperatureC', 'temperature=(value=98.6, unit=FAHRENHEIT)', 37],
  ['parseBasalMetabolicRate', { basalMetabolicRate: { inWatts: 80 } }, 1652.01],
  ['parseBasalMetabolicRate', 'basalMetabolicRate=(value=1650, unit=KILOCALORIES_PER_DAY)', 1650],
  ['parseEnergyKcal', { energy: { inCalories: 250_000 } }, 250],
  ['parseEnergyKcal', { energyKcal: 250 }, 250],
  ['parsePercentage', 'OxygenSaturationRecord(percentage=97.5%)', 97.5],
  ['parsePercentage', { percentage: { value: 97.5 } }, 97.5],
  ['parseRate', { rate: 14.5 }, 14.5],
  ['parseVo2Max', 'vo2MillilitersPerMinuteKilogram=44.1, measurementMethod=2', 44.1],
  ['parseDiastolic', 'systolic=120.0 mmHg, diastolic=80.0 mmHg', 80],
  ['parseSystolic', { systolic: {}, diastolic: { inMillimetersOfMercury: 80 } }, undefined],
  [
    'parseDiastolic',
    { systolic: { inMillimetersOfMercury: 120 }, diastolic: { inMillimetersOfMercury: 0 } },
    undefined,
  ],
])('%s of %j', (reader, record, value) => {
  const found = read[reader](record);
  // Rounds to hundredths, as conversions give long fractions. `undefined` passes through
  // unrounded.
  expect(found && Math.round(found * 100) / 100).toBe(value);
});
