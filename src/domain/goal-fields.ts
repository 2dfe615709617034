import { roundTo } from './arithmetic';
import { BODY_MEASUREMENTS } from './body-measurements';
import { bodyStatValue } from './body-stats';
import { goalStorageKey, isOverEating, nutrientGoal, percentOfGoal, type DayEnergy } from './goals';
import { NUTRIMENTS } from './nutrients';
import { Nutrition } from './nutrition';
import { readingOf, type Readings } from './readings';
import type { BodyStats, DateKey, Goals, NutritionMap } from './records';
import { STATS_METRICS } from './statistics-metrics';
import type { TextKey } from './text-key';

/** Something for which a person can set a goal. */
export interface GoalField {
  /** The key under which its goal is stored. */
  id: string;
  label: TextKey;
  /** The setting that contains the unit, or the unit itself. */
  unit: string;
  kind: 'body' | 'nutrient' | 'wellness';
  /** The metric of the statistics that shows its trend, if one does. */
  trend?: string;
}

function field(kind: GoalField['kind'], id: string, label: TextKey, unit: string): GoalField {
  const metric = STATS_METRICS.find(
    (one) => one.kind === kind && id === (kind === 'wellness' ? one.reading : one.key),
  );
  return { id, label, unit, kind, trend: metric?.key };
}

/** Names without "%", because the unit is shown beside them. */
const WITHOUT_UNIT: Partial<Record<string, TextKey>> = {
  body_fat: 'wellness_metrics.body_fat_pct',
  body_water: 'wellness_metrics.body_water_pct',
};
const BODY = BODY_MEASUREMENTS.map(({ id, label, unit }) =>
  field('body', id, WITHOUT_UNIT[id] ?? label, unit),
);
/** Energy has one goal, so it appears only once, in the person's unit. */
const nutrients = (energyUnit: string) =>
  NUTRIMENTS.filter(({ category, unit }) => category !== 'energy' || unit === energyUnit).map(
    ({ id, label, unit, category }) =>
      field('nutrient', goalStorageKey(id), label, category === 'energy' ? 'energyUnit' : unit),
  );
const WELLNESS = [
  field('wellness', 'steps', 'goals_page.fields.steps', 'steps'),
  field('wellness', 'active_minutes', 'wellness_metrics.active_minutes', 'min'),
  field('wellness', 'floors', 'wellness_metrics.floors', 'floors'),
  field('wellness', 'calories_out', 'diary.activity.field_kcal', 'energyUnit'),
  field('wellness', 'sleep_duration_min', 'wellness_metrics.sleep_duration_min', 'min'),
  field('wellness', 'sleep_efficiency', 'wellness_metrics.sleep_efficiency', '%'),
  field('wellness', 'hrv_daily_rmssd', 'wellness_metrics.hrv_daily_rmssd', 'ms'),
  field('wellness', 'weight_kg', 'wizard_deep.target_weight', 'kg'),
  field('wellness', 'body_fat_pct', 'goals_page.fields.body_fat_pct', '%'),
  field('wellness', 'muscle_mass_kg', 'goals_page.fields.muscle_mass_kg', 'kg'),
];

/** Returns all fields in the usual order. */
export const goalFields = (energyUnit: string, withWellness: boolean): GoalField[] => [
  ...BODY,
  ...nutrients(energyUnit),
  ...(withWellness ? WELLNESS : []),
];

/** The values of a day that are compared with the goals. */
export interface DayValues {
  date: DateKey;
  /** The nutrition of everything that was eaten. */
  totals: NutritionMap;
  /** This day's measurements, followed by those of earlier days, the newest first. */
  measured: readonly { date: DateKey; body_stats?: BodyStats | null }[];
  readings: Readings;
  /** The parts of the day's calorie goal. */
  energy: DayEnergy;
  /** Whether the calorie goal follows what the person burns, instead of a fixed number. */
  isLearnt: boolean;
  units: { energyUnit: string; weightUnit: string; lengthUnit: string };
}

/** A goal beside the day's value, both in the form in which they are shown. */
export interface GoalRow {
  field: GoalField;
  unit: string;
  /** Whether there is a goal. It may have no value for this day. */
  isSet: boolean;
  isMin: boolean;
  value: number | null;
  goal: number | null;
  /** How much of the goal was reached, as a whole percentage up to 100. */
  percent: number;
  /** Whether the value is above a maximum. */
  over: boolean;
  /** The date of the value if it isn't from this day. */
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
  const goal = shown(isLearnt ? day.energy.base : nutrientGoal(goals, id, day.date, day.energy));
  const [exact, date] = valueOf(field, day);
  // The sum of a day's food has endless decimals, which tell nothing beside a goal of 150 g.
  const isRough = kind === 'nutrient' && (exact ?? 0) >= 10 && Number.isInteger(goal ?? 0);
  const value = shown(exact, (one) => roundTo(one, isRough ? 1 : 3));
  const isMin = !!stored?.isMin;
  const isTooMuch = (eaten: number, allowed: number) =>
    id === 'calories'
      ? isOverEating(exact ?? 0, day.energy.base + day.energy.earned, isMin)
      : !isMin && eaten > allowed;
  return {
    field,
    unit: day.units[field.unit as keyof DayValues['units']] ?? field.unit,
    isSet: !!stored,
    isMin,
    value,
    goal,
    percent: Math.min(100, Math.round(percentOfGoal(value ?? 0, goal))),
    // Passing a wellness goal, such as more steps, needs no warning.
    over: kind !== 'wellness' && value !== null && goal !== null && isTooMuch(value, goal),
    asOf: value !== null && date !== day.date ? date : null,
  };
}
