import { DAY, SECOND } from '../lengths-of-time';

/** A record in the phone's health data: an object, or a text that describes it. */
export type PhoneRecord = object | string;

const same = (value: number) => value;
const times = (factor: number) => (value: number) => value * factor;

/** Returns a record as a text such as "{weight={inKilograms=80.5}}". */
const textOf = (record: PhoneRecord) =>
  (typeof record === 'string' ? record : JSON.stringify(record).replaceAll('":', '=')).replace(
    /["_]/g,
    '',
  );

const NUMBER = '(\\d[\\d.]*)';

/**
 * Returns a function that reads a quantity from a record, in the first unit that it finds. `names`
 * are the fields that may contain it. A number without a unit counts if it is below `most`. A value
 * that isn't above 0 means that nothing was measured.
 */
function quantity(names: string, units: Record<string, typeof same> = {}, most = Infinity) {
  const ways = Object.entries(units).flatMap(([unit, toOurs]) =>
    [
      `(?:${names})=${NUMBER}(?:\\s*|[^a-z]{0,20}unit=)(?:${unit})\\b`,
      `(?:${names})[^)}]{0,60}?in(?:${unit})=${NUMBER}`,
    ].map((way) => ({ pattern: new RegExp(way, 'i'), toOurs, most: Infinity })),
  );
  const bare = new RegExp(`(?:${names})=${NUMBER}(?![\\d.]|[^a-z]{0,20}unit=)`, 'i');
  ways.push({ pattern: bare, toOurs: same, most });

  return (record: PhoneRecord): number | undefined => {
    const text = textOf(record);
    for (const { pattern, toOurs, most } of ways) {
      const found = Number(pattern.exec(text)?.[1]);
      if (found < most && toOurs(found) > 0) return toOurs(found);
    }
    return undefined;
  };
}

export const parseMassKg = quantity(
  'mass|weight|value',
  {
    'kilograms?|kg': same,
    'grams?|g': times(0.001),
    'pounds?|lbs?': times(0.45359237),
    'ounces?|oz': times(0.45359237 / 16),
  },
  500,
);
export const parseTemperatureC = quantity('temperature|value', {
  celsius: same,
  fahrenheit: (value) => ((value - 32) * 5) / 9,
});
/** In kilocalories a day. */
export const parseBasalMetabolicRate = quantity('basalMetabolicRate|value', {
  kilocaloriesPerDay: same,
  watts: times(DAY / SECOND / 4184),
});
export const parseEnergyKcal = quantity('energy|energyKcal', {
  'kilocalories|kcal': same,
  'calories|cal': times(0.001),
  'kilojoules|kj': times(1 / 4.184),
  'joules|j': times(1 / 4184),
});
export const parsePercentage = quantity('percentage|value');
export const parseRate = quantity('rate|value');
export const parseVo2Max = quantity('vo2MillilitersPerMinuteKilogram|value');
export const parsePulse = quantity('beatsPerMinute|value');

const PRESSURE = { 'millimetersOfMercury|mmHg': same };
export const parseSystolic = quantity('systolic', PRESSURE);
export const parseDiastolic = quantity('diastolic', PRESSURE);
