/*
 * Offers to replace an entry or to fill an empty meal. Both go through `addFood`, but only an
 * entry passes its `uuid`.
 */
import { addFood } from '../add-food';
import type { EntryAction, MealAction } from '../feature';

export const entryActions: EntryAction[] = [
  {
    label: 'diary.menu.replace',
    icon: 'find_replace',
    // An entry that has no meal is treated as one in slot 0.
    run: ({ item, date }) => addFood(Number(item.meal ?? 0), date, item.uuid),
  },
];

export const mealActions: MealAction[] = [
  {
    label: 'diary.add_food',
    icon: 'add',
    fits: ({ meal }) => !meal.entries.length,
    run: ({ meal, date }) => addFood(meal.slot, date),
  },
];
