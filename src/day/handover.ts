import { get, writable } from 'svelte/store';
import type { DateKey, FoodDraft, MealDraft } from '@/domain/records';

/** What one screen prepares for the next: addresses carry no objects. Gone after a reload. */
export interface EditorHandover {
  /** The food that the food editor opens with. */
  foodPrefill: FoodDraft | null;
  /** The list of the catalogue that it works for. */
  foodStore: 'foodList' | 'meals' | 'recipes';
  /** The meal of the diary that a new food is for, and the entry whose place it takes. */
  foodDiaryCtx: { date: DateKey | null; meal: number; replaces?: string } | null;
  /** From the food editor back to the screen that opened it: one more for each food seen on the way. */
  foodSteps: number;
  /** The meal or recipe that the meal editor opens with. */
  mealPrefill: MealDraft | null;
  mealIsRecipe: boolean;
  /** The slot into which the foods screen has just logged something. */
  lastMealAdded: number | null;
  /** The day that it went to; null: the one that the diary shows. */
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

export const handOver = (prepared: Partial<EditorHandover>) =>
  editorState.update((state) => ({ ...state, ...prepared }));

/** Takes what was prepared, and leaves nothing of it for the next time. */
export function pickUp<Key extends keyof EditorHandover>(key: Key): EditorHandover[Key] {
  const prepared = get(editorState)[key];
  handOver({ [key]: empty[key] });
  return prepared;
}

const forget = (...keys: (keyof EditorHandover)[]) => keys.forEach(pickUp);
export const clearFoodEditorState = () =>
  forget('foodPrefill', 'foodStore', 'foodDiaryCtx', 'foodSteps');
export const clearMealEditorState = () => forget('mealPrefill', 'mealIsRecipe');
export const resetHandover = () => editorState.set(empty);
