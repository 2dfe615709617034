import { takeFromLastScreen } from '@/day';
import type { MealDraft } from '@/domain/records';
import { newUuid } from '@/platform/random';
import { takeOpening, type Opening } from '../frame/opening';

/** What the meal editor was opened for. */
export interface MealOpening extends Opening<MealDraft> {
  /** Whether a new record becomes a recipe. An existing one contains this itself. */
  isRecipe: boolean;
  /** Sent with every try to create the meal, so that a server creates it only once. */
  key: string;
  /** Whether an earlier try was sent. It may have arrived. */
  isSent: boolean;
}

export const takeMeal = (id?: string): MealOpening =>
  takeOpening(id, {
    record: takeFromLastScreen('mealPrefill'),
    isRecipe: takeFromLastScreen('mealIsRecipe'),
    key: newUuid(),
    isSent: false,
  });
