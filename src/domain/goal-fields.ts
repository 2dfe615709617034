import { roundTo } from './arithmetic';
import { BODY_MEASUREMENTS } from './body-measurements';
import { bodyStatValue } from './body-stats';
import { goalStorageKey, nutrientGoal, percentOfGoal } from './goals';
import { NUTRIMENTS } from './nutrients';
import { Nutrition } from './nutrition';
import { readingOf, type Readings } from './readings';
import type { BodyStats, DateKey, Goals, NutritionMap } from './records';
import { STATS_METRICS } from './statistics-metrics';

/** One thing that a person may set a goal for. */
export interface GoalField {
  /** Its goal is kept under this name. */
  id: string;
  label: string;
  /** The setting that tells the unit, or the unit itself. */
  unit: string;
  kind: 'body' | 'nutrient' | 'wellness';
  /** The metric of the statistics that shows its trend, if one does. */
  trend?: string;
}

function field(kind: GoalField['kind'], id: string, label: string, unit: string): GoalField {
  const metric = STATS_METRICS.find(
    (one) => one.kind === kind && id === (kind === 'wellness' ? one.reading : one.key),
  );
  return { id, label, unit, kind, trend: metric?.key };
}

const BODY = BODY_MEASUREMENTS.map(({ id, label, unit }) =>
  field('body', id, label.replace(' %', ''), unit),
);
/** Energy has one goal, whose name and numbers are those of the person's unit. */
const nutrients = (energyUnit: string) =>
  NUTRIMENTS.filter(({ category, unit }) => category !== 'energy' || unit === energyUnit).map(
    ({ id, label, unit, category }) =>
      field('nutrient', goalStorageKey(id), label, category === 'energy' ? 'energyUnit' : unit),
  );
const WELLNESS = [
  field('wellness', 'steps', 'Daily Steps', 'steps'),
  field('wellness', 'active_minutes', 'Active Minutes', 'min'),
  field('wellness', 'floors', 'Floors Climbed', 'floors'),
  field('wellness', 'calories_out', 'Calories Burned', 'energyUnit'),
  field('wellness', 'sleep_duration_min', 'Sleep Duration', 'min'),
  field('wellness', 'sleep_efficiency', 'Sleep Efficiency', '%'),
  field('wellness', 'hrv_daily_rmssd', 'HRV (RMSSD)', 'ms'),
  field('wellness', 'weight_kg', 'Target Weight', 'kg'),
  field('wellness', 'body_fat_pct', 'Target Body Fat', '%'),
  field('wellness', 'muscle_mass_kg', 'Target Muscle Mass', 'kg'),
];

/** Every field there is, in the usual order. */
export const goalFields = (energyUnit: string, withWellness: boolean): GoalField[] => [
  ...BODY,
  ...nutrients(energyUnit),
  ...(withWellness ? WELLNESS : []),
];

/** What the goals of a day are held against. */
export interface DayValues {
  date: DateKey;
  /** Of all that was eaten. */
  totals: NutritionMap;
  /** The day's own measurements, then those of days before it, the newest first. */
  measured: readonly { date: DateKey; body_stats?: BodyStats | null }[];
  readings: Readings;
  /** The day's calorie goal in kcal, from which percentages are taken. */
  calorieGoal: number;
  /** That goal is what the person burns, not what they have set. */
  isLearnt: boolean;
  units: { energyUnit: string; weightUnit: string; lengthUnit: string };
}

/** A goal beside the day's value, both as they are shown. */
export interface GoalRow {
  field: GoalField;
  unit: string;
  /** There is a goal, though it may lack a value for the day. */
  isSet: boolean;
  isMin: boolean;
  value: number | null;
  goal: number | null;
  /** Of the goal: whole, and at most 100. */
  percent: number;
  /** Above a maximum, or still below a minimum. */
  over: boolean;
  /** The day of a value that is older. */
  asOf: DateKey | null;
}

function valueOf({ id, kind }: GoalField, day: DayValues): [value: number | null, of: DateKey] {
  if (kind === 'nutrient') return [day.totals[id] ?? null, day.date];
  if (kind === 'wellness') return [readingOf(day.readings, day.date, id), day.date];
  const { weightUnit, lengthUnit } = day.units;
  for (const { date, body_stats } of day.measured) {
    const value = bodyStatValue(body_stats, id, weightUnit, lengthUnit);
    if (value !== null) return [value, date];
  }
  return [null, day.date];
}

export function goalRow(field: GoalField, goals: Goals, day: DayValues): GoalRow {
  const { id, kind } = field;
  const isEnergy = field.unit === 'energyUnit';
  const shown = (value: number | null, round = (exact: number) => exact) => {
    if (value === null) return null;
    return isEnergy ? Nutrition.displayEnergy(value, day.units.energyUnit).value : round(value);
  };
  const stored = goals[id];
  const isLearnt = id === 'calories' && !!stored && day.isLearnt;
  const goal = shown(
    isLearnt ? day.calorieGoal : nutrientGoal(goals, id, day.date, day.calorieGoal),
  );
  const [exact, date] = valueOf(field, day);
  const value = shown(exact, (one) => roundTo(one, 1));
  const isMin = !!stored?.isMin;
  const isMissed = value !== null && goal !== null && (isMin ? value < goal : value > goal);
  return {
    field,
    unit: day.units[field.unit as keyof DayValues['units']] ?? field.unit,
    isSet: !!stored,
    isMin,
    value,
    goal,
    percent: Math.min(100, Math.round(percentOfGoal(value ?? 0, goal))),
    // More steps than the goal are no fault.
    over: kind !== 'wellness' && isMissed,
    asOf: value !== null && date !== day.date ? date : null,
  };
}
