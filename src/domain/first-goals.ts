import { ageOn } from './dates';
import { Nutrition } from './nutrition';
import type { DateKey, Goal } from './records';

/** What a new user has told about themselves. Values that are missing or impossible are null. */
export interface NewUser {
  gender: string;
  birthDate: DateKey;
  heightCm: number | null;
  weightKg: number | null;
  targetKg: number | null;
  activity: string;
}

export interface FirstGoals {
  /** The energy that their body uses in a day, in kcal. */
  expenditure: number;
  /** Which part of that energy they should eat, in percent. */
  share: 80 | 100 | 120;
  /** In kcal. */
  energy: number;
  waterMl: number | null;
}

const YOUNGEST = 15;

/** The range in which the formulas work. Anybody beyond it has mistyped, or meant another unit. */
export const LIMITS = {
  heightCm: { least: 50, most: 275 },
  weightKg: { least: 20, most: 650 },
  age: { least: 0, most: 120 },
};
export const isWithin = (value: number | null, { least, most }: { least: number; most: number }) =>
  value !== null && value >= least && value <= most;

/** A target weight within one percent of the current weight means that the person wants to keep it. */
function shareFor(weight: number | null, target: number | null): FirstGoals['share'] {
  if (weight === null || target === null) return 100;
  if (target < weight * 0.99) return 80;
  return target > weight * 1.01 ? 120 : 100;
}

const ML_PER_KG = 35;
/** In ml, added for people who move more. */
const WATER_FOR: Record<string, number> = {
  light: 350,
  moderate: 500,
  active: 700,
  very_active: 1000,
};
const waterFor = (weight: number, activity: string) =>
  Math.round((weight * ML_PER_KG + (WATER_FOR[activity] ?? 0)) / 50) * 50;

/** Computes the first goals for a person with common formulas. */
export function firstGoals(person: NewUser, today: DateKey): FirstGoals {
  const { gender, birthDate, heightCm, weightKg, targetKg, activity } = person;
  const age = ageOn(today, birthDate);
  const expenditure = Nutrition.calculateTDEE({
    gender,
    age: age === null ? null : Math.max(YOUNGEST, age),
    height_cm: heightCm,
    weight_kg: weightKg,
    activity,
  });
  const share = shareFor(weightKg, targetKg);
  return {
    expenditure,
    share,
    energy: Math.round((expenditure * share) / 100),
    waterMl: weightKg === null ? null : waterFor(weightKg, activity),
  };
}

/** Makes a calorie goal that is the same on every day of the week. */
export const dailyCalories = (kcal: number): Goal => ({
  max: kcal,
  sharedGoal: true,
  isMin: false,
  showInDiary: true,
  showInStats: true,
  days: Array<number>(7).fill(kcal),
});

/** Converts feet and inches to whole centimetres. */
export const feetToCm = (feet: number, inches: number) => Math.round(feet * 30.48 + inches * 2.54);

/** Returns the usual unit of energy in the country of a browser's language. */
export const energyUnitOf = (language: string) =>
  /^en-(au|nz)(-|$)/i.test(language) ? 'kJ' : 'kcal';
