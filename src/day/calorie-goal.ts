import { settings } from '@/app/settings';
import { ZvApi } from '@/data/api';
import { effectiveCalorieGoal, fixedCalorieGoal } from '@/domain/goals';
import type { DateKey } from '@/domain/records';
import { loadExpenditure } from './expenditure';

export interface CalorieGoal {
  /** What the person set, or what their expenditure makes of it. */
  base: number;
  /** Exercise that may be eaten on top. */
  earned: number;
}

/**
 * The calorie goal of any date, as the diary shows it on that date. `followed` is the expenditure that the
 * goal follows, if the caller knows it already.
 */
export async function calorieGoalOf(
  date: DateKey,
  followed = loadExpenditure(settings.calorieGoalMode.get(), date),
): Promise<CalorieGoal> {
  const { goals, calorieGoalFactor } = settings;
  const { diaryShowActivity, calorieAdjustFromActivity, manualActivityPolicy } = settings;
  const earnsBack = diaryShowActivity.get() && calorieAdjustFromActivity.get();
  const [expenditure, earned] = await Promise.all([
    followed,
    earnsBack
      ? ZvApi.getActivitySum(date, manualActivityPolicy.get()).then(
          ({ effective }) => Math.max(0, effective),
          () => 0,
        )
      : 0,
  ]);
  const fixed = fixedCalorieGoal(goals.get(), date);
  return { base: effectiveCalorieGoal(fixed, expenditure, calorieGoalFactor.get()), earned };
}
