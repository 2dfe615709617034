/*
 * Moves an entry, or all entries of a meal, to another meal. Both actions open a second menu with
 * the meals of the shown day, and the chosen one goes to a callback that runs inside `diary.save`.
 * The date is the one that the first menu was opened for.
 */
import { showInfo, showSuccess } from '@/app/notices';
import { mealIcon } from '@/components/ui/meal-icon';
import { moveMealItems, updateDiaryItem } from '@/day';
import { translate, type TextKey } from '@/i18n';
import type { Diary } from '../diary.svelte';
import type { EntryAction, MealAction } from '../feature';
import type { Meal } from '../shown-day.svelte';

function chooseMeal(diary: Diary, title: TextKey, move: (to: Meal) => Promise<unknown>) {
  const choices = diary.day.meals.map((meal) => ({
    label: () => diary.day.nameOf(meal.slot),
    icon: mealIcon(meal.storedName),
    run: () => void diary.save(() => move(meal)),
  }));
  diary.open({ kind: 'menu', title, choices });
}

export const entryActions: EntryAction[] = [
  {
    label: 'diary.menu.move',
    icon: 'swap_horiz',
    run: ({ item, date }, diary) =>
      chooseMeal(diary, 'diary.menu.move', async ({ slot, name }) => {
        await updateDiaryItem(item.uuid, { meal: slot }, date);
        showSuccess(translate('diary.toast.moved', { meal: name }));
      }),
  },
];

export const mealActions: MealAction[] = [
  {
    label: 'diary.menu.move_items',
    icon: 'swap_horiz',
    fits: ({ meal }) => !!meal.entries.length,
    run: ({ meal, date }, diary) =>
      chooseMeal(diary, 'diary.menu.move_items_title', async ({ slot, name }) => {
        // The list offers the meal itself as well, so this choice ends here, before anything is
        // moved.
        if (slot === meal.slot) return showInfo(translate('diary.toast.same_meal'));
        const count = await moveMealItems(meal.slot, slot, date);
        // A count of 0 gives no message, because nothing was moved.
        if (count) showSuccess(translate('diary.toast.moved_items', { count, meal: name }));
      }),
  },
];
