import { roundTo } from '../arithmetic';
import { convertWeight } from '../body-stats';
import { Nutrition } from '../nutrition';
import type { Values } from './figures';
import type { WellnessMetric } from './metrics';
import type { ValueRule } from './metrics/row';

/** The person's settings. */
export interface WellnessUnits {
  distUnit: string;
  energyUnit: string;
  tempUnit: string;
  weightUnit: string;
}
/** As it is shown; the unit may be the empty text. */
export interface ValueText {
  value: string;
  unit: string;
}

export const MILES_PER_KM = 0.621371;

const fixed = (value: number, decimals: number) => roundTo(value, decimals).toFixed(decimals);
const whole = (value: number) => Math.round(value).toLocaleString();
/** Rounded before it is split, so that no hour has 60 minutes. */
const split = (minutes: number) => {
  const all = Math.round(minutes);
  return [Math.floor(all / 60), all % 60] as const;
};

export const formatDistanceKm = (km: number, distUnit: string): ValueText =>
  distUnit === 'mi'
    ? { value: fixed(km * MILES_PER_KM, 2), unit: 'mi' }
    : { value: fixed(km, 2), unit: 'km' };

export const formatWeightKg = (kg: number, weightUnit: string): ValueText =>
  weightUnit === 'lb'
    ? { value: fixed(convertWeight(kg, 'kg', 'lb'), 1), unit: 'lbs' }
    : { value: fixed(kg, 1), unit: 'kg' };

export function formatSleepMinutes(all: number): ValueText {
  const [hours, minutes] = split(all);
  if (!hours) return { value: String(minutes), unit: 'min' };
  return { value: minutes ? `${hours}h ${minutes}m` : `${hours}h`, unit: '' };
}
/** In one text, for a sentence. */
export function sleepMinutesText(all: number | null | undefined): string {
  if (all == null) return '—';
  const { value, unit } = formatSleepMinutes(all);
  return unit ? `${value} ${unit}` : value;
}

/** A difference, so there is no 32 to add. */
function temperatureText(celsius: number, tempUnit: string): ValueText {
  const inCelsius = tempUnit === 'C';
  const value = roundTo(inCelsius ? celsius : (celsius * 9) / 5, 2);
  return { value: (value >= 0 ? '+' : '') + value.toFixed(2), unit: inCelsius ? '°C' : '°F' };
}

/** A rule that gives only a text leaves the unit to the metric. */
const RULES: Record<ValueRule, (value: number, units: WellnessUnits) => string | ValueText> = {
  whole: (value) => String(Math.round(value)),
  grouped: whole,
  decimal: (value) => fixed(value, 1),
  hours(value) {
    const [hours, minutes] = split(value);
    return hours ? `${hours}h ${minutes}m` : `${minutes}m`;
  },
  sleep: formatSleepMinutes,
  distance: (value, { distUnit }) => formatDistanceKm(value, distUnit),
  energy(value, { energyUnit }) {
    const energy = Nutrition.displayEnergy(value, energyUnit);
    return { value: whole(energy.value), unit: energy.unit };
  },
  temperature: (value, { tempUnit }) => temperatureText(value, tempUnit),
  weight: (value, { weightUnit }) => formatWeightKg(value, weightUnit),
  afib: (value) => (value === 1 ? 'Detected' : 'Normal'),
};

/** A metric's value of a day; null where there is none. Zero is a value. */
export function formatMetricValue(
  { id, unit = '', fmt = 'whole' }: Pick<WellnessMetric, 'id' | 'unit' | 'fmt'>,
  day: Values,
  units: WellnessUnits,
): ValueText | null {
  const value = day[id];
  if (value == null) return null;
  // Some sources say "39–43", a text among the numbers.
  const range = id === 'vo2_max' && day.vo2_max_range;
  const text = range ? String(range) : RULES[fmt](value, units);
  return typeof text === 'string' ? { value: text, unit } : text;
}
