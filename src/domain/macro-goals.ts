import { fixedCalorieGoal, KCAL_PER_GRAM, percentToGrams } from './goals';
import type { Goal, Goals } from './records';

/** Percent of the energy. */
interface MacroSplit {
  protein: number;
  carbs: number;
  fat: number;
}
interface MacroPreset extends MacroSplit {
  key: string;
  label: string;
}

export const MACRO_PRESETS: readonly MacroPreset[] = [
  { key: 'balanced', label: 'Balanced', protein: 30, carbs: 40, fat: 30 },
  { key: 'keto', label: 'Keto', protein: 25, carbs: 5, fat: 70 },
  { key: 'high-protein', label: 'High-Protein', protein: 40, carbs: 30, fat: 30 },
];

const TOLERANCE = 2;

/** The name of the preset that a split comes from, more or less; null without any goals. */
export function matchedPreset(split: MacroSplit): string | null {
  const parts = ['protein', 'carbs', 'fat'] as const;
  if (parts.every((part) => !split[part])) return null;
  const preset = MACRO_PRESETS.find((one) =>
    parts.every((part) => Math.abs(one[part] - split[part]) <= TOLERANCE),
  );
  return preset?.label ?? 'Custom';
}

/** The goals with the three macros as a preset has them, in grams of the energy that the person has set. */
export function withMacroPreset(goals: Goals, { protein, carbs, fat }: MacroSplit): Goals {
  const calories = fixedCalorieGoal(goals);
  const goalOf = (id: string, percent: number): Goal => {
    const grams = percentToGrams(percent, calories, KCAL_PER_GRAM[id]);
    const { min: _min, ...kept } = goals[id] ?? {};
    return {
      ...{ sharedGoal: true, isMin: false, showInDiary: true, showInStats: true },
      ...kept,
      isPercent: false,
      max: grams,
      days: Array(7).fill(grams),
    };
  };
  return {
    ...goals,
    proteins: goalOf('proteins', protein),
    carbohydrates: goalOf('carbohydrates', carbs),
    fat: goalOf('fat', fat),
  };
}

export interface GoalNote {
  level: 'warn' | 'info';
  text: string;
}

const LEAST = 1200;
const MOST = 5000;
const kcal = (value: number) => `${Math.round(value).toLocaleString('en')} kcal`;

/** What is odd about a day's calorie goal, and about the energy of the macro goals beside it. */
export function goalNotes(calorieGoal: number, macroEnergy: number): GoalNote[] {
  const notes: GoalNote[] = [];
  const extreme = `Extreme calorie target (${kcal(calorieGoal)}).`;
  if (calorieGoal && calorieGoal < LEAST)
    notes.push({ level: 'warn', text: `${extreme} Most guidelines suggest 1,200 kcal minimum.` });
  else if (calorieGoal > MOST)
    notes.push({ level: 'warn', text: `${extreme} Double-check this is intentional.` });
  if (!(macroEnergy > 0))
    notes.push({
      level: 'info',
      text: 'Set protein / carbs / fat goals to see the macro breakdown.',
    });
  else if (calorieGoal > 0 && Math.abs(macroEnergy - calorieGoal) > calorieGoal * 0.05)
    notes.push({
      level: 'info',
      text: `Macros sum to ${kcal(macroEnergy)}, calorie goal is ${kcal(calorieGoal)}.`,
    });
  return notes;
}
