import { roundTo, withDecimals, writtenHere } from '../arithmetic';
import { convertWeight } from '../body-stats';
import { Nutrition } from '../nutrition';
import type { Say } from '../text-key';
import type { DayReadings } from './figures';
import type { WellnessMetric } from './metrics';
import type { NumberRule, ValueRule, WordRule } from './metrics/row';

/** The person's settings for units. */
export interface WellnessUnits {
  distUnit: string;
  energyUnit: string;
  tempUnit: string;
  weightUnit: string;
}
/** A value in the form in which it is shown. The unit may be the empty text. */
export interface ValueText {
  value: string;
  unit: string;
}

export const MILES_PER_KM = 0.621371;

const whole = (value: number) => writtenHere(Math.round(value));
/** Splits minutes into hours and minutes. They are rounded first, so that there are never 60 minutes. */
export function splitMinutes(all: number) {
  const whole = Math.round(all);
  return { hours: Math.floor(whole / 60), minutes: whole % 60 };
}

export const formatDistanceKm = (km: number, distUnit: string): ValueText =>
  distUnit === 'mi'
    ? { value: withDecimals(km * MILES_PER_KM, 2), unit: 'mi' }
    : { value: withDecimals(km, 2), unit: 'km' };

export const formatWeightKg = (kg: number, weightUnit: string): ValueText =>
  weightUnit === 'lb'
    ? { value: withDecimals(convertWeight(kg, 'kg', 'lb'), 1), unit: 'lbs' }
    : { value: withDecimals(kg, 1), unit: 'kg' };

export function formatSleepMinutes(all: number, say: Say): ValueText {
  const { hours, minutes } = splitMinutes(all);
  if (!hours) return { value: String(minutes), unit: 'min' };
  const value = minutes
    ? say('duration.hours_minutes', { hours, minutes })
    : say('duration.hours', { hours });
  return { value, unit: '' };
}
/** Returns a length of sleep as one text, for sentences. */
export function sleepMinutesText(all: number | null | undefined, say: Say): string {
  if (all == null) return '—';
  const { value, unit } = formatSleepMinutes(all, say);
  return unit ? say('duration.minutes_long', { minutes: value }) : value;
}

/** Formats a difference between temperatures, which in °F is only scaled and not shifted by 32. */
function temperatureText(celsius: number, tempUnit: string): ValueText {
  const inCelsius = tempUnit === 'C';
  const value = roundTo(inCelsius ? celsius : (celsius * 9) / 5, 2);
  return { value: (value >= 0 ? '+' : '') + withDecimals(value, 2), unit: inCelsius ? '°C' : '°F' };
}

type Shown = string | ValueText;

/**
 * Formats for values that are numbers in every language. If a format returns only a text, the unit
 * is that of the metric.
 */
const NUMBERS: Record<NumberRule, (value: number, units: WellnessUnits) => Shown> = {
  whole: (value) => String(Math.round(value)),
  grouped: whole,
  decimal: (value) => withDecimals(value, 1),
  distance: (value, { distUnit }) => formatDistanceKm(value, distUnit),
  energy(value, { energyUnit }) {
    const energy = Nutrition.displayEnergy(value, energyUnit);
    return { value: whole(energy.value), unit: energy.unit };
  },
  temperature: (value, { tempUnit }) => temperatureText(value, tempUnit),
  weight: (value, { weightUnit }) => formatWeightKg(value, weightUnit),
};
const WORDS: Record<WordRule, (value: number, say: Say) => Shown> = {
  hours(value, say) {
    const { hours, minutes } = splitMinutes(value);
    return hours
      ? say('duration.hours_minutes', { hours, minutes })
      : say('duration.minutes', { minutes });
  },
  sleep: formatSleepMinutes,
  afib: (value, say) =>
    say(value === 1 ? 'wellness_page.afib.detected' : 'wellness_page.afib.normal'),
};
const isWord = (rule: ValueRule): rule is WordRule => rule in WORDS;

const withUnit = (shown: Shown, unit = ''): ValueText =>
  typeof shown === 'string' ? { value: shown, unit } : shown;

/** Formats a value that is a number. */
export const formatNumber = (
  value: number,
  rule: NumberRule,
  units: WellnessUnits,
  unit?: string,
) => withUnit(NUMBERS[rule](value, units), unit);

/** Returns a day's value of a metric, or null if there is none. Zero is a value. */
export function formatMetricValue(
  { id, unit, fmt = 'whole' }: Pick<WellnessMetric, 'id' | 'unit' | 'fmt'>,
  day: DayReadings,
  units: WellnessUnits,
  say: Say,
): ValueText | null {
  const value = day[id];
  if (value == null) return null;
  // Some sources give a range such as "39–43" besides the number.
  const range = id === 'vo2_max' && day.vo2_max_range;
  if (range) return { value: String(range), unit: unit ?? '' };
  return isWord(fmt)
    ? withUnit(WORDS[fmt](value, say), unit)
    : formatNumber(value, fmt, units, unit);
}
