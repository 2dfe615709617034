import { showSuccess } from '@/app/notices';
import { mealIcon } from '@/components/ui/meal-icon';
import { updateDiaryItem } from '@/day';
import type { DateKey } from '@/domain/records';
import type { Diary } from '../diary.svelte';
import type { EntryAction } from '../feature';
import type { Meal } from '../shown-day.svelte';

const move = (diary: Diary, uuid: string, date: DateKey, { slot, name }: Meal) =>
  diary.save(async () => {
    await updateDiaryItem(uuid, { meal: slot }, date);
    showSuccess(`Moved to ${name}`);
  });

export const entryActions: EntryAction[] = [
  {
    label: 'Move to Meal',
    icon: 'swap_horiz',
    run({ item, date }, diary) {
      const choices = diary.day.meals.map((meal) => ({
        label: meal.name,
        icon: mealIcon(meal.name),
        run: () => void move(diary, item.uuid, date, meal),
      }));
      diary.open({ kind: 'menu', title: 'Move to Meal', choices });
    },
  },
];
