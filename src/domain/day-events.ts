import type { DayEnergy } from './goals';
import { Nutrition } from './nutrition';
import { eatenAndDrunk, reachedGoals, type ReachedGoal } from './reached-goals';
import type { BodyStats, DateKey, DiaryDay, DiaryItem, Goals } from './records';
import type { TextKey } from './text-key';
import { waterTotal } from './water';

/** The events that other programs can be told about, with the name of each in the settings. */
export const DAY_EVENTS = {
  'meal.logged': 'settings_webhooks.events.meal_logged',
  'water.logged': 'settings_webhooks.events.water_logged',
  'body_stat.logged': 'settings_webhooks.events.body_stat_logged',
  'goal.reached': 'settings_webhooks.events.goal_reached',
} as const satisfies Record<string, TextKey>;
export type DayEventType = keyof typeof DAY_EVENTS;

interface EatenItem {
  uuid: string;
  name: string;
  brand: string | null;
  /** For the whole amount that was eaten. */
  nutrition: Record<string, number>;
}
/** The details of each event. All of them also contain the date. */
interface Details {
  'meal.logged': { meal: number; meal_name: string; items: EatenItem[] };
  'water.logged': { amount_ml: number; total_ml: number };
  'body_stat.logged': { body_stats: BodyStats };
  'goal.reached': ReachedGoal;
}
export type DayEvent = {
  [Type in DayEventType]: { type: Type; data: { date: DateKey } & Details[Type] };
}[DayEventType];

type Day = Pick<DiaryDay, 'items' | 'water' | 'body_stats'>;
interface Person {
  mealNames: readonly string[];
  goals: Goals;
  /** The day's calorie goal. */
  energy: DayEnergy;
}

const added = <Entry extends { uuid: string }>(before: Entry[], after: Entry[]): Entry[] => {
  const known = new Set(before.map(({ uuid }) => uuid));
  return after.filter(({ uuid }) => !known.has(uuid));
};

const eaten = (item: DiaryItem): EatenItem => ({
  uuid: item.uuid,
  name: item.name,
  brand: item.brand ?? null,
  nutrition: Nutrition.calculate(item),
});

function mealsLogged(items: DiaryItem[], mealNames: readonly string[]) {
  const meals = [...new Set(items.map(({ meal }) => Number(meal ?? 0)))];
  return meals.map((meal) => ({
    meal,
    meal_name: mealNames[meal] ?? '',
    items: items.filter((item) => Number(item.meal ?? 0) === meal).map(eaten),
  }));
}

const isUnit = (key: string) => key.endsWith('_unit');

/** Returns the measurements with a new value, and the units. */
function statsLogged(before: BodyStats, after: BodyStats): BodyStats | null {
  const filled = Object.entries(after).filter(([, value]) => value !== null && value !== '');
  const logged = filled.filter(([key, value]) => !isUnit(key) && value !== before[key]);
  const units = filled.filter(([key]) => isUnit(key));
  return logged.length ? Object.fromEntries([...logged, ...units]) : null;
}

/**
 * Returns the events between two versions of a day. The same version twice causes none, because a
 * day may be sent again if no answer came.
 */
export function dayEvents(
  date: DateKey,
  before: Day,
  after: Day,
  { mealNames, goals, energy }: Person,
): DayEvent[] {
  const events: DayEvent[] = mealsLogged(added(before.items, after.items), mealNames).map(
    (meal) => ({ type: 'meal.logged', data: { date, ...meal } }),
  );
  const amount_ml = waterTotal(added(before.water, after.water));
  if (amount_ml > 0) {
    const total_ml = waterTotal(after.water);
    events.push({ type: 'water.logged', data: { date, amount_ml, total_ml } });
  }
  const body_stats = statsLogged(before.body_stats, after.body_stats);
  if (body_stats) events.push({ type: 'body_stat.logged', data: { date, body_stats } });

  const reached = (day: Day) => reachedGoals(goals, eatenAndDrunk(day), date, energy);
  const earlier = new Set(reached(before).map(({ metric }) => metric));
  for (const goal of reached(after))
    if (!earlier.has(goal.metric)) events.push({ type: 'goal.reached', data: { date, ...goal } });
  return events;
}
