import { settings } from '@/app/settings';
import { ZvApi } from '@/data/api';
import { effectiveCalorieGoal, fixedCalorieGoal, type DayEnergy } from '@/domain/goals';
import type { DateKey } from '@/domain/records';
import { loadExpenditure } from './expenditure';

/** Returns how many kcal of a date's exercise may be eaten on top of its goal. */
export async function energyEarnedOn(date: DateKey): Promise<number> {
  const { diaryShowActivity, calorieAdjustFromActivity, manualActivityPolicy } = settings;
  if (!diaryShowActivity.get() || !calorieAdjustFromActivity.get()) return 0;
  try {
    const { effective } = await ZvApi.getActivitySum(date, manualActivityPolicy.get());
    return Math.max(0, effective);
  } catch {
    return 0;
  }
}

/**
 * Returns the calorie goal of any date, as the diary shows it on that date. `followed` is the
 * expenditure that the goal is based on, if the caller knows it already.
 */
export async function calorieGoalOf(
  date: DateKey,
  followed = loadExpenditure(settings.calorieGoalMode.get(), date),
): Promise<DayEnergy> {
  const { goals, calorieGoalFactor, calorieGoalMode } = settings;
  const [expenditure, earned] = await Promise.all([followed, energyEarnedOn(date)]);
  const fixed = fixedCalorieGoal(goals.get(), date);
  return {
    base: effectiveCalorieGoal(fixed, expenditure, calorieGoalFactor.get()),
    earned,
    isMeasured: !!expenditure && calorieGoalMode.get() === 'dynamic',
  };
}
