/*
 * Finds out which goals a day has reached and words the messages about them. Callers collect the
 * day's values by metric and may add a water goal; reachedGoals then compares both by the same
 * metric names, and each result can be passed on to a message function. Nothing is remembered here
 * about goals that were reported earlier.
 */
import { goalValueForDate, nutrientGoal, type DayEnergy } from './goals';
import { Nutrition } from './nutrition';
import type { DateKey, DiaryDay, Goals } from './records';
import type { Say, TextKey } from './text-key';
import { waterTotal } from './water';

/**
 * The names and units for messages, by metric. A metric that isn't listed still gets a message,
 * with its raw name and no unit.
 */
const LABELS: Record<string, [label: TextKey, unit: string]> = {
  calories: ['celebrations.reached.calories', 'kcal'],
  proteins: ['diary_deep.protein', 'g'],
  carbohydrates: ['diary_deep.carbs', 'g'],
  fat: ['diary_deep.fat', 'g'],
  fiber: ['nutrients.fiber', 'g'],
  sodium: ['nutrients.sodium', 'mg'],
  sugars: ['celebrations.reached.sugar', 'g'],
  'saturated-fat': ['nutrients.saturated_fat', 'g'],
  cholesterol: ['nutrients.cholesterol', 'mg'],
  potassium: ['nutrients.potassium', 'mg'],
  calcium: ['nutrients.calcium', 'mg'],
  iron: ['nutrients.iron', 'mg'],
  'vitamin-c': ['nutrients.vitamin_c', 'mg'],
  'vitamin-a': ['nutrients.vitamin_a', 'mcg'],
  'vitamin-d': ['nutrients.vitamin_d', 'mcg'],
  water_ml: ['diary_deep.water', 'ml'],
  sleep_duration_min: ['wellness_deep.sleep', 'min'],
  steps: ['wellness_deep.steps', 'steps'],
  active_minutes: ['wellness_metrics.active_minutes', 'min'],
  distance_km: ['wellness_deep.distance', 'km'],
  calories_out: ['diary.activity.field_kcal', 'kcal'],
};

export interface ReachedGoal {
  metric: string;
  value: number;
  target: number;
}

/** Returns the values of a day that are compared with goals. */
export const eatenAndDrunk = ({ items, water }: Pick<DiaryDay, 'items' | 'water'>) => ({
  ...(Nutrition.sum(items.map(Nutrition.calculate)) as Record<string, number>),
  water_ml: waterTotal(water),
});

/** Adds the water goal, if the person has set one. */
export const withWaterGoal = (goals: Goals, waterGoalMl: unknown): Goals => {
  // Missing, unreadable, zero or negative settings all fail the comparison below, so the goals
  // stay as they were.
  const min = Number(waterGoalMl);
  return min > 0 ? { ...goals, water_ml: { min } } : goals;
};

/** Returns the goals of a date that the values have reached. */
export function reachedGoals(
  goals: Goals,
  values: Record<string, number | null | undefined>,
  date: DateKey,
  energy: DayEnergy,
): ReachedGoal[] {
  // For calories the stored goal only decides whether the date has one. The target itself is the
  // day's base plus what was earned: 2000 and 300 make 2300.
  const targetOf = (metric: string) =>
    metric === 'calories'
      ? goalValueForDate(goals.calories, date) && energy.base + energy.earned
      : nutrientGoal(goals, metric, date, energy);
  return Object.keys(goals).flatMap((metric) => {
    const value = values[metric];
    const target = targetOf(metric);
    // A value of 0 is compared like any other, but a target of 0 or none is never reached.
    return value != null && target && value >= target ? { metric, value, target } : [];
  });
}

type Reached = Pick<ReachedGoal, 'value' | 'target'>;
/**
 * Rounding happens only for the text, after the comparison: 1999.6 doesn't reach 2000, although
 * both would be written alike.
 */
const written = ({ value, target }: Reached) => ({
  value: Math.round(value),
  target: Math.round(target),
});

/** Makes the message for a reached goal. `nameOf` returns a unit's name in the person's language. */
export function goalMessage(reached: ReachedGoal, say: Say, nameOf: (unit: string) => string) {
  const [label, unit] = LABELS[reached.metric] ?? [];
  const goal = label ? say(label) : reached.metric;
  return say('celebrations.reached.any', {
    goal,
    unit: unit ? nameOf(unit) : '',
    ...written(reached),
  });
}
export const calorieMessage = (reached: ReachedGoal, say: Say) =>
  say('celebrations.reached.calorie_target', written(reached));
