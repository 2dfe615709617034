/*
 * Prepares measured readings and workouts for a model, either as objects or as lines of text. For
 * objects, a metric's id names its unit, so converting a value also renames its key. Long periods
 * can be reduced to means by week or month. The text lines instead follow a table of labels and
 * rules, and leave the conversion to the shared formatters. Nothing here changes the readings that
 * are passed in.
 */
import { toNumber, roundTo, writtenHere } from '../arithmetic';
import { POUNDS_PER_KG } from '../body-stats';
import { Nutrition } from '../nutrition';
import { addDays } from '../dates';
import { MINUTE } from '../lengths-of-time';
import type { WellnessByDate } from '../readings';
import type { DateKey } from '../records';
import { startOfWeek } from '../week';
import type { NumberRule } from '../wellness/metrics/row';
import {
  formatDistanceKm,
  formatNumber,
  MILES_PER_KM,
  splitMinutes,
  type WellnessUnits,
} from '../wellness/metric-value';
import type { WorkoutDraft } from '../wire/workouts';
import { oneLine } from './arguments';

/**
 * A value in the metric unit is multiplied by the factor and then rounded.
 */
type Unit = readonly [name: string, factor: number, decimals: number];
const MILES: Unit = ['mi', MILES_PER_KM, 2];
const POUNDS: Unit = ['lb', POUNDS_PER_KG, 1];

/** Converts the value of a metric whose name ends in its unit to the person's unit. */
function inUnits(id: string, value: number, units: WellnessUnits): [string, number] {
  // This is a deviation from the usual temperature, so Fahrenheit needs the factor 9/5 but not the
  // offset of 32. The id names no unit and stays.
  if (id === 'skin_temp_variation')
    return [id, units.tempUnit === 'F' ? roundTo((value * 9) / 5, 2) : value];
  // Each part is false unless both the metric and the person's choice call for a conversion. Every
  // id that ends in "_kg" is taken for a weight.
  const unit =
    (id === 'distance_km' && units.distUnit === 'mi' && MILES) ||
    (id.endsWith('_kg') && units.weightUnit === 'lb' && POUNDS);
  if (!unit) return [id, value];
  const [name, factor, decimals] = unit;
  // Replaces the letters after the last underscore: "distance_km" becomes "distance_mi". Bones
  // weigh little, so they keep a second decimal: 3.2 kg is 7.05 lb.
  return [
    id.replace(/[a-z]+$/, name),
    roundTo(value * factor, id === 'bone_mass_kg' ? 2 : decimals),
  ];
}

/**
 * Callers have to look for the new ids afterwards, such as weight_lb instead of weight_kg.
 */
export const readingsInUnits = (days: WellnessByDate, units: WellnessUnits): WellnessByDate =>
  Object.fromEntries(
    Object.entries(days).map(([date, values]) => [
      date,
      Object.fromEntries(Object.entries(values).map(([id, value]) => inUnits(id, value, units))),
    ]),
  );

/**
 * Shortens long lists of readings to averages, because a model can't read years of them. Above 92
 * days there is one for each week, under its first day, and above a year one for each month.
 */
export function readingsInBrief(days: WellnessByDate): object {
  const dates = Object.keys(days).sort();
  const from = dates[0];
  // Measures from the first date to the last, not by the count of days, so a few readings spread
  // over two years are shortened too. Without dates it is true, and the empty object is returned
  // unchanged.
  const isWithin = (span: number) => !from || dates.at(-1)! < addDays(from, span);
  if (isWithin(92)) return days;
  const means_by = isWithin(366) ? 'week' : 'month';
  // The first seven characters of a date are its year and month, such as "2026-03".
  const periodOf = (date: DateKey) =>
    means_by === 'week' ? startOfWeek(date, 'means') : date.slice(0, 7);
  const sums = new Map<string, Map<string, number[]>>();
  // The dates are sorted, so the periods are created, and later listed, from the oldest to the
  // newest.
  for (const date of dates)
    for (const [id, value] of Object.entries(days[date]!)) {
      const period = sums.get(periodOf(date)) ?? new Map<string, number[]>();
      sums.set(periodOf(date), period.set(id, [...(period.get(id) ?? []), value]));
    }
  // Divides by the number of readings, not by the days of the period. Steps of 4000 and 6000 in a
  // week with no others give 5000.
  const mean = (values: number[]) =>
    roundTo(values.reduce((sum, value) => sum + value, 0) / values.length, 2);
  const means = [...sums].map(([period, ids]) => [
    period,
    Object.fromEntries([...ids].map(([id, values]) => [id, mean(values)])),
  ]);
  // means_by tells the model that the keys are periods and the values are means.
  return { means_by, ...Object.fromEntries(means) };
}

