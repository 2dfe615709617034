import { pickUp } from '@/day';
import type { MealDraft } from '@/domain/records';
import { newUuid } from '@/platform/random';
import { takeOpening, type Opening } from '../frame/opening';

/** What the meal editor was opened for. */
export interface MealOpening extends Opening<MealDraft> {
  /** A new one is to be a recipe; all others say it themselves. */
  isRecipe: boolean;
  /** The same for every try to make a new one, so that a server makes it once. */
  key: string;
  /** It was sent before, and perhaps arrived. */
  isSent: boolean;
}

export const takeMeal = (id?: string): MealOpening =>
  takeOpening(id, {
    record: pickUp('mealPrefill'),
    isRecipe: pickUp('mealIsRecipe'),
    key: newUuid(),
    isSent: false,
  });
