import { fixedCalorieGoal, KCAL_PER_GRAM, percentToGrams } from './goals';
import type { Goal, Goals } from './records';
import type { Sentence, TextKey } from './text-key';

/** In percent of the energy. */
interface MacroSplit {
  protein: number;
  carbs: number;
  fat: number;
}
interface MacroPreset extends MacroSplit {
  key: string;
  label: TextKey;
}

export const MACRO_PRESETS: readonly MacroPreset[] = [
  { key: 'balanced', label: 'goals_page.macros.balanced', protein: 30, carbs: 40, fat: 30 },
  { key: 'keto', label: 'goals_page.macros.keto', protein: 25, carbs: 5, fat: 70 },
  { key: 'high-protein', label: 'goals_page.macros.high_protein', protein: 40, carbs: 30, fat: 30 },
];

const TOLERANCE = 2;

/**
 * Returns the name of the preset that a split matches, or that of a custom split. Returns null if
 * there are no goals.
 */
export function matchedPreset(split: MacroSplit): TextKey | null {
  const parts = ['protein', 'carbs', 'fat'] as const;
  if (parts.every((part) => !split[part])) return null;
  const preset = MACRO_PRESETS.find((one) =>
    parts.every((part) => Math.abs(one[part] - split[part]) <= TOLERANCE),
  );
  return preset?.label ?? 'goals_page.macros.custom';
}

/** Sets the goals of the three macros from a preset, in grams for the person's fixed calorie goal. */
export function withMacroPreset(goals: Goals, { protein, carbs, fat }: MacroSplit): Goals {
  const calories = fixedCalorieGoal(goals);
  const goalOf = (id: string, percent: number): Goal => {
    const grams = percentToGrams(percent, calories, KCAL_PER_GRAM[id]);
    const { min: _min, ...choices } = goals[id] ?? {};
    return {
      sharedGoal: true,
      isMin: false,
      showInDiary: true,
      showInStats: true,
      ...choices,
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
  text: Sentence;
}

const LEAST = 1200;
const MOST = 5000;

/** Returns what is unusual about a calorie goal, and about the energy of the macro goals beside it. */
export function goalNotes(calorieGoal: number, macroEnergy: number): GoalNote[] {
  const notes: GoalNote[] = [];
  const note = (level: GoalNote['level'], key: TextKey, values: Record<string, number> = {}) => {
    const whole = Object.entries(values).map(([name, kcal]) => [name, Math.round(kcal)]);
    notes.push({ level, text: { key, values: Object.fromEntries(whole) } });
  };
  if (calorieGoal && calorieGoal < LEAST)
    note('warn', 'goals_page.notes.too_low', { goal: calorieGoal, least: LEAST });
  else if (calorieGoal > MOST) note('warn', 'goals_page.notes.too_high', { goal: calorieGoal });
  if (!(macroEnergy > 0)) note('info', 'goals_page.notes.no_macros');
  else if (calorieGoal > 0 && Math.abs(macroEnergy - calorieGoal) > calorieGoal * 0.05)
    note('info', 'goals_page.notes.sum_differs', { sum: macroEnergy, goal: calorieGoal });
  return notes;
}
