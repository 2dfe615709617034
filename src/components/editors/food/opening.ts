import { takeFromLastScreen, type EditorHandover } from '@/day';
import type { FoodDraft } from '@/domain/records';
import { takeOpening, type Opening } from '../frame/opening';

/** What the food editor was opened for. */
export interface FoodOpening extends Opening<FoodDraft> {
  /** The meal of the diary that the food is for. */
  log: EditorHandover['foodDiaryCtx'];
  /** How many steps of the history lead back to the screen that opened the editor. */
  steps: number;
}

export const takeFood = (id?: string): FoodOpening =>
  takeOpening(id, {
    record: takeFromLastScreen('foodPrefill'),
    log: takeFromLastScreen('foodDiaryCtx'),
    steps: takeFromLastScreen('foodSteps'),
  });
