import { type DayReadings, knownValues } from './figures';

const MANY_STEPS = 10_000;

const sum = (values: readonly number[]) =>
  Math.round(values.reduce((total, value) => total + value, 0));

/** Adds up the values of some days. Returns null if neither steps nor active minutes are known. */
export function activityOfWeek(days: readonly DayReadings[]) {
  const steps = days.flatMap((day) => day.steps ?? []);
  const minutes = days.flatMap((day) => day.active_minutes ?? []);
  if (!steps.length && !minutes.length) return null;
  const total = sum(steps);
  return {
    steps: total,
    average: steps.length ? Math.round(total / steps.length) : 0,
    bigDays: steps.filter((one) => one >= MANY_STEPS).length,
    activeMin: sum(minutes),
    /** In kcal. */
    burned: sum(knownValues(days, 'calories_out')),
  };
}
