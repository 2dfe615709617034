import { fixedCalorieGoal, KCAL_PER_GRAM, migrateKilojouleGoal, resolveGoalGrams } from './goals';
import type { Goals, GoalTemplate } from './records';

/** How many goals have a value, that for water among them. */
export const countSetGoals = (goals: Goals, waterGoalMl: number | null | undefined): number =>
  Object.values(goals).filter(({ min, max }) => min != null || max != null).length +
  (waterGoalMl && waterGoalMl > 0 ? 1 : 0);

export const templateCount = ({ goals, waterGoalMl, goalCount }: GoalTemplate) =>
  goalCount || countSetGoals(goals, waterGoalMl);

/** The goals of today under a name, to come back to. */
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
 * The figures by which people recognise a template: its energy in kcal and its macros in grams, where it
 * has them.
 */
export function templateFigures(template: GoalTemplate): { id: string; value: number }[] {
  const goals = migrateKilojouleGoal(template.goals);
  const calories = fixedCalorieGoal(goals);
  return ['calories', 'proteins', 'carbohydrates', 'fat'].flatMap((id) => {
    const value = resolveGoalGrams(goals[id], calories, KCAL_PER_GRAM[id]);
    return value ? [{ id, value }] : [];
  });
}
