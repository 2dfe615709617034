/*
 * Turns a logged day, an activity or a saved meal into plain objects for a model. The day and the
 * meal share the same helpers: one describes the amount of an item, another adds up its nutrition.
 * Sections without content are mostly left out, while failed activities are reported as an error,
 * so that the model can tell "none" from "unknown".
 */
import { portionOf } from '../amount';
import { bodyStatValue, LENGTH_MEASUREMENTS } from '../body-stats';
import { Nutrition, type Nourishing } from '../nutrition';
import type { ActivityEntry, BodyStats, DiaryDay, FoodDraft, Meal } from '../records';
import { waterTotal } from '../water';

export interface ReportUnits {
  weightUnit: string;
  lengthUnit: string;
}

/**
 * Places count from 0 but are shown from 1, so place 5 without a name is "Meal 6".
 */
export const mealName = (names: readonly string[], place: number) =>
  names[place] ?? `Meal ${place + 1}`;

/**
 * Returns an object to spread, which adds no key if the note is missing or blank.
 */
const ownWords = ({ notes }: { notes?: string | null }) =>
  notes?.trim() ? { notes: notes.trim() } : {};

/**
 * A portion of 0 or a missing one is passed on as it is, without asking portionOf.
 */
const amount = ({ name, brand, ...item }: Omit<FoodDraft, 'nutrition'> & { quantity?: unknown }) => ({
  name, portion: item.portion && portionOf(item), unit: item.unit, quantity: item.quantity,
  ...(brand && { brand }),
  ...ownWords(item),
}); // prettier-ignore

/** Adds up whole kcal and grams. */
function totalsOf(items: readonly Nourishing[]) {
  const sums = Nutrition.sum(items.map(Nutrition.calculate));
  // Rounds after adding up. Two items of 0.4 kcal are 0 each in the report but 1 in the total.
  const whole = (nutrient: string) => Math.round(sums[nutrient] ?? 0);
  return {
    calories: whole('calories'),
    protein: whole('proteins'),
    carbs: whole('carbohydrates'),
    fat: whole('fat'),
  };
}

/**
 * A unit is named only if there is a value that it belongs to.
 */
function bodyReport(stats: BodyStats, { weightUnit, lengthUnit }: ReportUnits) {
  const value = (key: string) => bodyStatValue(stats, key, weightUnit, lengthUnit);
  // Takes report names with the keys of the stats, and drops those for which there is no value.
  const measured = (names: Record<string, string>) =>
    Object.entries(names).flatMap(([name, key]) =>
      value(key) === null ? [] : [[name, value(key)]],
    );
  const weight = measured({ weight: 'weight' });
  const lengths = measured(Object.fromEntries(LENGTH_MEASUREMENTS.map((key) => [key, key])));
  return Object.fromEntries([
    ...weight,
    ...(weight.length ? [['weight_unit', weightUnit]] : []),
    ...measured({ body_fat_pct: 'body_fat', body_water_pct: 'body_water' }),
    ...lengths,
    ...(lengths.length ? [['length_unit', lengthUnit]] : []),
  ]);
}

/** `activities` is null if they could not be read. */
export function reportDay(
  day: DiaryDay,
  activities: readonly ActivityEntry[] | null,
  names: readonly string[],
  units: ReportUnits,
) {
  const meals: Record<string, object[]> = {};
  for (const item of day.items) {
    const { calories } = totalsOf([item]);
    // An item without a meal goes to the first one. Places that share a name share one list.
    const name = mealName(names, Number(item.meal ?? 0));
    (meals[name] ??= []).push({ ...amount(item as FoodDraft), calories });
  }
  return {
    date: day.date,
    meals,
    totals: day.items.length ? totalsOf(day.items) : null,
    body_stats: bodyReport(day.body_stats, units),
    water_ml: waterTotal(day.water),
    ...(day.notes?.trim() && { day_notes: day.notes.trim() }),
    ...(activities?.length && { activities: activities.map(reportActivity) }),
    ...(!activities && { activities: { error: 'Could not load activities' } }),
  };
}

export const reportActivity = (entry: ActivityEntry) => ({
  name: entry.name,
  kcal: entry.kcal,
  duration_min: entry.duration_min,
  distance: entry.distance,
  source: entry.source,
});

/** Describes a saved meal. The figures for a recipe are those of the whole recipe. */
export function reportMeal(meal: Meal, kind: 'meal' | 'recipe') {
  const { calories, protein, carbs, fat } = totalsOf(meal.items);
  return {
    id: meal.id,
    name: meal.name,
    kind,
    item_count: meal.items.length,
    calories,
    protein_g: protein,
    carbs_g: carbs,
    fat_g: fat,
    items: meal.items.map(amount),
    ...ownWords(meal),
  };
}