/** Describes a workout for a model. Its route is left out and stays on the device. */
export function reportWorkout(workout: WorkoutDraft, units: WellnessUnits) {
  const { distance_km, has_gps } = workout;
  // A missing distance or one of 0 is kept as that value, and spreading it below adds no key.
  const distance = distance_km && Object.fromEntries([inUnits('distance_km', distance_km, units)]);
  return {
    date: workout.date,
    source: workout.source,
    activity_name: workout.activity_name ?? workout.activity_type,
    start_time: workout.start_time,
    duration_ms: workout.duration_ms,
    ...distance,
    calories: workout.calories,
    avg_hr: workout.avg_hr,
    max_hr: workout.max_hr,
    steps: workout.steps,
    has_gps: !!has_gps,
  };
}

/** "7h 5m", or "45m" */
function hoursText(all: number): string {
  const { hours, minutes } = splitMinutes(all);
  return hours ? `${hours}h ${minutes}m` : `${minutes}m`;
}
/**
 * A rule is either the name of a format that formatNumber knows, or a function that writes the
 * whole value.
 */
type Rule = NumberRule | ((value: number) => string);

/** How the summary describes today's readings: the label, the format, and a text behind the value. */
const TOLD: readonly (readonly [id: string, label: string, rule: Rule, after?: string])[] = [
  ['steps', 'Steps', 'grouped'],
  ['active_minutes', 'Active minutes', 'whole'],
  ['active_zone_minutes', 'Active zone min', 'whole'],
  ['calories_out', 'Calories burned', 'energy'],
  ['active_calories', 'Active calories', 'energy'],
  ['floors', 'Floors', 'whole'],
  ['distance_km', 'Distance', 'distance'],
  ['sleep_duration_min', 'Sleep', hoursText],
  ['sleep_efficiency', 'Sleep efficiency', 'whole', '%'],
  ['sleep_score', 'Sleep score', 'whole', '/100'],
  ['resting_hr', 'Resting HR', 'whole', ' bpm'],
  ['avg_heart_rate', 'Avg HR', 'whole', ' bpm'],
  ['hrv_daily_rmssd', 'HRV', 'decimal', ' ms'],
  ['hrv_rmssd', 'HRV', 'decimal', ' ms'],
  ['spo2_avg', 'SpO2', 'decimal', '%'],
  ['respiratory_rate', 'Respiratory rate', 'decimal', ' brpm'],
  ['vo2_max', 'Cardio fitness (VO2 Max)', 'decimal', ' mL/kg/min'],
  ['skin_temp_variation', 'Skin temp variation', 'temperature'],
  ['body_battery_high', 'Body battery peak', 'whole'],
  ['body_battery_low', 'Body battery low', 'whole'],
  ['stress_avg', 'Avg stress', 'whole', '/100'],
  ['max_hr', 'Max HR', 'whole', ' bpm'],
  ['moderate_intensity_min', 'Moderate intensity', 'whole', ' min'],
  ['vigorous_intensity_min', 'Vigorous intensity', 'whole', ' min'],
  ['sleep_deep_min', 'Deep sleep', 'whole', ' min'],
  ['sleep_light_min', 'Light sleep', 'whole', ' min'],
  ['sleep_rem_min', 'REM sleep', 'whole', ' min'],
  ['sleep_wake_min', 'Awake', 'whole', ' min'],
  ['readiness_score', 'Daily readiness', 'whole', '/100'],
  ['stress_score', 'Stress management', 'whole', '/100'],
  ['weight_kg', 'Weight', 'weight'],
  ['body_fat_pct', 'Body fat', 'decimal', '%'],
  ['muscle_mass_kg', 'Muscle mass', 'weight'],
  ['bone_mass_kg', 'Bone mass', 'weight'],
  ['body_water_pct', 'Body water', 'decimal', '%'],
  ['visceral_fat', 'Visceral fat', 'decimal'],
  ['vascular_age', 'Vascular age', 'whole', ' yrs'],
  ['metabolic_age', 'Metabolic age', 'whole', ' yrs'],
  ['lean_mass_kg', 'Lean mass', 'weight'],
  ['fat_mass_kg', 'Fat mass', 'weight'],
  ['basal_metabolic_rate', 'BMR', 'energy', '/day'],
  ['nerve_health_score', 'Nerve health', 'whole'],
  ['pulse_wave_velocity', 'Pulse wave velocity', 'decimal', ' m/s'],
  ['ecg_heart_rate', 'ECG HR', 'whole', ' bpm'],
  ['ecg_afib', 'AFib', (value) => (value === 1 ? 'Detected' : 'Normal')],
];

