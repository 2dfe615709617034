import { goalValueForDate, nutrientGoal } from './goals';
import { Nutrition } from './nutrition';
import type { DateKey, DiaryDay, Goals } from './records';
import { waterTotal } from './water';

const LABELS: Record<string, [label: string, unit: string]> = {
  calories: ['Calorie', 'kcal'],
  proteins: ['Protein', 'g'],
  carbohydrates: ['Carbs', 'g'],
  fat: ['Fat', 'g'],
  fiber: ['Fiber', 'g'],
  sodium: ['Sodium', 'mg'],
  sugars: ['Sugar', 'g'],
  'saturated-fat': ['Saturated Fat', 'g'],
  cholesterol: ['Cholesterol', 'mg'],
  potassium: ['Potassium', 'mg'],
  calcium: ['Calcium', 'mg'],
  iron: ['Iron', 'mg'],
  'vitamin-c': ['Vitamin C', 'mg'],
  'vitamin-a': ['Vitamin A', 'mcg'],
  'vitamin-d': ['Vitamin D', 'mcg'],
  water_ml: ['Water', 'ml'],
  sleep_duration_min: ['Sleep', 'min'],
  steps: ['Steps', 'steps'],
  active_minutes: ['Active Minutes', 'min'],
  distance_km: ['Distance', 'km'],
  calories_out: ['Calories Burned', 'kcal'],
};

export interface ReachedGoal {
  metric: string;
  value: number;
  target: number;
}

/** What the goals of a day are held against. */
export const eatenAndDrunk = ({ items, water }: Pick<DiaryDay, 'items' | 'water'>) => ({
  ...(Nutrition.sum(items.map(Nutrition.calculate)) as Record<string, number>),
  water_ml: waterTotal(water),
});

/** A water goal that nobody ever set is none. */
export const withWaterGoal = (goals: Goals, waterGoalMl: unknown): Goals => {
  const min = Number(waterGoalMl);
  return min > 0 ? { ...goals, water_ml: { min } } : goals;
};

/** Which goals of a date the values have come to, a percentage turned into grams of that day's energy. */
export function reachedGoals(
  goals: Goals,
  values: Record<string, number | null | undefined>,
  date: DateKey,
  calorieGoal: number,
): ReachedGoal[] {
  const targetOf = (metric: string) =>
    metric === 'calories'
      ? goalValueForDate(goals.calories, date) && calorieGoal
      : nutrientGoal(goals, metric, date, calorieGoal);
  return Object.keys(goals).flatMap((metric) => {
    const value = values[metric];
    const target = targetOf(metric);
    return value != null && target && value >= target ? { metric, value, target } : [];
  });
}

const whole = (value: number) => Math.round(value).toLocaleString();

export function goalMessage({ metric, value, target }: ReachedGoal): string {
  const [label, unit] = LABELS[metric] ?? [metric, ''];
  return `You hit your ${label} goal: ${whole(value)} ${unit} (target: ${whole(target)})`;
}
export const stepsMessage = (steps: number, goal: number) =>
  steps >= goal
    ? `You've walked ${steps.toLocaleString()} steps — goal was ${goal.toLocaleString()}!`
    : `You're at ${steps.toLocaleString()} steps — ${(goal - steps).toLocaleString()} to go!`;
export const calorieMessage = ({ value, target }: ReachedGoal) =>
  `You've hit ${whole(value)} kcal — your daily target is ${whole(target)} kcal`;
