/*
 * Offers copying for one entry or a whole meal. Both open the `copy` sheet, and `item` is set only
 * for a single entry.
 */
import type { EntryAction, MealAction } from '../feature';

const copy = { label: 'ui.copy', icon: 'content_copy' } as const;

export const entryActions: EntryAction[] = [
  {
    ...copy,
    run: ({ item, date }, diary) =>
      diary.open({ kind: 'copy', date, slot: Number(item.meal ?? 0), item }),
  },
];

export const mealActions: MealAction[] = [
  {
    ...copy,
    fits: ({ meal }) => !!meal.entries.length,
    run: ({ meal: { slot }, date }, diary) => diary.open({ kind: 'copy', date, slot }),
  },
];
