import { showInfo, showSuccess } from '@/app/notices';
import { mealIcon } from '@/components/ui/meal-icon';
import { moveMealItems, updateDiaryItem } from '@/day';
import type { Diary } from '../diary.svelte';
import { itemsText } from '../entry-text';
import type { EntryAction, MealAction } from '../feature';
import type { Meal } from '../shown-day.svelte';

function chooseMeal(diary: Diary, title: string, move: (to: Meal) => Promise<unknown>) {
  const choices = diary.day.meals.map((meal) => ({
    label: meal.name,
    icon: mealIcon(meal.name),
    run: () => void diary.save(() => move(meal)),
  }));
  diary.open({ kind: 'menu', title, choices });
}

export const entryActions: EntryAction[] = [
  {
    label: 'Move to Meal',
    icon: 'swap_horiz',
    run: ({ item, date }, diary) =>
      chooseMeal(diary, 'Move to Meal', async ({ slot, name }) => {
        await updateDiaryItem(item.uuid, { meal: slot }, date);
        showSuccess(`Moved to ${name}`);
      }),
  },
];

export const mealActions: MealAction[] = [
  {
    label: 'Move Items to…',
    icon: 'swap_horiz',
    fits: ({ meal }) => !!meal.entries.length,
    run: ({ meal, date }, diary) =>
      chooseMeal(diary, 'Move to meal', async ({ slot, name }) => {
        if (slot === meal.slot) return showInfo('Already in that meal');
        const count = await moveMealItems(meal.slot, slot, date);
        if (count) showSuccess(`Moved ${itemsText(count)} to ${name}`);
      }),
  },
];
