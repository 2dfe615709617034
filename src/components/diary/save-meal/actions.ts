/*
 * Offers to save a meal that has entries, by opening `save-meal` with it.
 */
import type { MealAction } from '../feature';

export const mealActions: MealAction[] = [
  {
    label: 'diary.menu.save_as_meal',
    icon: 'bookmark_add',
    fits: ({ meal }) => !!meal.entries.length,
    run: ({ meal }, diary) => diary.open({ kind: 'save-meal', meal }),
  },
];