/**
 * Returns a line such as "Fitbit: Steps: 9,412, Sleep: 7h 5m", or the empty text if nothing was
 * measured.
 */
export function readingsLine(
  source: string,
  day: Record<string, number> = {},
  units: WellnessUnits,
): string {
  // Goes through the table rather than the readings, so the order is fixed and metrics that it
  // doesn't list are left out.
  const told = TOLD.flatMap(([id, label, rule, after = '']) => {
    const reading = day[id];
    // The loose comparison drops null and undefined but keeps 0, which is a real reading.
    if (reading == null) return [];
    // 425 minutes of sleep become "Sleep: 7h 5m" here, without a unit from the formatter.
    if (typeof rule === 'function') return `${label}: ${rule(reading)}${after}`;
    const { value, unit } = formatNumber(reading, rule, units);
    // A blank separates value and unit, as in "3.11 mi", but not before a degree sign or if there
    // is no unit.
    return `${label}: ${value}${unit && !/^°/.test(unit) ? ' ' : ''}${unit}${after}`;
  });
  return told.length ? `${source}: ${told.join(', ')}` : '';
}

/** "Run (42 min, 5.20 km, 410 kcal)" */
export function workoutText(workout: WorkoutDraft, units: WellnessUnits): string {
  // Both figures are formatted even if they are missing. The conditions in the list below decide
  // whether they appear.
  const energy = Nutrition.displayEnergy(workout.calories ?? 0, units.energyUnit);
  const distance = formatDistanceKm(toNumber(workout.distance_km), units.distUnit);
  // A value of 0 or a missing one leaves something falsy in the list, which the filter removes, so
  // "0 steps" is never written.
  const parts = [
    workout.duration_ms && `${Math.round(workout.duration_ms / MINUTE)} min`,
    workout.distance_km && `${distance.value} ${distance.unit}`,
    workout.calories && `${energy.value} ${energy.unit}`,
    workout.avg_hr && `avg HR ${workout.avg_hr} bpm`,
    workout.max_hr && `max HR ${workout.max_hr} bpm`,
    workout.steps && `${writtenHere(workout.steps)} steps`,
    workout.has_gps && 'GPS route recorded',
  ].filter(Boolean);
  // An empty name gives way to the type as well. The name comes from elsewhere, so it is put on
  // one line.
  const name = oneLine(workout.activity_name || workout.activity_type || 'Workout');
  return parts.length ? `${name} (${parts.join(', ')})` : name;
}
