import { fixedCalorieGoal, KCAL_PER_GRAM, migrateKilojouleGoal, resolveGoalGrams } from './goals';
import type { Goals, GoalTemplate } from './records';

/** Counts the goals that have a value, including the water goal. */
export const countSetGoals = (goals: Goals, waterGoalMl: number | null | undefined): number =>
  Object.values(goals).filter(({ min, max }) => min != null || max != null).length +
  (waterGoalMl && waterGoalMl > 0 ? 1 : 0);

export const templateCount = ({ goals, waterGoalMl, goalCount }: GoalTemplate) =>
  goalCount || countSetGoals(goals, waterGoalMl);

/** Saves today's goals under a name. */
export const makeTemplate = (
  name: string,
  goals: Goals,
  waterGoalMl: number,
  at: Date,
): GoalTemplate => ({
  id: at.getTime(),
  name: name.trim(),
  createdAt: at.toISOString(),
  goals: { ...goals },
  waterGoalMl,
  goalCount: countSetGoals(goals, waterGoalMl),
});

/**
 * Returns the numbers by which people recognise a template: its energy in kcal and its macros in
 * grams.
 */
export function templateFigures(template: GoalTemplate): { id: string; value: number }[] {
  const goals = migrateKilojouleGoal(template.goals);
  const calories = fixedCalorieGoal(goals);
  return ['calories', 'proteins', 'carbohydrates', 'fat'].flatMap((id) => {
    const value = resolveGoalGrams(goals[id], calories, KCAL_PER_GRAM[id]);
    return value ? [{ id, value }] : [];
  });
}
