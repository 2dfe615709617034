import { activitySum } from '@/domain/activity-sum';
import { adaptiveTdee } from '@/domain/adaptive-tdee';
import { addDays } from '@/domain/dates';
import { effectiveCalorieGoal, fixedCalorieGoal, type DayEnergy } from '@/domain/goals';
import type { ActivityPolicy, DateKey, Goals } from '@/domain/records';
import type { Context } from './context';
import { today } from './person-day';

/** Returns the energy that a day's exercise used, from the person's entries and their watch. */
export function activityOn(
  { records, wellness }: Context,
  owner: number,
  day: DateKey,
  policy: ActivityPolicy = 'wearable_wins',
) {
  const manual = records.activity
    .list(owner, '$.date = ?', day)
    .reduce((total, { kcal }) => total + Number(kcal), 0);
  const wearable = wellness
    .between(owner, day, day)
    .filter(({ metric_type }) => metric_type === 'active_calories')
    .map(({ value }) => value ?? 0);
  return activitySum(manual, Math.max(0, ...wearable), policy);
}

/**
 * Returns all the energy that somebody's body used on the day before, as a watch has measured it.
 */
export function burnedBefore({ wellness }: Context, owner: number, day: DateKey) {
  const date = addDays(day, -1);
  const burned = wellness
    .between(owner, date, date)
    .filter(({ metric_type }) => metric_type === 'calories_out');
  const reading = ['garmin', 'health_connect', 'fitbit']
    .map((name) => burned.find(({ source }) => source === name))
    .find(Boolean);
  const { value = null, source = null } = reading ?? {};
  return { calories_out: value, source, date };
}

/** Estimates from the diary and the weight how much energy a person uses a day. */
export function expenditureOf(context: Context, owner: number, date = today(context, owner)) {
  const recent = context.days.list(owner, addDays(date, -40));
  return adaptiveTdee(recent, context.wellness.of(owner, 'weight_kg'), date, new Date());
}

/** Returns how much energy somebody may eat on a day, as their diary shows it. */
export function dayEnergyOf(
  context: Context,
  owner: number,
  day: DateKey,
  chosen: Record<string, unknown> = context.settings.all(owner),
): DayEnergy {
  const followed = {
    dynamic: () => burnedBefore(context, owner, day).calories_out,
    adaptive: () => expenditureOf(context, owner).tdee,
  }[String(chosen.calorieGoalMode)];
  const fixed = fixedCalorieGoal((chosen.goals ?? {}) as Goals, day);
  const factor = Number(chosen.calorieGoalFactor ?? 1);
  const earnsBack = chosen.diaryShowActivity && chosen.calorieAdjustFromActivity;
  const policy = chosen.manualActivityPolicy as ActivityPolicy | undefined;
  const earned = earnsBack ? activityOn(context, owner, day, policy).effective : 0;
  const expenditure = followed?.() ?? null;
  return {
    base: effectiveCalorieGoal(fixed, expenditure, factor),
    earned,
    isMeasured: !!expenditure && chosen.calorieGoalMode === 'dynamic',
  };
}
