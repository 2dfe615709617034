import type { EntryAction, MealAction } from '../feature';

const copy = { label: 'Copy', icon: 'content_copy' };

export const entryActions: EntryAction[] = [
  {
    ...copy,
    run: ({ item, date }, diary) =>
      diary.open({ kind: 'copy', date, slot: Number(item.meal ?? 0), name: item.name, item }),
  },
];

export const mealActions: MealAction[] = [
  {
    ...copy,
    fits: ({ meal }) => !!meal.entries.length,
    run: ({ meal: { slot, name }, date }, diary) => diary.open({ kind: 'copy', date, slot, name }),
  },
];
