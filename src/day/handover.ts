import { get, writable } from 'svelte/store';
import type { DateKey, FoodDraft, MealDraft } from '@/domain/records';

/**
 * Objects that one screen passes to the next, because an address can't contain them. They are lost
 * with a reload.
 */
export interface EditorHandover {
  /** The food that the food editor opens with. */
  foodPrefill: FoodDraft | null;
  /** The list to which the food editor saves. */
  foodStore: 'foodList' | 'meals' | 'recipes';
  /** The meal in the diary to which a new food is added, and the entry that it replaces. */
  foodDiaryCtx: { date: DateKey | null; meal: number; replaces?: string } | null;
  /**
   * How many steps lead back from the food editor to the screen that opened it. Each food that was
   * looked at adds one.
   */
  foodSteps: number;
  /** The meal or recipe that the meal editor opens with. */
  mealPrefill: MealDraft | null;
  mealIsRecipe: boolean;
  /** The meal to which the foods screen has just logged something. */
  lastMealAdded: number | null;
  /** The date of that entry, or null for the date in the diary. */
  lastDateAdded: DateKey | null;
  /** How far the diary was scrolled. */
  diaryScrollY: number | null;
}

const empty: EditorHandover = {
  foodPrefill: null,
  foodStore: 'foodList',
  foodDiaryCtx: null,
  foodSteps: 1,
  mealPrefill: null,
  mealIsRecipe: false,
  lastMealAdded: null,
  lastDateAdded: null,
  diaryScrollY: null,
};

export const editorState = writable(empty);

export const passToNextScreen = (prepared: Partial<EditorHandover>) =>
  editorState.update((state) => ({ ...state, ...prepared }));

/** Returns what was passed on, and clears it. */
export function takeFromLastScreen<Key extends keyof EditorHandover>(
  key: Key,
): EditorHandover[Key] {
  const prepared = get(editorState)[key];
  passToNextScreen({ [key]: empty[key] });
  return prepared;
}

const forget = (...keys: (keyof EditorHandover)[]) => keys.forEach(takeFromLastScreen);
export const clearFoodEditorState = () =>
  forget('foodPrefill', 'foodStore', 'foodDiaryCtx', 'foodSteps');
export const clearMealEditorState = () => forget('mealPrefill', 'mealIsRecipe');
export const resetHandover = () => editorState.set(empty);
