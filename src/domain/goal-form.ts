import { parseDecimal } from './arithmetic';
import { goalValueForDate, gramsToPercent, percentToGrams } from './goals';
import { DAYS_A_WEEK } from './lengths-of-time';
import { Nutrition } from './nutrition';
import type { Goal } from './records';

/** A goal while it is edited. */
export interface GoalForm {
  sharedGoal: boolean;
  isMin: boolean;
  isPercent: boolean;
  autoAdjust: boolean;
  showInDiary: boolean;
  showInStats: boolean;
  value: string;
  /** One value for each weekday. Sunday comes first. */
  days: string[];
}
/** The person's unit of energy, because energy is stored in kcal. Null for all other goals. */
type EnergyUnit = string | null;

export function goalToForm(goal: Goal | undefined, energyUnit: EnergyUnit): GoalForm {
  const text = (value: unknown) => {
    const number = parseDecimal(value);
    if (!Number.isFinite(number)) return '';
    return String(energyUnit ? Nutrition.displayEnergy(number, energyUnit).value : number);
  };
  const sharedGoal = goal?.sharedGoal !== false;
  const days = Array.from({ length: DAYS_A_WEEK }, (_, day) =>
    sharedGoal ? '' : text(goal?.days?.[day]),
  );
  return {
    sharedGoal,
    isMin: !!goal?.isMin,
    isPercent: !!goal?.isPercent,
    autoAdjust: !!goal?.autoAdjust,
    showInDiary: goal?.showInDiary !== false,
    showInStats: goal?.showInStats !== false,
    value: sharedGoal ? text(goalValueForDate(goal)) : days[0]!,
    days,
  };
}

/** Turns a form into a goal. 0 and anything that isn't a number mean that there is no goal. */
export function formToGoal({ value, days, ...switches }: GoalForm, energyUnit: EnergyUnit): Goal {
  const read = (text: string) => {
    const typed = parseDecimal(text) || null;
    return typed && energyUnit === 'kJ' ? Nutrition.kjToKcal(typed) : typed;
  };
  const { sharedGoal, isMin } = switches;
  const values = sharedGoal ? Array<number | null>(DAYS_A_WEEK).fill(read(value)) : days.map(read);
  const most = Math.max(...values.map((one) => one ?? 0));
  const single = sharedGoal ? values[0]! : most || null;
  return { ...switches, days: values, [isMin ? 'min' : 'max']: single };
}

/**
 * Switches between one goal for all days and one for each weekday. As long as these don't differ, they
 * begin with the shared one: a weekday without a goal would take that of another.
 */
export function switchShared(form: GoalForm): GoalForm {
  const differ = new Set(form.days).size > 1;
  const days = differ ? form.days : form.days.map(() => form.value);
  return { ...form, sharedGoal: !form.sharedGoal, days: form.sharedGoal ? days : form.days };
}

/** Converts a goal from percent of the calorie goal to grams, or back. */
export function switchPercent(form: GoalForm, calorieGoal: number, kcalPerGram: number): GoalForm {
  const isPercent = !form.isPercent;
  const convert = isPercent ? gramsToPercent : percentToGrams;
  const converted = (text: string) => String(convert(text, calorieGoal, kcalPerGram) ?? text);
  return { ...form, isPercent, value: converted(form.value), days: form.days.map(converted) };
}
